/*
 * Runs the Bluetooth scan of a yard and passes on what it hears to the runtime store and the hub.
 * A found device is listed as discovered, and if it's one the yard already has, its stored
 * peripheral id is brought up to date on the side. One abort controller is shared by both
 * operations: starting a scan ends the one before, and stopping ends the latest. News that comes
 * in after the visit to the yard is over is dropped.
 */
import { type BleScanListener, normalizeBleId, type ScannedPeripheral, sameBleId } from '../../ble'
import { failureText } from '../../device-control'
import type { BleBinding } from '../../domain'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'

const scanDurationMs = 12_000

export function createScanOperations(hub: HubContext): Pick<DeviceHubOperations, 'startScan' | 'stopScan'> {
  const { runtime, runtimeStore, get, set } = hub
  /** Of the last scan, which may have yet to start. */
  let active = new AbortController()

  /** Nobody waits for the phone, which does one thing after the other. */
  async function stopScan() {
    active.abort()
  }

  /** A phone may come to know a device under another peripheral id. */
  async function followLocator(
    visit: YardVisit,
    { hardwareMac, preferredDriverId, peripheralId }: ScannedPeripheral,
  ) {
    // Both the hardware address and the driver have to match. A peripheral that doesn't tell its
    // address matches no device, so its id is never taken over.
    const device = get().devices.find(
      ({ hardwareId, driverId }) =>
        hardwareMac &&
        hardwareId &&
        sameBleId(hardwareId, hardwareMac) &&
        sameBleId(driverId, preferredDriverId),
    )
    const binding = device && get().bleBindings[device.id]
    if (!device || normalizeBleId(binding?.peripheralLocator ?? '') === normalizeBleId(peripheralId)) return

    const show = (shown: BleBinding) => set({ bleBindings: { ...get().bleBindings, [device.id]: shown } })
    // Without a binding in the store there is nothing to show early or to take back; the
    // repository is written all the same.
    const moved = binding && { ...binding, peripheralLocator: peripheralId }
    if (moved) show(moved)
    const { accountId, yardId } = visit.scope
    try {
      await runtime.localDevices.updateBlePeripheralLocator(accountId, yardId, device.id, peripheralId)
    } catch {
      // Compares the object itself: a binding that somebody else has put there during the write
      // isn't replaced by the old one.
      if (binding && get().bleBindings[device.id] === moved) show(binding)
      return
    }
    if (visit.isCurrent()) await hub.inventory.refreshAfterChange()
  }

  return {
    startScan: hub.inYard(async (visit) => {
      active.abort()
      // A controller can't be used again once aborted, so each scan gets its own.
      active = new AbortController()
      const { signal } = active
      runtimeStore.getState().clearDiscovered()
      set({ scanError: null })
      const whileCurrent =
        <News>(take: (news: News) => void) =>
        (news: News) => {
          if (visit.isCurrent()) take(news)
        }
      const listener: BleScanListener = {
        onDevice: whileCurrent((peripheral) => {
          runtimeStore.getState().upsertDiscovered(peripheral)
          // Not awaited, so that a slow write doesn't hold up the next device heard.
          void followLocator(visit, peripheral)
        }),
        onStateChange: whileCurrent((state) => runtimeStore.getState().setScanState(state)),
        onError: whileCurrent((failure) => set({ scanError: failure.message })),
      }
      try {
        await runtime.central.startScan(listener, { durationMs: scanDurationMs, signal })
      } catch (failure) {
        if (visit.isCurrent()) set({ scanError: failureText(failure) })
        throw failure
      }
    }),
    stopScan,
  }
}
