// What the controllers' store is built on, and what it asks of it.

import type { CloudAccess, DeviceHub } from '../../device-hub'
import type { LocalDeviceRepository } from '../../storage/local-device-repository'
import type { Readable, WorkspaceAccount } from '../active-workspace'

export type ControllersAccount = WorkspaceAccount & { authStatus: string }

/**
 * Narrowed to what the controllers use; reaching for another member of the hub doesn't compile
 * until it's named here.
 */
export type ControllersHub = Pick<
  DeviceHub,
  | 'cloudDevices'
  | 'devices'
  | 'openWishes'
  | 'refreshHomeDeviceList'
  | 'refreshHomeDevices'
  | 'execute'
  | 'ask'
  | 'forgetRemoval'
>

export type ControllersSurroundings = {
  account: Readable<ControllersAccount>
  hub: Readable<ControllersHub>
  cloud: CloudAccess
  localDevices: Pick<LocalDeviceRepository, 'syncCloudDevice' | 'removeScoped' | 'updateMetadata'>
  /**
   * Carrying out a command recognises its own operations by this id, so two different commands
   * must not share one.
   */
  createRequestId(): string
  wait(ms: number): Promise<void>
}
