// What the phone's Bluetooth is doing, for screens that show it.

import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { BleSessionSnapshot } from '../../ble'
import {
  type DeviceHub,
  type DeviceRuntimeState,
  deviceRuntimeStore,
  sessionSnapshotOf,
} from '../../device-hub'

/** `useDeviceRuntimeStore.getState()` reads it outside drawing. */
export const useDeviceRuntimeStore = Object.assign(
  <Picked>(pick: (state: DeviceRuntimeState) => Picked): Picked => useStore(deviceRuntimeStore, pick),
  deviceRuntimeStore,
)

/** Null for a device without a session, or without a peripheral id. */
export const useDeviceSessionSnapshot = (
  peripheralLocator: string | null | undefined,
): BleSessionSnapshot | null => useDeviceRuntimeStore((state) => sessionSnapshotOf(state, peripheralLocator))

export const useDeviceSessionReady = (peripheralLocator: string | null | undefined): boolean =>
  useDeviceRuntimeStore((state) => sessionSnapshotOf(state, peripheralLocator)?.state === 'ready')

/** By device id, for the devices that have a session. Takes the hub's `bleBindings`. */
export const useDeviceSessionSnapshots = (
  bindings: DeviceHub['bleBindings'],
): Record<string, BleSessionSnapshot> =>
  useDeviceRuntimeStore(useShallow((state) => sessionsByDevice(bindings, state)))

function sessionsByDevice(
  bindings: DeviceHub['bleBindings'],
  state: DeviceRuntimeState,
): Record<string, BleSessionSnapshot> {
  return Object.fromEntries(
    Object.values(bindings).flatMap(({ deviceId, peripheralLocator }) => {
      const snapshot = sessionSnapshotOf(state, peripheralLocator)
      return snapshot ? [[deviceId, snapshot]] : []
    }),
  )
}
