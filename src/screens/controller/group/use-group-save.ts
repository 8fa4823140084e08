import { useRef, useState } from 'react'
import { useTx } from '../../../i18n'
import { useControllersStore } from '../../../state/controllers'
import type { MultiChannelLightRouteSource } from '../../../state/lamps'
import { useToast } from '../../../state/toast'
import { useErrorFeedback } from '../../../ui'
import { useBothChanged } from '../../both-changed-sheet'
import { useOneAction, useRunning } from '../../one-action'
import { describeGroupDispute, useMarkSavedGroup } from '../../saved-group'
import { useStillInFront } from '../../still-here'
import type { GroupDraft } from './group-draft'
import { createGroupSave } from './group-save'

type GroupSave = {
  api: MultiChannelLightRouteSource
  /** For what somebody else has changed meanwhile. */
  setDraft: (draft: GroupDraft) => void
  onSaved: () => void
  onDissolved: () => void
}

/** Saves or dissolves a group, one at a time. Somebody who has gone elsewhere meanwhile is told nothing. */
export function useGroupSave({ api, setDraft, onSaved, onDissolved }: GroupSave) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const markSaved = useMarkSavedGroup()
  const action = useOneAction(useStillInFront())
  const isSubmitting = useRunning(action, Boolean)
  const controllers = useControllersStore()
  const bothChanged = useBothChanged()
  /** Made with the first save, which knows the group's id. */
  const saveJointly = useRef<ReturnType<typeof createGroupSave>>(undefined)
  /** The group may be gone already, while its screen is still on the way out. */
  const [isLeaving, setIsLeaving] = useState(false)

  const jointSaveOf = ({ id, type }: GroupDraft) =>
    createGroupSave({
      controllers,
      controllerId: api.device.id,
      group: { id, type },
      send: api.upsertDeviceGroup,
      choose: (disputes) => bothChanged.ask(disputes.map(describeGroupDispute)),
      adopt: (form, group) => setDraft({ ...form, id, type: group?.type ?? type, group }),
    })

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
        const { id, group } = draft
        saveJointly.current ??= jointSaveOf(draft)
        const isSaved = await saveJointly.current(group, draft)
        if (!isSaved || !isStillHere()) return
        const isWaitedFor = await markSaved({
          shortcut: { kind: 'controller-group', controllerId: api.device.id, id },
          isFavorite,
          isStillHere,
          message: 'mcl.groupSaved',
        })
        if (!isWaitedFor) return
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
