import { useRef, useState } from 'react'
import { type CloudSceneIcon, createRequestId } from '../../cloud'
import type { DeviceHub } from '../../device-hub'
import type { CloudSceneAction } from '../../domain'
import { useTx } from '../../i18n'
import { useDevices, useDevicesStore } from '../../state/devices'
import { useToast } from '../../state/toast'
import { useOneAction, useRunning } from '../one-action'
import { withSceneAction } from './scene-targets'

export type SceneEditor = ReturnType<typeof useSceneEditor>

export function useSceneEditor(sceneId: string | undefined, goBack: () => void) {
  const t = useTx()
  const hub = useDevicesStore()
  const notify = useToast((toasts) => toasts.notify)
  const action = useOneAction()
  const isSaving = useRunning(action, (running) => running !== null)

  // A new scene has its id from the start: a save whose answer got lost, tried again, is still the same scene.
  const [newId] = useState(createRequestId)
  const findScene = ({ cloudScenes }: Pick<DeviceHub, 'cloudScenes'>) =>
    cloudScenes.find(({ id }) => id === sceneId) ?? cloudScenes.find(({ id }) => id === newId)
  const scene = useDevices(findScene)
  /** After a failure, what is stored is read anew; the next attempt waits for it. */
  const reading = useRef<Promise<void>>(undefined)
  const [name, setName] = useState(() => scene?.name ?? t('scenes.newYardScene'))
  const [icon, setIcon] = useState<CloudSceneIcon>(() => scene?.icon ?? '☀')
  const [actions, setActions] = useState<readonly CloudSceneAction[]>(() => scene?.actions ?? [])

  return {
    /** As it is stored now; absent while it is new. */
    scene,
    isSaving,
    name,
    setName,
    icon,
    setIcon,
    actions,
    setAction: (changed: CloudSceneAction) => setActions(withSceneAction(actions, changed)),
    removeAction: (removed: CloudSceneAction) => setActions(actions.filter((one) => one !== removed)),
    canSave: name.trim() !== '' && actions.length > 0,

    save: () =>
      action.run(
        true,
        async (isStillHere) => {
          await reading.current
          const { saveCloudScene, refreshDevices } = hub.getState()
          const { id = newId, revision } = findScene(hub.getState()) ?? {}
          await saveCloudScene({ id, revision, name, icon, actions }).catch((failure) => {
            reading.current = refreshDevices().catch(() => {})
            throw failure
          })
          if (!isStillHere()) return
          notify(t('scenes.saved'), { variant: 'success' })
          goBack()
        },
        { fallbackMessage: t('scenes.saveFailed') },
      ),

    remove: () =>
      action.run(
        true,
        async (isStillHere) => {
          if (!scene) return
          await hub.getState().removeCloudScene(scene.id)
          if (!isStillHere()) return
          notify(t('scenes.deleted'))
          goBack()
        },
        { fallbackMessage: t('scenes.deleteFailed') },
      ),
  }
}
