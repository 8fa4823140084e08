import { LIGHT_SCENE_CATALOG } from '../../../light-protocol'

/** Strips know a built-in scene by its id, the cloud by its key. */
export function sceneKey(sceneId: number): string | null {
  return LIGHT_SCENE_CATALOG.find(({ descriptor }) => descriptor.sceneId === sceneId)?.key ?? null
}
