import { createAccountApi } from './account'
import { createAppScenesApi } from './app-scenes'
import { createAreasApi } from './areas'
import { createAuthApi } from './auth'
import { createControllerControlApi } from './controller-control'
import { createControllerGroupsApi } from './controller-groups'
import { createControllerOnboardingApi } from './controller-onboarding'
import { createControllerSchedulesApi } from './controller-schedules'
import { createControllersApi } from './controllers'
import { createDeviceHealthApi } from './device-health'
import { createDeviceQueryApi } from './device-query'
import { createDeviceRemovalApi } from './device-removal'
import { createDeviceSettingsApi } from './device-settings'
import { type DeviceTrafficLogger, type EdgeInvoker, invokeEdge } from './edge'
import { createInstallerApi } from './installer'
import { createInstallerPortalApi } from './installer-portal'
import { createLightCloudApi } from './light-cloud'
import { createLightGroupsApi } from './light-groups'
import { createLightStripOnboardingApi } from './light-strip-onboarding'
import { createMembersApi } from './members'
import { createOwnershipApi } from './ownership'
import { createProfileApi } from './profile'
import { createStripEffectsApi } from './strip-effects'
import type { BackendClient } from './supabase'
import { createYardsApi } from './yards'

export type SupabaseTransport = ReturnType<typeof createSupabaseTransport>

/** Every API family over one backend client. Each gets the edge functions that it calls and checks their answers. */
export function createSupabaseTransport(
  client: BackendClient,
  { deviceTrafficLogger }: { deviceTrafficLogger?: DeviceTrafficLogger } = {},
) {
  const edgeFunction =
    (name: string, logger?: DeviceTrafficLogger): EdgeInvoker =>
    (body) =>
      invokeEdge(client, name, body, logger)
  // The traffic of devices may be logged, never that of accounts.
  const deviceFunction = (name: string) => edgeFunction(name, deviceTrafficLogger)

  return {
    auth: createAuthApi(client),
    profile: createProfileApi(client),
    account: createAccountApi(client, edgeFunction('account-delete-v1')),
    yards: createYardsApi(client),
    areas: createAreasApi(client),
    members: createMembersApi(client, edgeFunction('member-directory-v1')),
    ownership: createOwnershipApi(edgeFunction('ownership-handover-v1')),
    installer: createInstallerApi(client, edgeFunction('installer-account-v1')),
    installerPortal: createInstallerPortalApi(client),
    devices: {
      ...createDeviceHealthApi(client),
      ...createDeviceQueryApi(deviceFunction('device-list-v1'), deviceFunction('device-detail-v1')),
      removal: createDeviceRemovalApi(deviceFunction('device-settings-v1')),
      settings: createDeviceSettingsApi(deviceFunction('device-settings-v1')),
      lightStripOnboarding: createLightStripOnboardingApi(
        deviceFunction('light-device-lookup-v1'),
        deviceFunction('light-device-bind-v1'),
      ),
    },
    appScenes: createAppScenesApi(deviceFunction('app-scenes-v1')),
    lightGroups: createLightGroupsApi(deviceFunction('light-groups-v1')),
    stripEffects: createStripEffectsApi(deviceFunction('light-effects-v1')),
    light: createLightCloudApi(deviceFunction('light-command-v1'), deviceFunction('light-schedule-v1')),
    controllers: createControllersApi(deviceFunction('controller-query-v1')),
    controllerOnboarding: createControllerOnboardingApi(deviceFunction('controller-onboarding-v1')),
    controllerGroups: createControllerGroupsApi(deviceFunction('controller-groups-v1')),
    controllerControl: createControllerControlApi(deviceFunction('controller-command-v1')),
    controllerSchedules: createControllerSchedulesApi(deviceFunction('controller-schedule-v1')),
  }
}
