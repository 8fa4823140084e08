// The one interface to every device of the garden.

export { type CloudAccess, sharedCloudAccess } from './cloud-access'
export { createDeviceHub, type DeviceHubStore, emptyHubValues } from './create-device-hub'
export type * from './hub'
export type { HubAccount, HubAccountStore, HubDependencies, SimulatedStrip } from './hub-context'
export type { CloudPowerReport } from './inventory/cloud-power'
export type { LightCapabilityRecord } from './light-capabilities'
export { beginDeviceOnboarding } from './operations/onboarding'
export { normalizeDeviceSerialNumber, parseScannedDeviceSerialNumber } from './operations/serial-number'
export { secureDeviceCredentialStore, stableCredentialAlias } from './runtime/credential-store'
export { createDeviceRuntime, type DeviceRuntime, getDeviceRuntime } from './runtime/device-runtime'
export {
  type DeviceRuntimeState,
  type DeviceRuntimeStore,
  deviceRuntimeStore,
  sessionSnapshotOf,
} from './runtime/device-runtime-store'
