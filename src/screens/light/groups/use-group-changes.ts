/*
 * Gives the group editor its two actions, saving and dissolving, and leaves the editor once either
 * is done. Both run through one `useOneAction`, whose current mark is handed out as `running`.
 * Saving goes through a saver created once per editor, which can ask about disputes and put
 * somebody else's version into the draft. Dissolving first makes sure that no scene uses the
 * group, then asks, and only then deletes.
 */
import { useState } from 'react'
import { createRequestId } from '../../../cloud'
import type { YardLightGroup } from '../../../device-hub'
import { tx } from '../../../i18n'
import { useDevicesStore } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import { showDialog } from '../../../ui'
import { askToDelete } from '../../ask-to-delete'
import { useBothChanged } from '../../both-changed-sheet'
import type { Work } from '../../create-one-action'
import type { AppNavigation } from '../../navigation'
import { useOneAction, useRunning } from '../../one-action'
import { describeGroupDispute, useMarkSavedGroup } from '../../saved-group'
import { useUnsavedWork } from '../../unsaved-work'
import { type GroupDraft, scenesWithGroup } from './group-members'
import { createGroupSave, deleteGroup } from './group-save'

type GroupChangesOptions = {
  navigation: AppNavigation
  hasUnsavedWork: boolean
  /** For what somebody else has changed meanwhile. */
  setDraft: (draft: GroupDraft) => void
}

/** Saves or dissolves a light group, and then leaves its editor. */
export function useGroupChanges({ navigation, hasUnsavedWork, setDraft }: GroupChangesOptions) {
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const markSaved = useMarkSavedGroup()
  const action = useOneAction<'save' | 'dissolve'>()
  const bothChanged = useBothChanged()
  const running = useRunning(action, (mark) => mark)
  // The unsaved work isn't guarded while an action runs, as that action is already dealing with
  // it.
  const leaveSettled = useUnsavedWork(hasUnsavedWork && running === null)
  // Made once and kept over later renders, so saving a new group again after a failure uses the
  // same id.
  const [newId] = useState(createRequestId)
  // Also made only once, so it keeps the callbacks of the first render; `setDraft` and
  // `bothChanged.ask` have to work for as long as the editor is open.
  const [saveGroup] = useState(() =>
    createGroupSave({
      hub,
      newId,
      choose: (disputes) => bothChanged.ask(disputes.map(describeGroupDispute)),
      // Marked as touched, so that the adopted draft no longer waits for its group.
      adopt: ({ name, memberIds }, group) => setDraft({ name, memberIds, group, isTouched: true }),
    }),
  )

  /** The cloud keeps a group as long as a scene switches it. Gives whether one does. */
  function nameScenes({ id, name }: YardLightGroup): boolean {
    // Looks at the scenes known at the moment of the call, which is why the callers refresh the
    // devices where that list may be outdated.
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

  const remove = (seen: YardLightGroup, work: Work) =>
    action.run(
      'dissolve',
      (isStillHere, isSameGarden) =>
        work(isStillHere, isSameGarden).catch(async (failure) => {
          // Somebody may have just made such a scene.
          await hub.getState().refreshDevices()
          // If a scene turns out to use the group, the dialog explains the failure and it counts
          // as dealt with. Otherwise it is thrown on for the general message. The garden is
          // checked first, so no dialog names scenes of another one.
          if (!isSameGarden() || !nameScenes(seen)) throw failure
        }),
      { fallbackMessage: tx('scenes.deleteFailed'), isMissedElsewhere: true },
    )

  function memberNames({ memberIds }: YardLightGroup): string[] {
    const members = hub.getState().devices.filter(({ id }) => memberIds.includes(id))
    return members.map(({ displayName }) => displayName)
  }

  return {
    running,
    bothChanged,

    /** `homeVisible` is how this phone shows the group; others follow it only where the user has changed that. */
    save: (
      { group, name, memberIds }: GroupDraft,
      { homeVisible, isChosen }: { homeVisible: boolean; isChosen: boolean },
    ) =>
      action.run(
        'save',
        async (isStillHere, isSameGarden) => {
          // For an existing group whose visibility the user hasn't touched, the group's own value
          // goes out. If it is true there and this phone hides the group, true is saved, while the
          // favourite below still gets this phone's false.
          const form = { name, memberIds, homeVisible: group && !isChosen ? group.homeVisible : homeVisible }
          const id = await saveGroup(group, form)
          // Null means that nothing was saved, so there is nothing to mark and the editor stays
          // open.
          if (id === null || !isSameGarden()) return
          const isWaitedFor = await markSaved({
            shortcut: { kind: 'strip-group', id },
            isFavorite: homeVisible,
            isStillHere,
            message: 'groups.saved',
          })
          if (!isWaitedFor) return
          // A new group replaces the editor with its own screen, so going back from there doesn't
          // lead into the finished editor again.
          leaveSettled(() => {
            if (group) navigation.goBack()
            else navigation.replace('LightGroup', { groupId: id })
          })
        },
        { fallbackMessage: tx('groups.saveFailed'), isMissedElsewhere: true },
      ),

    dissolve: (group: YardLightGroup) =>
      action.run('dissolve', async (isStillHere) => {
        // Refreshes only when a scene seems to be in the way; without one, the question comes
        // without waiting.
        const isUsed = scenesWithGroup(hub.getState().cloudScenes, group.id).length > 0
        // Somebody may have just taken it out of them.
        if (isUsed) await hub.getState().refreshDevices()
        // The refresh takes time, so the editor may have been left meanwhile; then no dialog
        // should appear.
        if (!isStillHere() || nameScenes(group)) return
        askToDelete(group, tx('groups.confirmDelete', { name: group.name }), {
          title: tx('groups.deleteTitle'),
          // The deletion goes through `remove` as a run of its own. This one doesn't wait for the
          // answer to the question.
          run: (work) => remove(group, work),
          remove: (seen) => deleteGroup(hub, seen),
          factsOf: memberNames,
          onDeleted() {
            notify(tx('groups.deleted'))
            leaveSettled(navigation.popToTop)
          },
          showDialog,
        })
      }),
  }
}
