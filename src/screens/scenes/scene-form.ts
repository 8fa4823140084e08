// What can be changed of a scene.

import type { CloudScene } from '../../cloud'
import type { CloudSceneAction } from '../../domain'

export type SceneForm = Pick<CloudScene, 'name' | 'icon'> & { actions: readonly CloudSceneAction[] }

export const sceneFormOf = ({ name, icon, actions }: CloudScene): SceneForm => ({ name, icon, actions })

/** A scene switches each target once. */
export const sceneActionKey = ({ targetKind, deviceId }: CloudSceneAction) => `${targetKind}:${deviceId}`
