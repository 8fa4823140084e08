// Connects devices that the phone knows, when a screen needs them and not only the next command.

import { BleFoundationError, normalizeBleMacAddress, type ScannedPeripheral, sameBleId } from '../../ble'
import {
  connectLightWithDiscoveryRecovery,
  discoverLightPeripheralByHardwareId,
  isLightOtaExclusive,
} from '../../device-control'
import type { LocalDevice } from '../../domain'
import { TIDRO_DRIVER_ID } from '../../irrigation'
import { trueNow } from '../../platform/clock'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import { saveLightCapabilities } from '../light-capabilities'
import { stableCredentialAlias } from '../runtime/credential-store'

type Operations = Pick<
  DeviceHubOperations,
  | 'connectDevice'
  | 'disconnectDevice'
  | 'prepareLightOta'
  | 'reconnectLightAfterOta'
  | 'refreshConnectedLightStates'
>

type ConnectOptions = {
  pin?: string
  /** Also a strip that a firmware update has for itself. */
  duringUpdate?: boolean
}

export function createConnectOperations(hub: HubContext): Operations {
  const { runtime } = hub
  const { localDevices, applicationService } = runtime

  const findDevice = ({ scope, after }: YardVisit, deviceId: string) =>
    after(localDevices.getScoped(scope.accountId, scope.yardId, deviceId))

  async function connect(yard: YardVisit, deviceId: string, { pin, duringUpdate = false }: ConnectOptions) {
    const visit = hub.links.whileNeeded(yard, deviceId)
    await visit.after(hub.get().stopScan())
    const device = await findDevice(visit, deviceId)
    if (!device) throw new Error('local_device_not_found')
    if (isLightOtaExclusive(deviceId) && !duringUpdate) throw new Error('light_ota_in_progress')
    try {
      if (device.kind === 'irrigation-controller') await connectController(hub, visit, device, pin)
      else if (device.kind === 'light-strip') await connectStrip(hub, visit, device)
      else throw new Error('local_ble_driver_unsupported')
    } catch (failure) {
      // The user has gone to another yard: no link of the old one stays behind.
      if (!yard.isCurrent()) await applicationService.disconnectDevice(visit.scope, deviceId).catch(() => {})
      visit.confirm()
      if (await isTaken(hub, locatorOf(hub, deviceId), failure)) {
        throw new BleFoundationError('ble_device_taken', true)
      }
      throw failure
    }
  }

  return {
    connectDevice: hub.inYard((visit, deviceId, pin) => connect(visit, deviceId, { pin })),
    reconnectLightAfterOta: hub.inYard((visit, deviceId) => connect(visit, deviceId, { duringUpdate: true })),
    disconnectDevice: hub.inYard(({ scope }, deviceId) =>
      applicationService.disconnectDevice(scope, deviceId),
    ),

    prepareLightOta: hub.changingYard(async (visit, deviceId) => {
      const device = await findDevice(visit, deviceId)
      if (device?.kind !== 'light-strip') throw new Error('local_device_not_found')
      try {
        await connect(visit, deviceId, { duringUpdate: true })
      } catch (failure) {
        visit.confirm()
        const isOutOfReach = failure instanceof Error && failure.message === 'ble_device_not_found'
        throw isOutOfReach ? new Error('ota_connection_required') : failure
      }
      const binding = await visit.after(localDevices.getBleBinding(deviceId))
      const locator = binding?.peripheralLocator
      const session = locator ? runtime.lightRuntime.get(locator) : null
      if (!locator || !session) throw new Error('ota_connection_required')
      await visit.after(session.enterBleOta())
      return locator
    }),

    async refreshConnectedLightStates() {
      const visit = hub.visitYard()
      const strips = visit ? hub.get().devices.filter(({ id }) => !isLightOtaExclusive(id)) : []
      const readings = strips.map(async ({ id, kind }) => {
        const session = kind === 'light-strip' ? hub.get().getLightSession(id) : null
        if (!session?.snapshot) return
        session.bindDeviceId(id)
        await session.readBasicState(id)
      })
      await Promise.allSettled(readings)
    },
  }
}

/** Devices nearby are heard several times in it. */
export const listeningMs = 2_000

/** It can be heard, but not connected: a device takes one link at a time, and another phone may have it. */
export async function isTaken(hub: HubContext, locator: string | null, failure: unknown): Promise<boolean> {
  const { central } = hub.runtime
  const hasWaited = failure instanceof BleFoundationError && failure.code === 'ble_connection_timeout'
  if (!locator || !hasWaited) return false
  if (central.refusesScanForMs() > 0) return wasHeardLately(hub, locator)
  let isHeard = false
  const onDevice = ({ peripheralId }: ScannedPeripheral) => {
    if (sameBleId(peripheralId, locator)) isHeard = true
  }
  try {
    await central.startScan({ onDevice }, { durationMs: listeningMs })
    await hub.wait(listeningMs)
  } catch {
    // Then nobody knows.
  }
  return isHeard
}

/** For so long Android may refuse to listen again. */
const refusalMs = 30_000

export function wasHeardLately(
  { runtime, now }: HubContext,
  locator: string | null,
  withinMs = refusalMs,
): boolean {
  const { lastSeenAt = 0 } = (locator && runtime.central.getLastAdvertisement(locator)) || {}
  return now() - lastSeenAt <= withinMs
}

export const locatorOf = ({ get }: HubContext, deviceId: string) =>
  get().bleBindings[deviceId]?.peripheralLocator ?? null

async function connectController(hub: HubContext, visit: YardVisit, device: LocalDevice, pin?: string) {
  const { runtime } = hub
  const { id: deviceId, hardwareId } = device
  if (pin !== undefined) runtime.pinChallenge.supply(deviceId, pin)
  try {
    await openControllerSession(hub, visit, deviceId).catch(async (failure) => {
      if (!(await findControllerAgain(hub, visit, device, failure))) throw failure
      await openControllerSession(hub, visit, deviceId)
    })
  } finally {
    runtime.pinChallenge.clear(deviceId)
  }
  visit.confirm()
  if (pin === undefined || !hardwareId) return
  // The PIN is kept now. Whoever removes the device finds it by this name.
  const { accountId, yardId } = visit.scope
  const alias = stableCredentialAlias(hardwareId)
  await runtime.localDevices.setCredentialAlias(accountId, yardId, deviceId, alias).catch(() => {})
}

async function openControllerSession({ runtime }: HubContext, visit: YardVisit, deviceId: string) {
  const target = await visit.after(runtime.resolveTidroTarget(deviceId))
  if (!target) throw new Error('tidro_ble_binding_missing')
  const session = await runtime.tidroSessions.getOrCreate(target)
  await session.connect({ ...target, isReadOnly: visit.scope.role === 'guest' })
}

/**
 * An iPhone has ids of its own for its devices, and the backup of another one brings that one's ids. A failing phone may have
 * lost the id. Gives whether the controller was heard under a new one, which is kept.
 */
async function findControllerAgain(
  hub: HubContext,
  visit: YardVisit,
  { id: deviceId, hardwareId }: LocalDevice,
  failure: unknown,
): Promise<boolean> {
  const { localDevices, central } = hub.runtime
  const locator = locatorOf(hub, deviceId) ?? ''
  const wasNotFound = !locator || (failure instanceof BleFoundationError && notFoundCodes.has(failure.code))
  // Android goes by the address itself.
  if (!wasNotFound || !hardwareId || normalizeBleMacAddress(locator) === hardwareId) return false
  const search = discoverLightPeripheralByHardwareId(central, hardwareId, undefined, TIDRO_DRIVER_ID)
  const found = await visit.after(search.catch(() => null))
  if (!found || sameBleId(found.peripheralId, locator)) return false
  const { accountId, yardId } = visit.scope
  await visit.after(
    localDevices.saveRecoveredBleIdentity(accountId, yardId, deviceId, hardwareId, found.peripheralId),
  )
  await visit.after(hub.inventory.reloadLocalDevices(visit))
  return true
}

const notFoundCodes: ReadonlySet<string> = new Set(['ble_connection_timeout', 'ble_native_error'])

async function connectStrip(hub: HubContext, visit: YardVisit, device: LocalDevice) {
  const { localDevices, central } = hub.runtime
  const binding = await visit.after(localDevices.getBleBinding(device.id))
  await connectLightWithDiscoveryRecovery({
    peripheralLocator: binding?.peripheralLocator,
    hardwareId: hardwareIdOf(hub, device),
    connect: (peripheralId, found) => openVerifiedStrip(hub, visit, device.id, peripheralId, found),
    async discover(hardwareId) {
      visit.confirm()
      return discoverLightPeripheralByHardwareId(central, hardwareId)
    },
    persistRecoveredIdentity: (found) => saveIdentity(hub, visit, device.id, found),
  })
  await visit.after(hub.inventory.reloadLocalDevices(visit))
}

/** For a command that waits: nothing goes on once the time for the link is up. Gets the id of one that the phone knows. */
export async function connectHeardStrip(
  hub: HubContext,
  visit: YardVisit,
  deviceId: string,
  heard: ScannedPeripheral | string,
  connectTimeoutMs: number,
) {
  const found = typeof heard === 'string' ? undefined : heard
  if (found) await saveIdentity(hub, visit, deviceId, found)
  const peripheralId = found?.peripheralId ?? String(heard)
  await openVerifiedStrip(hub, visit, deviceId, peripheralId, found, connectTimeoutMs)
  // What it can do may be news; the command needn't wait for that.
  hub.inventory.reloadLocalDevices(visit).catch(() => {})
}

/** Of a strip that this phone has never met, the cloud may know it. */
export function hardwareIdOf({ get }: HubContext, { cloudDeviceId, hardwareId }: LocalDevice): string | null {
  const item = get().cloudDevices.find(({ deviceId }) => deviceId === cloudDeviceId)
  return item?.macAddress?.trim() || hardwareId
}

/** A strip counts as connected once it has told its state. */
async function openVerifiedStrip(
  hub: HubContext,
  visit: YardVisit,
  deviceId: string,
  peripheralId: string,
  found?: ScannedPeripheral,
  connectTimeoutMs?: number,
) {
  const { lightRuntime, central } = hub.runtime
  visit.confirm()
  const waitsFrom = connectTimeoutMs === undefined ? undefined : 'its-turn'
  const { session } = await lightRuntime.connect(peripheralId, found, connectTimeoutMs, waitsFrom)
  try {
    session.bindDeviceId(deviceId)
    await session.readBasicState(deviceId)
  } catch (failure) {
    await central.disconnect(peripheralId, 'orvoble_connection_verification_failed').catch(() => {})
    throw failure
  }
  visit.confirm()
  if (session.snapshot) await visit.after(saveLightCapabilities(hub, visit, deviceId, session.snapshot))
}

/** The phone knows the strip under another peripheral id now. */
async function saveIdentity(
  { runtime, get, set }: HubContext,
  visit: YardVisit,
  deviceId: string,
  { hardwareMac, peripheralId }: ScannedPeripheral,
) {
  visit.confirm()
  if (!hardwareMac) throw new Error('ble_hardware_mac_missing')
  const { accountId, yardId } = visit.scope
  await visit.after(
    runtime.localDevices.saveRecoveredBleIdentity(accountId, yardId, deviceId, hardwareMac, peripheralId),
  )
  const { bleBindings } = get()
  const binding = {
    deviceId,
    route: 'ble' as const,
    peripheralLocator: peripheralId,
    credentialAlias: bleBindings[deviceId]?.credentialAlias ?? null,
    lastDiscoveredAt: trueNow(),
  }
  set({ bleBindings: { ...bleBindings, [deviceId]: binding } })
}
