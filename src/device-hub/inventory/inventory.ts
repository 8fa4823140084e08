// What the yard holds, joined from this phone's records and the cloud's.

import type { CloudDeviceListItem, CloudLightGroup } from '../../cloud'
import type { WorkspaceScope } from '../../device-control'
import type { BleBinding, LocalDevice } from '../../domain'
import type { YardVisit } from '../hub-context'
import type { CloudPowerReport } from './cloud-power'
import type { RefreshTier } from './refresh-tiers'

export type Inventory = {
  /**
   * Joins a refresh that reads as much, with `mustBegin` only one that has yet to begin. Never fails: what went wrong
   * stands in the hub's `error`. A quiet one isn't shown as `loading`.
   */
  refresh(tier: RefreshTier, options?: { mustBegin?: boolean; isQuiet?: boolean }): Promise<void>
  /**
   * To be called after a change: joins only a refresh that has yet to begin, so the change is in what it reads. What was
   * changed on this phone shows at once, and for a device that only this phone knows nobody waits for the cloud: a
   * garden's network may take a minute to say nothing.
   */
  refreshAfterChange(device?: Pick<LocalDevice, 'cloudDeviceId'>): Promise<void>
  /** The same for a change that the cloud has confirmed already: nobody waits for its lists. */
  showChange(): Promise<void>
  /** A full refresh beside whatever is running, whose result is dropped. */
  refreshAtOnce(): Promise<void>
  /** Joins none that runs: after a sleep, or on another network, that may wait half a minute for an answer that never comes. */
  refreshAnew(options?: { isQuiet?: boolean }): Promise<void>
  /** Reads that are under way no longer count. */
  dropReadsUnderWay(): void

  /** Reads this phone's records again and shows them with the cloud list as it is. Null when it was overtaken. */
  reloadLocalDevices(visit: YardVisit): Promise<readonly LocalDevice[] | null>
  /** Stores the cloud's devices on this phone. */
  mirrorCloudDevices(visit: YardVisit, items: readonly CloudDeviceListItem[]): Promise<void>

  /** The yard's groups as the cloud sent them, with their members' cloud ids. */
  cloudLightGroups(): readonly CloudLightGroup[]
  /** Replaces them, and with them the hub's `lightGroups`. */
  showLightGroups(groups: readonly CloudLightGroup[]): void

  /** For a device that isn't listed yet: a list that is on its way may be from before. */
  keepPower(cloudDeviceId: string, report: CloudPowerReport): void

  /** Until the app ends or the device is bound again, the cloud may go on listing it, but the hub doesn't. */
  markRemoved(scope: WorkspaceScope, cloudDeviceId: string): void
  isRemoved(scope: WorkspaceScope, cloudDeviceId: string): boolean
  /** For a device that is in the yard again, under its local or cloud id. Its schedules are welcome again too. */
  forgetRemoval(scope: WorkspaceScope, deviceId: string): void
  /** Takes a removed device out of the hub's values. */
  purge(removed: RemovedDevice): void
}

export type RemovedDevice = {
  /** In which it was removed. Does nothing once another account or yard is active. */
  scope: WorkspaceScope
  cloudDeviceId: string | null
  device: LocalDevice | null
  binding: BleBinding | null
}
