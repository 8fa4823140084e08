import { useRef, useState } from 'react'
import { useTx } from '../../../i18n'
import { useControllersStore } from '../../../state/controllers'
import { homeShortcutKey, useHomeShortcutFavorites } from '../../../state/home-shortcut-favorites'
import type { LampGroup, MultiChannelLightRouteSource } from '../../../state/lamps'
import { useToast } from '../../../state/toast'
import { useErrorFeedback } from '../../../ui'
import { useBothChanged } from '../../both-changed-sheet'
import { createJointSave, type JointSave } from '../../joint-save'
import { useOneAction, useRunning } from '../../one-action'
import { useStillInFront } from '../../still-here'
import type { GroupDraft } from './group-draft'

type GroupSave = {
  api: MultiChannelLightRouteSource
  /** For what somebody else has changed meanwhile. */
  setDraft: (draft: GroupDraft) => void
  onSaved: () => void
  onDissolved: () => void
}

/** The cloud counts the changes of all groups of a controller together. */
type StoredGroup = LampGroup & { revision?: number }

type GroupForm = Pick<LampGroup, 'name' | 'memberIds'>

/** Saves or dissolves a group, one at a time. Somebody who has gone elsewhere meanwhile is told nothing. */
export function useGroupSave({ api, setDraft, onSaved, onDissolved }: GroupSave) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const favorites = useHomeShortcutFavorites()
  const action = useOneAction(useStillInFront())
  const isSubmitting = useRunning(action, Boolean)
  const controllers = useControllersStore()
  const bothChanged = useBothChanged()
  /** Made with the first save, which knows the group's id. */
  const saveJointly = useRef<JointSave<StoredGroup, GroupForm>>(undefined)
  /** The group may be gone already, while its screen is still on the way out. */
  const [isLeaving, setIsLeaving] = useState(false)

  function jointSaveOf({ id, type }: GroupDraft) {
    const controllerId = api.device.id
    return createJointSave<StoredGroup, GroupForm>({
      formOf: ({ name, memberIds }) => ({ name, memberIds }),
      keyOf: (memberId) => memberId,
      findStored() {
        const controller = controllers.getState().find(controllerId)
        const group = controller?.groups.find((one) => one.id === id)
        if (!group) return null
        const { name, memberIds } = group
        return { id, type, name, memberIds, revision: controller?.groupSnapshot?.revision }
      },
      readNewest: () => controllers.getState().refreshGroups(controllerId),
      // A member is in or out, which nobody can argue about.
      choose: (disputes) =>
        bothChanged.ask(
          disputes.map(({ mine = '', theirs = '' }) => ({ title: t('groups.name'), mine, theirs })),
        ),
      adopt: (form, group) => setDraft({ ...form, id, type: group?.type ?? type, group }),
      canSave: ({ memberIds }) => memberIds.length > 1,
    })
  }

  const submit = (work: (isStillHere: () => boolean) => Promise<void>) =>
    void action.run(true, async (isStillHere) => {
      if (!api.capabilities.groups || !isStillHere()) return
      try {
        await work(isStillHere)
      } catch (failure) {
        if (isStillHere()) reportError(failure, { fallbackMessage: t('mcl.groupSaveFailed') })
      }
    })

  return {
    isSubmitting,
    isLeaving,
    bothChanged,

    save: (draft: GroupDraft, isFavorite: boolean) =>
      submit(async (isStillHere) => {
        const { id, type, name, memberIds, group } = draft
        saveJointly.current ??= jointSaveOf(draft)
        const saved = await saveJointly.current(group, { name: name.trim(), memberIds }, async (form) => {
          await api.upsertDeviceGroup({ id, type, ...form })
          return true
        })
        if (!saved || !isStillHere()) return
        const key = homeShortcutKey({ kind: 'controller-group', controllerId: api.device.id, id })
        const isMarked = await favorites.setFavorite(key, isFavorite).then(
          () => true,
          () => false,
        )
        if (!isStillHere()) return
        if (isMarked) notify(t('mcl.groupSaved'))
        else notify(t('groups.savedFavoriteFailed'), { variant: 'warning' })
        setIsLeaving(true)
        onSaved()
      }),

    dissolve: (groupId: string) =>
      submit(async (isStillHere) => {
        await api.deleteDeviceGroup(groupId)
        if (!isStillHere()) return
        notify(t('mcl.groupRemoved'))
        setIsLeaving(true)
        onDissolved()
      }),
  }
}
