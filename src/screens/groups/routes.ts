import { lazyScreen } from '../lazy-screen'
import type { AreaRoutes } from '../navigation'

export const groupsRoutes = {
  UnifiedGroupEditor: {
    screen: lazyScreen(async () => (await import('./unified-group-editor-screen')).UnifiedGroupEditorScreen),
  },
  UnifiedGroup: {
    screen: lazyScreen(async () => (await import('./unified-group-screen')).UnifiedGroupScreen),
  },
} satisfies AreaRoutes
