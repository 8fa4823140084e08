/*
 * Names the two editor routes for lights. Both screens come from one module, imported dynamically
 * inside the callbacks given to `lazyScreen`, and share the same options.
 */
import { lazyScreen } from '../lazy-screen'
import { type AreaRoutes, lightDeviceScreenOptions } from '../navigation'

const screens = () => import('./effects/light-diy-editor-screen')

export const lightControlsRoutes = {
  LightDiyEditor: {
    screen: lazyScreen(async () => (await screens()).LocalLightDiyEditorScreen),
    options: lightDeviceScreenOptions,
  },
  LightSegmentEditor: {
    screen: lazyScreen(async () => (await screens()).LightSegmentEditorScreen),
    options: lightDeviceScreenOptions,
  },
} satisfies AreaRoutes
