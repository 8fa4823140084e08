/*
 * Carries out the saving and dissolving of a controller's group and leaves the screen once that
 * has succeeded. Both pass through `submit`, which allows one at a time, checks that groups may be
 * changed and words a failure. Saving goes on to `createGroupSave` and then to marking the group
 * as saved; dissolving asks first and then calls `deleteGroup`. Where somebody else has changed
 * the group too, the questions go through `bothChanged` and the result returns to the editor by
 * `setDraft`. When the screen goes away after an attempt that is no longer running, the change
 * left pending in the store is discarded.
 */
import { useEffect, useRef, useState } from 'react'
import { useTx } from '../../../i18n'
import { useControllersStore } from '../../../state/controllers'
import { allLamps, type LampGroup, type MultiChannelLightRouteSource } from '../../../state/lamps'
import { useToast } from '../../../state/toast'
import { showDialog } from '../../../ui'
import { askToDelete } from '../../ask-to-delete'
import { useBothChanged } from '../../both-changed-sheet'
import type { Work } from '../../create-one-action'
import { useOneAction, useRunning } from '../../one-action'
import { describeGroupDispute, useMarkSavedGroup } from '../../saved-group'
import { useStillInFront } from '../../still-here'
import { useUnsavedWork } from '../../unsaved-work'
import type { GroupDraft } from './group-draft'
import { createGroupSave, deleteGroup, whyRefused } from './group-save'

type GroupSave = {
  api: MultiChannelLightRouteSource
  hasUnsavedWork: boolean
  /** For what somebody else has changed meanwhile. */
  setDraft: (draft: GroupDraft) => void
  onSaved: () => void
  onDissolved: () => void
}

/** Saves or dissolves a group, one at a time. Somebody who has gone elsewhere meanwhile is told only of a failure. */
export function useGroupSave({ api, hasUnsavedWork, setDraft, onSaved, onDissolved }: GroupSave) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  const markSaved = useMarkSavedGroup()
  const action = useOneAction<'save' | 'dissolve'>(useStillInFront())
  const running = useRunning(action, (mark) => mark)
  const leaveSettled = useUnsavedWork(hasUnsavedWork && running === null)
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
      // The adopted group becomes the draft's new starting point, which the next save is compared
      // with. Where there is none any more, `group` is null and the draft keeps its own type.
      adopt: (form, group) => setDraft({ ...form, id, type: group?.type ?? type, group }),
    })

  // Reads `controllerId` and `isTried`, which are declared further down, so it must not be called
  // during render above them.
  const submit = (mark: 'save' | 'dissolve', group: Pick<LampGroup, 'id' | 'memberIds'>, work: Work) =>
    void action.run(
      mark,
      async (isStillHere, isSameGarden) => {
        if (!api.capabilities.groups) return
        // Set before the work begins, so that a failed attempt counts as well. Returning on the
        // line above leaves it false, and then there is nothing to discard on the way out.
        isTried.current = true
        await work(isStillHere, isSameGarden)
      },
      (failure) => ({
        message: whyRefused({ controllers, controllerId }, group, failure),
        fallbackMessage: t('mcl.groupSaveFailed'),
        isMissedElsewhere: true,
        titleElsewhere: t(mark === 'save' ? 'groups.saveFailed' : 'scenes.deleteFailed'),
      }),
    )

  // Whoever leaves after a failure doesn't want it any more. What is still under way goes on.
  const { store } = action
  const controllerId = api.device.id
  const isTried = useRef(false)
  useEffect(
    () => () => {
      // Asks the store and the ref at the moment of leaving: `running` from the render would be
      // the value from when the effect was set up. An action still under way must keep its pending
      // change, or it would be discarded in the middle of being sent.
      if (!isTried.current || store.getState().running) return
      controllers
        .getState()
        .discardGroupMutation(controllerId)
        .catch(() => {})
    },
    [store, controllers, controllerId],
  )

  return {
    running,
    isLeaving,
    bothChanged,

    save: (draft: GroupDraft, isFavorite: boolean) =>
      submit('save', draft, async (isStillHere, isSameGarden) => {
        const { id, group } = draft
        saveJointly.current ??= jointSaveOf(draft)
        const isSaved = await saveJointly.current(group, draft)
        // Without a save, as after a closed question, the form stays open with its draft. After a
        // change of garden, the favourite must not be marked any more.
        if (!isSaved || !isSameGarden()) return
        const isWaitedFor = await markSaved({
          shortcut: { kind: 'controller-group', controllerId: api.device.id, id },
          isFavorite,
          isStillHere,
          message: 'mcl.groupSaved',
        })
        if (!isWaitedFor) return
        setIsLeaving(true)
        // The draft may still differ from the group that it began with, so the way out goes
        // through `leaveSettled` instead of calling `onSaved` directly.
        leaveSettled(onSaved)
      }),

    askToDissolve: (group: LampGroup) =>
      askToDelete(group, t('mcl.deleteGroupConfirm'), {
        title: t('mcl.deleteGroup'),
        // Running the deletion through `submit` makes it share the one action with saving, so the
        // two can't overlap.
        run: (work) => submit('dissolve', group, work),
        // Null means that the group is gone. A group that comes back instead is what somebody else
        // has made of it since `seen`.
        remove: (seen) => deleteGroup({ controllers, controllerId, remove: api.deleteDeviceGroup }, seen),
        // Names come in the controller's order, not in that of the members, and a member that has
        // left the controller is passed over: members [c, a, x] on a controller with a, b and c
        // give the names of a and c.
        factsOf: ({ memberIds }) =>
          allLamps(api.device)
            .filter(({ id }) => memberIds.includes(id))
            .map(({ name }) => name),
        onDeleted() {
          notify(t('mcl.groupRemoved'))
          setIsLeaving(true)
          leaveSettled(onDissolved)
        },
        showDialog,
      }),
  }
}
