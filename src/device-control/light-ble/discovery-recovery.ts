// A phone may come to know a strip under another peripheral id. The strip is then found again by its MAC address.

import type { BleScanListener, ScannedPeripheral, SharedBleCentral } from '../../ble'
import { LIGHT_STRIP_DRIVER_ID } from './driver'

export const LIGHT_BLE_RECOVERY_SCAN_DURATION_MS = 6000

type Scanner = Pick<SharedBleCentral, 'startScan'>
type PeripheralCheck = (peripheral: ScannedPeripheral) => boolean | Promise<boolean>

/** Tries the known peripheral id first. A strip found again is stored before it is connected. */
export async function connectLightWithDiscoveryRecovery<Connection>({
  peripheralLocator,
  hardwareId,
  connect,
  discover,
  persistRecoveredIdentity,
}: {
  peripheralLocator?: string | null
  hardwareId?: string | null
  connect: (peripheralId: string, found?: ScannedPeripheral) => Promise<Connection>
  discover: (hardwareId: string) => Promise<ScannedPeripheral>
  persistRecoveredIdentity: (found: ScannedPeripheral) => Promise<unknown>
}): Promise<Connection> {
  const locator = peripheralLocator?.trim()
  if (locator) {
    try {
      return await connect(locator)
    } catch {
      // Only the outcome of the search counts.
    }
  }
  const soughtId = hardwareId?.trim()
  if (!soughtId) throw new Error('ble_hardware_identity_missing')
  const found = await discover(soughtId)
  await persistRecoveredIdentity(found)
  return connect(found.peripheralId, found)
}

export async function discoverLightPeripheralByHardwareId(
  scanner: Scanner,
  hardwareId: string,
  durationMs?: number,
  driverId?: string,
): Promise<ScannedPeripheral> {
  const soughtId = comparableHardwareId(hardwareId)
  if (!soughtId) throw new Error('ble_hardware_identity_missing')
  const isSought = ({ hardwareMac }: ScannedPeripheral) => comparableHardwareId(hardwareMac) === soughtId
  return discoverVerifiedLightPeripheral(scanner, isSought, durationMs, driverId)
}

/** The first light strip, or device of another driver, that passes the check. Each is checked once. */
export async function discoverVerifiedLightPeripheral(
  scanner: Scanner,
  isSought: PeripheralCheck,
  durationMs = LIGHT_BLE_RECOVERY_SCAN_DURATION_MS,
  driverId = LIGHT_STRIP_DRIVER_ID,
): Promise<ScannedPeripheral> {
  let stopScan = () => {}
  try {
    return await new Promise((resolve, reject) => {
      const listener = searchListener({ isSought, driverId }, resolve, reject)
      const scan = scanner.startScan(listener, { durationMs, allowDuplicates: false })
      scan.catch(reject)
      stopScan = () => void scan.then((handle) => handle.stop()).catch(() => {})
    })
  } finally {
    // Also a scan that has yet to start.
    stopScan()
  }
}

function searchListener(
  { isSought, driverId }: { isSought: PeripheralCheck; driverId: string },
  resolve: (found: ScannedPeripheral) => void,
  reject: (error: unknown) => void,
): BleScanListener {
  const seenIds = new Set<string>()
  let runningChecks = 0
  let isOver = false
  const failIfNothingIsLeft = () => {
    if (isOver && runningChecks === 0) reject(new Error('ble_device_not_found'))
  }
  const check = async (peripheral: ScannedPeripheral) => {
    runningChecks += 1
    if (await isSought(peripheral)) resolve(peripheral)
    runningChecks -= 1
    failIfNothingIsLeft()
  }
  return {
    onDevice(peripheral) {
      const id = comparableHardwareId(peripheral.hardwareMac)
      if (peripheral.preferredDriverId !== driverId || !id || seenIds.has(id)) return
      seenIds.add(id)
      check(peripheral).catch(reject)
    },
    onStateChange(state) {
      if (state !== 'stopped') return
      isOver = true
      failIfNothingIsLeft()
    },
    onError: reject,
  }
}

/** Twelve hexadecimal digits, however they are written; any other text as it is. Empty text gives null. */
function comparableHardwareId(text: string | null): string | null {
  const id = text?.trim().toUpperCase()
  if (!id) return null
  const digits = id.replace(/[^\dA-F]/g, '')
  return digits.length === 12 ? digits : id
}
