import type { AreaRoutes } from '../navigation'
import { WaitingScreen } from '../waiting-screen'

export const automationTab = WaitingScreen

export const schedulesRoutes = {
  ScheduleEditor: { screen: WaitingScreen },
  LinkageEditor: { screen: WaitingScreen },
} satisfies AreaRoutes
