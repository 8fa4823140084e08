/*
 * Merges the route tables of the screen folders into the one table from which the navigator builds
 * its stack, and adds the tabs as a screen whose code is imported lazily.
 */
import { accountRoutes } from '../screens/account/routes'
import { controllerRoutes } from '../screens/controller/routes'
import { groupsRoutes } from '../screens/groups/routes'
import { irrigationRoutes } from '../screens/irrigation/routes'
import { lazyScreen } from '../screens/lazy-screen'
import { lightRoutes } from '../screens/light/routes'
import { lightControlsRoutes } from '../screens/light-controls/routes'
import type { Routes } from '../screens/navigation'
import { onboardingRoutes } from '../screens/onboarding/routes'
import { scenesRoutes } from '../screens/scenes/routes'
import { schedulesRoutes } from '../screens/schedules/routes'
import { yardRoutes } from '../screens/yard/routes'

/**
 * The navigator registers one screen per key. A name found in two tables would silently take the
 * entry spread last.
 */
export const routes: Routes = {
  Tabs: { screen: lazyScreen(async () => (await import('./root-tabs')).RootTabs) },
  ...accountRoutes,
  ...yardRoutes,
  ...onboardingRoutes,
  ...lightRoutes,
  ...lightControlsRoutes,
  ...irrigationRoutes,
  ...controllerRoutes,
  ...groupsRoutes,
  ...scenesRoutes,
  ...schedulesRoutes,
}
