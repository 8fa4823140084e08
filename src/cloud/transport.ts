/*
 * Builds the groups of backend calls that the app uses, all on the one client passed in. Some
 * groups work on that client directly, others get only functions already bound to the name of an
 * edge function, and a few get both. A call to such a function goes through invokeEdge with the
 * body that the group supplies. Functions for devices also carry the traffic logger, if one was
 * given; those for accounts, members, ownership and installers are bound without it.
 */
import { createAccountApi } from './account/account'
import { createAuthApi } from './account/auth'
import { createInstallerApi } from './account/installer'
import { createInstallerPortalApi } from './account/installer-portal'
import { createProfileApi } from './account/profile'
import { createControllerControlApi } from './controller/controller-control'
import { createControllerGroupsApi } from './controller/controller-groups'
import { createControllerOnboardingApi } from './controller/controller-onboarding'
import { createControllerSchedulesApi } from './controller/controller-schedules'
import { createControllersApi } from './controller/controllers'
import { createDeviceHealthApi } from './devices/device-health'
import { createDeviceQueryApi } from './devices/device-query'
import { createDeviceRemovalApi } from './devices/device-removal'
import { createDeviceSettingsApi } from './devices/device-settings'
import { createAppScenesApi } from './garden/app-scenes'
import { createAreasApi } from './garden/areas'
import { createMembersApi } from './garden/members'
import { createOwnershipApi } from './garden/ownership'
import { createYardsApi } from './garden/yards'
import { createLightCloudApi } from './light/light-cloud'
import { createLightGroupsApi } from './light/light-groups'
import { createLightStripOnboardingApi } from './light/light-strip-onboarding'
import { createStripEffectsApi } from './light/strip-effects'
import { type DeviceTrafficLogger, type EdgeInvoker, invokeEdge } from './requests/edge'
import type { BackendClient } from './requests/supabase'

/**
 * Derived from the object returned below, so a group added or renamed there changes this type with
 * it.
 */
export type SupabaseTransport = ReturnType<typeof createSupabaseTransport>

/** Every API family over one backend client. Each gets the edge functions that it calls and checks their answers. */
export function createSupabaseTransport(
  client: BackendClient,
  { deviceTrafficLogger }: { deviceTrafficLogger?: DeviceTrafficLogger } = {},
) {
  // Binding and calling are separate steps: the name and the logger are fixed while the transport
  // is built, and a request goes out only when the group passes a body. The logger is left out
  // unless it's named here, so a new function that carries personal data has to be bound with this
  // one and not with deviceFunction.
  const edgeFunction =
    (name: string, logger?: DeviceTrafficLogger): EdgeInvoker =>
    (body) =>
      invokeEdge(client, name, body, logger)
  // The traffic of devices may be logged, never that of accounts.
  const deviceFunction = (name: string) => edgeFunction(name, deviceTrafficLogger)

  // The groups are created once, together with the transport. In devices, the health and query
  // calls are spread side by side with the named groups, so their method names must differ: of two
  // equal names the later one would win. Removal and settings are separate groups but call the
  // same edge function.
  return {
    onShutOut: client.onShutOut,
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
