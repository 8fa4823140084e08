/*
 * Each screen's module is imported inside a function given to lazyScreen, not at the top, so
 * loading these routes doesn't load the screens themselves.
 */
import { lazyScreen } from '../lazy-screen'
import type { AreaRoutes } from '../navigation'

export const automationTab = lazyScreen(
  async () => (await import('./automation/automation-home-screen')).AutomationHomeScreen,
)

export const schedulesRoutes = {
  ScheduleEditor: {
    screen: lazyScreen(async () => (await import('./editor/schedule-editor-screen')).ScheduleEditorScreen),
  },
  LinkageEditor: {
    screen: lazyScreen(async () => (await import('./linkages/linkage-editor-screen')).LinkageEditorScreen),
  },
} satisfies AreaRoutes
