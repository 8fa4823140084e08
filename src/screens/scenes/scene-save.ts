import { type CloudScene, isGone } from '../../cloud'
import type { DeviceHub } from '../../device-hub'
import type { Readable } from '../../state/active-workspace'
import { deleteJointly } from '../joint-deletion'
import { createJointSave, type Editing, readNewestLists } from '../joint-save'
import { type SceneForm, sceneActionKey, sceneFormOf } from './scene-form'
import { isListedTarget } from './scene-targets'

type SceneSaveOptions = Editing<CloudScene, SceneForm> & {
  hub: Readable<
    Pick<
      DeviceHub,
      | 'devices'
      | 'cloudDevicesHasMore'
      | 'lightGroups'
      | 'cloudScenes'
      | 'saveCloudScene'
      | 'refreshDevices'
      | 'error'
    >
  >
  /** A new scene has its id from the start: a save whose answer got lost, tried again, is still the same scene. */
  newId: string
}

/** Gives the scene's id; null when the user would rather not save. */
export function createSceneSave({ hub, newId, choose, adopt }: SceneSaveOptions) {
  const saveJointly = createJointSave<CloudScene, SceneForm>({
    formOf: sceneFormOf,
    keyOf: sceneActionKey,
    findStored(base) {
      const storedId = base?.id ?? newId
      return hub.getState().cloudScenes.find(({ id }) => id === storedId) ?? null
    },
    readNewest: () => readNewestLists(hub),
    choose,
    adopt,
    canSave: canSaveScene,
  })

  return (base: CloudScene | null, form: SceneForm) =>
    saveJointly(base, { ...form, name: form.name.trim() }, async (wanted, stored) => {
      try {
        const { id = newId, revision } = stored ?? {}
        return await hub.getState().saveCloudScene({ id, revision, ...wanted })
      } catch (failure) {
        if (!isGone(failure)) throw failure
        // Somebody has just deleted what the scene would switch.
        await readNewestLists(hub)
        // Where only some devices are listed, the others may be there.
        if (hub.getState().cloudDevicesHasMore) throw failure
        const actions = wanted.actions.filter((action) => isListedTarget(hub.getState(), action))
        if (actions.length === wanted.actions.length) throw failure
        adopt({ ...wanted, actions }, stored)
        throw new Error('changed_meanwhile')
      }
    })
}

/** Gives null once it's gone, and what somebody else has made of it meanwhile where it's still there. */
export const deleteScene = (
  hub: Readable<Pick<DeviceHub, 'cloudScenes' | 'removeCloudScene' | 'refreshDevices' | 'error'>>,
  seen: CloudScene,
): Promise<CloudScene | null> =>
  deleteJointly({
    seen,
    contentOf: sceneFormOf,
    findStored: () => hub.getState().cloudScenes.find(({ id }) => id === seen.id) ?? null,
    readNewest: () => readNewestLists(hub),
    remove: ({ id }) => hub.getState().removeCloudScene(id),
  })

export const canSaveScene = ({ name, actions }: SceneForm) => name.trim() !== '' && actions.length > 0
