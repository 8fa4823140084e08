import { useState } from 'react'
import { createRequestId } from '../../../cloud'
import type { YardLightGroup } from '../../../device-hub'
import { tx } from '../../../i18n'
import { useDevicesStore } from '../../../state/devices'
import { homeShortcutKey } from '../../../state/home-shortcut-favorites'
import { useToast } from '../../../state/toast'
import { showDialog } from '../../../ui'
import { useBothChanged } from '../../both-changed-sheet'
import { createJointSave, readNewestLists } from '../../joint-save'
import type { AppNavigation } from '../../navigation'
import { useOneAction, useRunning } from '../../one-action'
import { useUnsavedWork } from '../../unsaved-work'
import { type GroupDraft, scenesWithGroup } from './group-members'

type GroupForm = Pick<GroupDraft, 'name' | 'memberIds'>

type GroupChangesOptions = {
  navigation: AppNavigation
  hasUnsavedWork: boolean
  /** For what somebody else has changed meanwhile. */
  setDraft: (draft: GroupDraft) => void
  setFavorite: (shortcutKey: string, isFavorite: boolean) => Promise<void>
}

/** Saves or dissolves a light group, and then leaves its editor. */
export function useGroupChanges({ navigation, hasUnsavedWork, setDraft, setFavorite }: GroupChangesOptions) {
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const action = useOneAction()
  const bothChanged = useBothChanged()
  const leaveSettled = useUnsavedWork(hasUnsavedWork)
  // A new group has its id from the start: a save whose answer got lost, tried again, is still the same group.
  const [newId] = useState(createRequestId)
  const [saveJointly] = useState(() =>
    createJointSave<YardLightGroup, GroupForm>({
      formOf: ({ name, memberIds }) => ({ name, memberIds }),
      keyOf: (memberId) => memberId,
      findStored(base) {
        const groupId = base?.id ?? newId
        return hub.getState().lightGroups.find(({ id }) => id === groupId) ?? null
      },
      readNewest: () => readNewestLists(hub),
      // A member is in or out, which nobody can argue about.
      choose: (disputes) =>
        bothChanged.ask(
          disputes.map(({ mine = '', theirs = '' }) => ({ title: tx('groups.name'), mine, theirs })),
        ),
      adopt: (form, group) => setDraft({ ...form, group, isTouched: true }),
      canSave: ({ memberIds }) => memberIds.length > 0,
    }),
  )

  /** The cloud keeps a group as long as a scene switches it. Gives whether one does. */
  function nameScenes({ id, name }: YardLightGroup): boolean {
    const scenes = scenesWithGroup(hub.getState().cloudScenes, id)
    if (scenes.length === 0) return false
    showDialog({
      title: tx('groups.usedTitle'),
      message: tx('groups.usedBody', {
        count: scenes.length,
        name,
        scenes: scenes.map((scene) => scene.name).join(tx('schedule.listJoin')),
      }),
      buttons: [{ text: tx('common.done') }],
    })
    return true
  }

  const remove = (group: YardLightGroup) =>
    action.run(
      true,
      async (isStillHere) => {
        const { removeLightGroup, refreshDevices } = hub.getState()
        try {
          await removeLightGroup(group.id)
        } catch (failure) {
          // Somebody may have just made such a scene.
          await refreshDevices()
          if (isStillHere() && nameScenes(group)) return
          throw failure
        }
        if (!isStillHere()) return
        notify(tx('groups.deleted'))
        leaveSettled(navigation.popToTop)
      },
      { fallbackMessage: tx('scenes.deleteFailed') },
    )

  return {
    isRunning: useRunning(action, Boolean),
    bothChanged,

    save: ({ group, name, memberIds }: GroupDraft, homeVisible: boolean) =>
      action.run(
        true,
        async (isStillHere) => {
          const { saveLightGroup } = hub.getState()
          const id = await saveJointly(group, { name: name.trim(), memberIds }, (form, stored) =>
            saveLightGroup({ id: stored?.id ?? newId, areaId: stored?.areaId ?? null, homeVisible, ...form }),
          )
          if (id === null || !isStillHere()) return
          const isMarked = await setFavorite(homeShortcutKey({ kind: 'strip-group', id }), homeVisible).then(
            () => true,
            () => false,
          )
          if (!isStillHere()) return
          if (isMarked) notify(tx('groups.saved'))
          else notify(tx('groups.savedFavoriteFailed'), { variant: 'warning' })
          leaveSettled(() => {
            if (group) navigation.goBack()
            else navigation.replace('LightGroup', { groupId: id })
          })
        },
        { fallbackMessage: tx('groups.saveFailed') },
      ),

    dissolve(group: YardLightGroup) {
      if (nameScenes(group)) return
      showDialog({
        title: tx('groups.deleteTitle'),
        message: tx('groups.confirmDelete', { name: group.name }),
        buttons: [
          { text: tx('common.cancel'), style: 'cancel' },
          { text: tx('common.delete'), style: 'destructive', onPress: () => remove(group) },
        ],
      })
    },
  }
}
