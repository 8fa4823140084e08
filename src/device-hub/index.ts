// The one interface to every device of the garden.

export { type CloudAccess, sharedCloudAccess } from './cloud-access'
export { createDeviceHub, type DeviceHubStore } from './create-device-hub'
export type * from './hub'
export type { HubAccount } from './hub-context'
export type { CloudPowerReport } from './inventory/cloud-power'
export type { LightCapabilityRecord } from './light-capabilities'
export { beginDeviceOnboarding } from './operations/onboarding/onboarding'
export {
  normalizeDeviceSerialNumber,
  parseScannedDeviceSerialNumber,
} from './operations/onboarding/serial-number'
export { secureDeviceCredentialStore, stableCredentialAlias } from './runtime/credential-store'
export { createDeviceRuntime, type DeviceRuntime, getDeviceRuntime } from './runtime/device-runtime'
export {
  type DeviceRuntimeState,
  deviceRuntimeStore,
  sessionSnapshotOf,
} from './runtime/device-runtime-store'
export {
  isOutdatedWish,
  type OpenWishes,
  outdatedWish,
  type Wish,
  type Wished,
} from './wishes'
