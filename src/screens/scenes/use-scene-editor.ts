/*
 * Holds the form for one scene, new or stored, and saves or deletes it. The form is filled once
 * and kept together with its base, the scene that it was filled from; edits change the form only,
 * and a save is given both. Saving and deleting run through one shared action, whose mark tells
 * which of them is under way, and both end by leaving through leaveSettled.
 */
import { useState } from 'react'
import { createRequestId } from '../../cloud'
import type { CloudSceneAction } from '../../domain'
import { useTx } from '../../i18n'
import { useDevices, useDevicesStore } from '../../state/devices'
import { useToast } from '../../state/toast'
import { showDialog } from '../../ui'
import { askToDelete } from '../ask-to-delete'
import { useBothChanged } from '../both-changed-sheet'
import { isSame } from '../merge-edits'
import { useOneAction, useRunning } from '../one-action'
import { useUnsavedWork } from '../unsaved-work'
import { describeSceneDispute, sceneFacts } from './scene-dispute'
import { type SceneForm, sceneFormOf } from './scene-form'
import { createSceneSave, deleteScene } from './scene-save'
import { withSceneAction } from './scene-targets'

export type SceneEditor = ReturnType<typeof useSceneEditor>

export function useSceneEditor(sceneId: string | undefined, goBack: () => void) {
  const t = useTx()
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const action = useOneAction<'save' | 'delete'>()
  const running = useRunning(action, (mark) => mark)
  const isBusy = running !== null
  const bothChanged = useBothChanged()

  // Made once for as long as the editor stays, so a save that is tried again after a failure still
  // goes by the same id.
  const [newId] = useState(createRequestId)
  // A new scene comes without a sceneId; once it is stored under newId, the second search finds
  // it.
  const scene = useDevices(
    ({ cloudScenes }) =>
      cloudScenes.find(({ id }) => id === sceneId) ?? cloudScenes.find(({ id }) => id === newId) ?? null,
  )
  // Made once: a name translated anew after a change of language would make an untouched form look
  // edited.
  const [newForm] = useState(() => newSceneForm(t('scenes.newYardScene')))
  /** With the scene that the form was filled from. */
  const [{ base, form }, setEdited] = useState({ base: scene, form: scene ? sceneFormOf(scene) : newForm })
  // Each call starts from the form of the present draw, so changes that belong together go in one
  // call.
  const change = (changes: Partial<SceneForm>) => setEdited({ base, form: { ...form, ...changes } })

  // Measured against the base and not against the scene as stored now: a change made elsewhere
  // doesn't turn an untouched form into unsaved work.
  const leaveSettled = useUnsavedWork(!isBusy && !isSame(form, base ? sceneFormOf(base) : newForm))

  // Made at the first draw and then kept, so its callbacks must not rely on values of a later
  // draw; what they need of the devices they read from the hub when called.
  const [saveScene] = useState(() =>
    createSceneSave({
      hub,
      newId,
      choose: (disputes) =>
        bothChanged.ask(disputes.map((dispute) => describeSceneDispute(dispute, hub.getState()))),
      // The stored scene becomes the new base, so that the next save and the check for unsaved
      // work start from it.
      adopt: (joined, stored) => setEdited({ base: stored, form: joined }),
    }),
  )

  return {
    /** As it is stored now; null while it is new. */
    scene,
    isBusy,
    isSaving: running === 'save',
    bothChanged,
    ...form,
    setName: (name: string) => change({ name }),
    setIcon: (icon: SceneForm['icon']) => change({ icon }),
    setAction: (changed: CloudSceneAction) => change({ actions: withSceneAction(form.actions, changed) }),
    // Goes by identity: the action must be the very object from the form, as an equal copy would
    // remove nothing.
    removeAction: (removed: CloudSceneAction) =>
      change({ actions: form.actions.filter((one) => one !== removed) }),

    save: () =>
      action.run(
        'save',
        async (isStillHere) => {
          const saved = await saveScene(base, form)
          // Null means that nothing was saved, so the form stays open without a word of success.
          if (saved === null || !isStillHere()) return
          notify(t('scenes.saved'), { variant: 'success' })
          leaveSettled(goBack)
        },
        { fallbackMessage: t('scenes.saveFailed'), isMissedElsewhere: true },
      ),

    askToRemove() {
      // Prefers the scene that the form was filled from; one that was new at first has no base,
      // but is found once it is stored. With neither there is nothing to delete.
      const seen = base ?? scene
      if (!seen) return
      const failure = { fallbackMessage: t('scenes.deleteFailed'), isMissedElsewhere: true }
      askToDelete(seen, t('scenes.confirmDelete', { name: seen.name }), {
        title: t('scenes.deleteScene'),
        run: (work) => action.run('delete', work, failure),
        remove: (stored) => deleteScene(hub, stored),
        factsOf: (changed) => sceneFacts(changed, hub.getState()),
        onDeleted() {
          notify(t('scenes.deleted'))
          leaveSettled(goBack)
        },
        showDialog,
      })
    },
  }
}

const newSceneForm = (name: string): SceneForm => ({ name, icon: '☀', actions: [] })
