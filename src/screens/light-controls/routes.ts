import { lazyScreen } from '../lazy-screen'
import { type AreaRoutes, frozenWhenCovered } from '../navigation'

const screens = () => import('./effects/light-diy-editor-screen')

export const lightControlsRoutes = {
  LightDiyEditor: {
    screen: lazyScreen(async () => (await screens()).LocalLightDiyEditorScreen),
    options: frozenWhenCovered,
  },
  LightSegmentEditor: {
    screen: lazyScreen(async () => (await screens()).LightSegmentEditorScreen),
    options: frozenWhenCovered,
  },
} satisfies AreaRoutes
