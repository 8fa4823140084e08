/*
 * Loads the hub tab and the scene editor through dynamic imports; `SceneEditor` is the name used
 * to navigate.
 */
import { lazyScreen } from '../lazy-screen'
import type { AreaRoutes } from '../navigation'

export const scenesTab = lazyScreen(async () => (await import('./scenes-hub')).ScenesHubScreen)

export const scenesRoutes = {
  SceneEditor: {
    screen: lazyScreen(async () => (await import('./scene-editor-screen')).CloudSceneEditorScreen),
  },
} satisfies AreaRoutes
