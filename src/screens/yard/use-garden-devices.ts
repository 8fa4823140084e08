/*
 * Gathers the open garden's devices from the garden, account, device and controller stores into
 * one list, and works out which are connected. Callers have to tell null, not known yet, from an
 * empty list, which means there are none.
 */
import { useShallow } from 'zustand/react/shallow'
import type { LocalDevice } from '../../domain'
import { useCorvane } from '../../state/account'
import { useControllers } from '../../state/controllers'
import { isOnlineInCloud, useDeviceSessionSnapshots, useDevices } from '../../state/devices'
import { useGarden } from '../../state/garden'
import { useAreDevicesUnread } from '../unknown-devices'
import { type GardenDevice, gardenDevices } from './garden-devices'

/** Null while nothing is known of them yet: an empty garden would be a claim. */
export function useGardenDevices(): GardenDevice[] | null {
  const yard = useGarden((garden) => garden.activeYard)
  const areas = useCorvane((account) => account.areas)
  const devices = useDevices((hub) => hub.devices)
  // The selector builds a new object each time. The shallow comparison keeps that from counting as
  // a change on every read.
  const hub = useDevices(useShallow(({ cloudPresence, isCloudSilent }) => ({ cloudPresence, isCloudSilent })))
  const sessions = useDeviceSessionSnapshots(useDevices((hub) => hub.bleBindings))
  const areUnread = useAreDevicesUnread()
  const told = useControllers((state) => state.devices)
  // While the cloud is silent, what it last said about the controllers no longer holds, so each
  // becomes 'unknown' and not offline.
  const controllers = hub.isCloudSilent ? told.map((one) => ({ ...one, online: 'unknown' as const })) : told

  // Either way is enough: a ready session with the device or its presence in the cloud.
  const isConnected = (device: LocalDevice) =>
    sessions[device.id]?.state === 'ready' || isOnlineInCloud(hub, device)
  const found = gardenDevices({ yard, areas, devices, isConnected, controllers })
  // Devices that were found are returned even while others are still unread; only an empty result
  // is held back.
  return found.length === 0 && areUnread ? null : found
}
