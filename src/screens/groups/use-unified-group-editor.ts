// The app doesn't use this yet.

import { useState } from 'react'
import { createRequestId } from '../../cloud'
import type { ControllerPreviewSettings, StripEffectRecord } from '../../domain'
import { tx } from '../../i18n'
import { useCorvane } from '../../state/account'
import { useControllers } from '../../state/controllers'
import { useDevices, useDevicesStore } from '../../state/devices'
import { useMayControl } from '../../state/garden'
import { homeShortcutKey, useHomeShortcutFavorites } from '../../state/home-shortcut-favorites'
import {
  buildGroupDeviceOptions,
  type GroupDeviceOption,
  useUnifiedGroups,
  useUnifiedGroupsStore,
} from '../../state/unified-groups'
import { useOneAction, useRunning } from '../one-action'
import { useMarkSavedGroup } from '../saved-group'
import { createGroupSaver, groupSaveMessageKey, type SavedGroup } from './group-save'
import { canToggle, groupSelection, type TypeFilter } from './group-selection'
import type { StripLightingIntent } from './strip-group-lighting'
import { useGroupInventory } from './use-group-inventory'

export type UnifiedGroupEditorState = ReturnType<typeof useUnifiedGroupEditor>

type GroupEditorParams = {
  kind?: 'strip' | 'controller'
  groupId?: string
  /** Once it is saved. */
  onSaved: (group: SavedGroup) => void
}

/**
 * Holds the whole draft for both steps of the editor. Choice, name and lighting are plain state;
 * what may be joined, continued or saved is worked out anew from it with each drawing.
 */
export function useUnifiedGroupEditor({ kind, groupId, onSaved }: GroupEditorParams) {
  const canWrite = useMayControl()
  const inventory = useGroupInventory()
  const options = useGroupOptions()
  const group = useEditedGroup(kind, groupId)
  const favorites = useHomeShortcutFavorites()

  // Keys rather than options are kept, so a chosen light that is gone from the options still
  // counts as chosen and can be reported as missing.
  const [selectedKeys, setSelectedKeys] = useState<readonly string[]>([])
  const [name, setName] = useState('')
  const [search, setSearch] = useState('')
  const [typeFilter, setTypeFilter] = useState<TypeFilter>('all')
  const [isFavorite, setIsFavorite] = useState(true)
  const [lampLighting, setLampLighting] = useState<ControllerPreviewSettings | null>(null)
  const [stripLighting, setStripLighting] = useState<readonly StripLightingIntent[] | null>(null)
  const [savedEffect, setSavedEffect] = useState<StripEffectRecord | null>(null)
  // Starts out false and is raised by the lighting controls once they have checked the choice
  // against the members. Until then saving stays blocked.
  const [isLightingValid, setIsLightingValid] = useState(false)

  // A group is taken over once: later news of it would undo what the user has changed.
  const [isTakenOver, setIsTakenOver] = useState(false)
  // State is set during drawing on purpose: React draws again at once with the new values, before
  // children see the empty ones, and the flag keeps this from looping. It waits for the favourites
  // because the favourite switch is taken from them. A new group has nothing to take over and
  // keeps the defaults.
  if (!isTakenOver && group && favorites.loaded) {
    setIsTakenOver(true)
    setSelectedKeys(group.memberKeys)
    setName(group.name)
    setLampLighting(group.lighting)
    setIsFavorite(favorites.isFavorite(group.shortcutKey, group.homeVisible))
  }

  const selection = groupSelection({ options, selectedKeys, typeFilter, search })
  const { isSaving, save } = useGroupSave(groupId, onSaved)
  // A name of spaces alone doesn't count. The favourites must be loaded since saving also settles
  // whether the group is one.
  const canSave = canWrite && selection.isValid && name.trim() !== '' && isLightingValid && favorites.loaded

  // A group is called not found only after a complete reading, as an absent one may otherwise just
  // be unread. Continuing needs the group too when one is edited, or its settings would be
  // replaced by an empty draft.
  return {
    canWrite,
    inventory,
    selection,
    isSaving,
    isNotFound: groupId !== undefined && !group && !inventory.isLoading && !inventory.isPartial,
    canContinue:
      canWrite && selection.isValid && !inventory.isLoading && (groupId === undefined || group !== null),
    canSave,
    areFavoritesLoaded: favorites.loaded,

    search,
    setSearch,
    setTypeFilter,
    isChosen: ({ key }: GroupDeviceOption) => selectedKeys.includes(key),
    // Refused while saving, without the right to write, or for a light that can't join the current
    // type. Otherwise a chosen key is taken out and a new one goes to the end: Reeds plus Jetty
    // gives Reeds, Jetty.
    toggle(option: GroupDeviceOption) {
      if (isSaving || !canWrite || !canToggle(option, selection.groupType)) return
      const { key } = option
      setSelectedKeys(
        selectedKeys.includes(key) ? selectedKeys.filter((one) => one !== key) : [...selectedKeys, key],
      )
      // Other members may have other abilities, so the earlier verdict no longer holds and the
      // controls have to give a new one.
      setIsLightingValid(false)
    },
    // Empties the lights and all that depends on them, including filter and search. Name and
    // favourite stay as the user left them.
    clear() {
      setSelectedKeys([])
      setTypeFilter('all')
      setLampLighting(null)
      setStripLighting(null)
      setSavedEffect(null)
      setIsLightingValid(false)
      setSearch('')
    },

    name,
    setName,
    isFavorite,
    setIsFavorite,
    lampLighting,
    setLampLighting,
    stripLighting,
    setStripLighting,
    savedEffect,
    setSavedEffect,
    setIsLightingValid,
    async save() {
      if (!canSave) return
      const { members } = selection
      // This calls the save from useGroupSave and not the method itself, whose name isn't in scope
      // here. Members go along as full options, from which the saver builds its request.
      await save({ name, isFavorite, members, lampLighting, stripLighting, savedEffect })
    },
  }
}

function useGroupOptions(): GroupDeviceOption[] {
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane(({ activeYard }) => activeYard?.id)
  const devices = useDevices((hub) => hub.devices)
  const controllers = useControllers((all) => all.devices)
  // The scope is handed over only when both account and yard are known, never half filled.
  return buildGroupDeviceOptions(
    devices,
    controllers,
    accountId && yardId ? { accountId, yardId } : undefined,
  )
}

/** The group to change, as the editor takes it over. */
function useEditedGroup(kind: GroupEditorParams['kind'], groupId: string | undefined) {
  // Both stores are read whatever the kind is, since hooks have to run in the same order with each
  // drawing.
  const stripGroup = useDevices(({ lightGroups }) => lightGroups.find(({ id }) => id === groupId))
  const appGroup = useUnifiedGroups(({ groups }) => groups.find(({ id }) => id === groupId))
  // Any kind but "strip", a missing one included, looks among the app's groups. The member keys
  // are JSON text, such as ["strip","Fence"], and have to be spelled exactly like the keys of the
  // options, or the members would count as missing.
  if (kind === 'strip') {
    return stripGroup
      ? {
          memberKeys: stripGroup.memberIds.map((id) => JSON.stringify(['strip', id])),
          name: stripGroup.name,
          homeVisible: stripGroup.homeVisible,
          // The cloud keeps none with a group of strips.
          lighting: null,
          shortcutKey: homeShortcutKey({ kind: 'strip-group', id: stripGroup.id }),
        }
      : null
  }
  return appGroup
    ? {
        memberKeys: appGroup.members.map(({ controllerId, childDeviceId }) =>
          JSON.stringify(['controller-child', controllerId, childDeviceId]),
        ),
        name: appGroup.name,
        homeVisible: appGroup.homeVisible,
        lighting: appGroup.lighting,
        shortcutKey: homeShortcutKey({ kind: 'app-group', id: appGroup.id }),
      }
    : null
}

function useGroupSave(groupId: string | undefined, onSaved: (group: SavedGroup) => void) {
  const hub = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const markSaved = useMarkSavedGroup()
  const action = useOneAction()
  const isSaving = useRunning(action, (running) => running !== null)
  // One saver is kept for the life of the editor, because it remembers the group's id and an
  // unconfirmed request between tries. A saver made with each drawing would forget them, and a
  // repeated save could create a second group.
  const [send] = useState(() =>
    createGroupSaver({
      groupId,
      // The store is asked for its state at the time of the call, so this long-lived saver doesn't
      // hold on to an old one.
      saveLightGroup: (input) => hub.getState().saveLightGroup(input),
      saveAppGroup: (input) => unifiedGroups.getState().save(input),
      createId: createRequestId,
    }),
  )

  function save(draft: Parameters<typeof send>[0]) {
    const work = async (isStillHere: () => boolean) => {
      const saved = await send(draft)
      // Null means that the draft couldn't be sent as it is. In that case, or when the user has
      // left, neither the favourite is marked nor the editor closed.
      if (!saved || !isStillHere()) return
      const isWaitedFor = await markSaved({
        shortcut: saved,
        isFavorite: draft.isFavorite,
        isStillHere,
        message: 'unifiedGroup.saved',
        unmarkedMessage: 'unifiedGroup.favoriteSaveFailed',
      })
      if (isWaitedFor) onSaved(saved)
    }
    // Returns at once: progress is seen through isSaving and success through onSaved. A failure
    // with a known key gets its own text, and for others the message stays undefined.
    void action.run(true, work, (failure) => {
      const key = groupSaveMessageKey(failure)
      return { message: key ? tx(key) : undefined, isMissedElsewhere: true }
    })
  }

  return { isSaving, save }
}
