import type { PlainRecord } from './plain-values'

export type LocalDeviceKind = 'light-strip' | 'irrigation-controller' | 'multi-channel-controller'

/** A device is stable once its hardware id is known for certain. */
export type IdentityQuality = 'stable' | 'provisional'

export type CloudBindingStatus = 'local-only' | 'pending' | 'bound'

/** A device known on this phone. */
export type LocalDevice = {
  id: string
  accountId: string
  yardId: string
  areaId: string | null
  kind: LocalDeviceKind
  driverId: string
  model: string
  displayName: string
  /** The Bluetooth MAC in upper case. */
  hardwareId: string | null
  identityQuality: IdentityQuality
  capabilitySchemaVersion: number
  /** What the device can do, in a shape of its kind's own. */
  capabilities: PlainRecord
  homeVisible: boolean
  cloudDeviceId: string | null
  cloudBindingStatus: CloudBindingStatus
  createdAt: number
  updatedAt: number
}

/** The id by which the cloud takes commands for a device; null for one that no garden has there. */
export function boundCloudDeviceId(
  device: Pick<LocalDevice, 'cloudBindingStatus' | 'cloudDeviceId'> | null,
): string | null {
  return (device?.cloudBindingStatus === 'bound' && device.cloudDeviceId?.trim()) || null
}

/** How a device is reached over Bluetooth. */
export type BleBinding = {
  deviceId: string
  route: 'ble'
  /** The peripheral id to connect to. */
  peripheralLocator: string | null
  /** Where the device's PIN lies in secure storage. */
  credentialAlias: string | null
  lastDiscoveredAt: number | null
}

/** An addressable part of a device, such as one valve of an irrigation controller. */
export type LocalDeviceEndpoint = {
  deviceId: string
  endpointId: string
  displayName: string
  areaId: string | null
  sortOrder: number
  enabled: boolean
  metadata: PlainRecord
}
