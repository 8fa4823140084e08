import { type BleScanHandle, normalizeBleId, type ScannedPeripheral, sameBleId } from '../../ble'
import { failureText } from '../../device-control'
import type { BleBinding } from '../../domain'
import { createQueue } from '../../platform/queue'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'

const scanDurationMs = 12_000

export function createScanOperations(hub: HubContext): Pick<DeviceHubOperations, 'startScan' | 'stopScan'> {
  const { runtime, runtimeStore, get, set } = hub
  /** Also one that has yet to start. */
  let active: Promise<BleScanHandle> | null = null
  /** Rises whenever somebody wants a scan or none: the last wish counts. */
  let wishes = 0
  /** Commands stop the scan before they are sent. One that needn't wait for that would overtake the one before it. */
  const inTurn = createQueue()

  async function stopScan() {
    wishes += 1
    const scan = active
    active = null
    await inTurn(async () => {
      const handle = await scan?.catch(() => null)
      await handle?.stop()
    })
  }

  /** A phone may come to know a device under another peripheral id. */
  async function followLocator(
    visit: YardVisit,
    { hardwareMac, preferredDriverId, peripheralId }: ScannedPeripheral,
  ) {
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
    const moved = binding && { ...binding, peripheralLocator: peripheralId }
    if (moved) show(moved)
    const { accountId, yardId } = visit.scope
    try {
      await runtime.localDevices.updateBlePeripheralLocator(accountId, yardId, device.id, peripheralId)
    } catch {
      if (binding && get().bleBindings[device.id] === moved) show(binding)
      return
    }
    if (visit.isCurrent()) await hub.inventory.refreshAfterChange()
  }

  return {
    startScan: hub.inYard(async (visit) => {
      const stopped = stopScan()
      const wish = wishes
      await visit.after(stopped)
      if (wish !== wishes) return
      runtimeStore.getState().clearDiscovered()
      set({ scanError: null })
      const whileCurrent =
        <News>(take: (news: News) => void) =>
        (news: News) => {
          if (visit.isCurrent()) take(news)
        }
      const scan = runtime.central.startScan(
        {
          onDevice: whileCurrent((peripheral) => {
            runtimeStore.getState().upsertDiscovered(peripheral)
            void followLocator(visit, peripheral)
          }),
          onStateChange: whileCurrent((state) => runtimeStore.getState().setScanState(state)),
          onError: whileCurrent((failure) => set({ scanError: failure.message })),
        },
        { durationMs: scanDurationMs, allowDuplicates: false },
      )
      active = scan
      try {
        await scan
      } catch (failure) {
        if (visit.isCurrent()) set({ scanError: failureText(failure) })
        throw failure
      }
    }),
    stopScan,
  }
}
