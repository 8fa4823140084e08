// This phone's records of the yard's devices, in the shape in which the hub shows them.

import type { CloudDeviceListItem } from '../../cloud'
import type { WorkspaceScope } from '../../device-control'
import type { BleBinding, DeviceStateSnapshot, LocalDevice } from '../../domain'
import { trueNow } from '../../platform/clock'
import { keepKnown } from '../../platform/keep-known'
import type { StoredCloudPower } from '../../storage/cloud-power'
import type { ByDevice, DeviceHubValues } from '../hub'
import { changeableYards, type HubBase } from '../hub-context'
import { byDevice } from './by-device'
import { reportedPowerFromListItem, reportedPowerObservedAtFromListItem } from './cloud-power'
import { cloudPresenceFromListItem } from './cloud-presence'

type LocalRecords = {
  devices: readonly LocalDevice[]
  accountHardwareIds: readonly string[]
  yardIdsByHardwareId: Readonly<Record<string, string>>
  bindings: readonly BleBinding[]
  observations: readonly DeviceStateSnapshot[]
  cloudPower: readonly StoredCloudPower[]
}

export async function readLocalRecords(
  hub: Pick<HubBase, 'runtime' | 'account'>,
  { accountId, yardId }: WorkspaceScope,
): Promise<LocalRecords> {
  const { localDevices } = hub.runtime
  const [devices, accountHardwareIds, yardIdsByHardwareId, bindings, observations, cloudPower] =
    await Promise.all([
      localDevices.list(accountId, yardId),
      localDevices.listStableHardwareIdsForAccount(accountId, changeableYards(hub)),
      localDevices.listYardIdsByHardwareId(accountId),
      localDevices.listBleBindings(accountId, yardId),
      localDevices.listObservations(accountId, yardId),
      localDevices.listCloudPower(accountId, yardId),
    ])
  return { devices, accountHardwareIds, yardIdsByHardwareId, bindings, observations, cloudPower }
}

/** Also tells the runtime which devices are online. */
export function localValues(
  { runtime, get }: Pick<HubBase, 'runtime' | 'get'>,
  { devices, accountHardwareIds, yardIdsByHardwareId, bindings, observations, cloudPower }: LocalRecords,
  cloudDevices: readonly CloudDeviceListItem[],
): Partial<DeviceHubValues> {
  const { cloudPresenceByDeviceId, stateAggregator } = runtime
  const items = new Map(cloudDevices.map((item) => [item.deviceId, item]))
  cloudPresenceByDeviceId.clear()
  for (const [id, item] of items) cloudPresenceByDeviceId.set(id, cloudPresenceFromListItem(item))

  /** `told` is what is known before the first list: from a command or a device's details, else from the last time. */
  const fromCloud = <Value>(read: (item: CloudDeviceListItem | null) => Value, told: ByDevice<Value> = {}) =>
    byDevice(
      devices.map(({ id, cloudDeviceId }) => {
        const item = items.get(cloudDeviceId ?? '') ?? null
        return [id, item ? read(item) : (told[id] ?? read(null))]
      }),
    )
  const ids = new Set(devices.map(({ id }) => id))
  const known = get().deviceStateSnapshots
  const stored = new Map(observations.map((snapshot) => [snapshot.observation.deviceId, snapshot]))

  /** What was heard since the app started is newer than what is stored. */
  function snapshotOf(deviceId: string): DeviceStateSnapshot | undefined {
    const observation = stateAggregator.get(deviceId)
    if (!observation) return stored.get(deviceId)
    const shown = known[deviceId]
    return shown?.observation === observation ? shown : { observation, updatedAt: trueNow() }
  }

  return {
    devices: keepKnown(get().devices, devices, textOf),
    // What the cloud told of a strip that this phone has never met counts too, also without a network.
    accountHardwareIds: [
      ...accountHardwareIds,
      ...devices.flatMap(({ hardwareId }) => hardwareId ?? []),
      ...cloudDevices.flatMap(({ macAddress }) => macAddress ?? []),
    ],
    yardIdsByHardwareId,
    bleBindings: byDevice(
      bindings.filter(({ deviceId }) => ids.has(deviceId)).map((binding) => [binding.deviceId, binding]),
    ),
    cloudPresence: fromCloud((item) => (item ? cloudPresenceFromListItem(item) : 'unknown')),
    cloudPower: fromCloud(reportedPowerFromListItem, {
      ...byDevice(cloudPower.map(({ deviceId, on }) => [deviceId, on])),
      ...get().cloudPower,
    }),
    cloudPowerObservedAt: fromCloud(reportedPowerObservedAtFromListItem, {
      ...byDevice(cloudPower.map(({ deviceId, observedAt }) => [deviceId, observedAt])),
      ...get().cloudPowerObservedAt,
    }),
    deviceStateSnapshots: byDevice(
      devices.flatMap(({ id }) => {
        const snapshot = snapshotOf(id)
        return snapshot ? [[id, snapshot]] : []
      }),
    ),
  }
}

/** Whenever a light controller's details are read, it gets a new `updatedAt`. */
const textOf = (device: LocalDevice) => JSON.stringify({ ...device, updatedAt: 0 })

/** The cloud's groups name their members by cloud id. */
export const localIdsByCloudId = (devices: readonly LocalDevice[]): ReadonlyMap<string, string> =>
  new Map(
    devices.flatMap(({ id, cloudDeviceId }) => {
      const cloudId = cloudDeviceId?.trim()
      return cloudId ? [[cloudId, id] as const] : []
    }),
  )
