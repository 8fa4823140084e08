import type { AreaRoutes } from '../navigation'
import { WaitingScreen } from '../waiting-screen'

export const groupsRoutes = {
  UnifiedGroupEditor: { screen: WaitingScreen },
  UnifiedGroup: { screen: WaitingScreen },
} satisfies AreaRoutes
