// Bringing devices into the yard. Adding one takes many steps, any of which may fail or be the last before the app ends.
// So every attempt stands in a journal until it's over, and what it did is undone: at once, or when the app runs again.

import type { ScannedPeripheral } from '../../../ble'
import { DeviceOnboardingError } from '../../../cloud'
import { failureText, LIGHT_STRIP_DRIVER_ID, type WorkspaceScope } from '../../../device-control'
import type { LocalDevice } from '../../../domain'
import { TIDRO_DRIVER_ID } from '../../../irrigation'
import { createQueue } from '../../../platform/queue'
import type { OnboardingJournalEntry } from '../../../storage/onboarding-journal'
import { cleanUpAfterRemoval, forgetLeftovers, forgetUnboundCredential, leftBy } from '../../clean-up'
import type { AddDeviceRequest, DeviceHubOperations } from '../../hub'
import { changeableYards, type HubContext, type YardVisit } from '../../hub-context'
import { stableCredentialAlias } from '../../runtime/credential-store'
import { isTaken } from '../connecting'
import { addIrrigationController } from './add-irrigation-controller'
import { addLightStrip } from './add-light-strip'
import { bindCloudLightStrip } from './bind-light-strip'
import { closeIrrigationSession, type OnboardingAttempt } from './onboarding-attempt'

type Operations = Pick<DeviceHubOperations, 'addDevice' | 'bindCloudLightStrip'>

export const createOnboardingOperations = (hub: HubContext): Operations => ({
  bindCloudLightStrip: hub.changingYard((visit, request, productName) =>
    bindCloudLightStrip(hub, visit, request, productName),
  ),

  addDevice: hub.changingYard(async (visit, request) => {
    const hardwareId = checkRequest(visit.scope, request)
    const device = await inTurn(hub, async () => {
      // Else the next start would undo this attempt in place of an earlier one.
      await undoInterrupted(hub, visit.scope.accountId, visit.isCurrent)
      await assertNotAdded(hub, visit, hardwareId)
      return addDevice(hub, visit, request, hardwareId)
    })
    await hub.inventory.refreshAfterChange(device)
    return device
  }),
})

/** What no device on this phone has any more. An attempt stores its PIN before its device, so the two take turns. */
export const clearLeftovers = (hub: HubContext) => inTurn(hub, () => forgetLeftovers(hub))

/**
 * Clears away what attempts to add a device have left behind that were cut short. The hub calls it whenever the account
 * or the yard has changed or the app has come back, as a full phone may have room again, and doesn't wait for it.
 */
export async function recoverInterruptedOnboarding(hub: HubContext): Promise<void> {
  const { authStatus, accountId } = hub.account.getState()
  if (authStatus !== 'signed-in' || accountId === null) return
  const yardKey = hub.scopes.key()
  const isCurrent = () => hub.account.getState().accountId === accountId && hub.scopes.key() === yardKey
  await tryTo(() => inTurn(hub, () => undoInterrupted(hub, accountId, isCurrent)))
}

/** Fails where an attempt couldn't be taken out of the journal. */
async function undoInterrupted(hub: HubContext, accountId: string, isCurrent: () => boolean) {
  // Whatever the clock says: of attempts that take turns, none is under way now.
  const entries = await hub.runtime.localDevices.listStaleOnboarding(Number.MAX_SAFE_INTEGER)
  let hasRemoved = false
  try {
    for (const entry of entries.filter((each) => each.accountId === accountId)) {
      if (!isCurrent()) return
      if (await clearAway(hub, entry)) hasRemoved = true
    }
  } finally {
    if (hasRemoved && isCurrent()) void hub.inventory.refreshAfterChange()
  }
}

const queues = new WeakMap<HubContext['runtime'], ReturnType<typeof createQueue>>()

/** One attempt at a time: undoing one mustn't end the connection of the next. */
function inTurn<Result>({ runtime }: HubContext, work: () => Promise<Result>): Promise<Result> {
  const queue = queues.get(runtime) ?? createQueue()
  queues.set(runtime, queue)
  return queue(work)
}

/** Gives the device's hardware address. */
function checkRequest({ yardId }: WorkspaceScope, { peripheral, cloudBinding }: AddDeviceRequest): string {
  const { hardwareMac, matches } = peripheral
  if (!hardwareMac) throw new Error('ble_hardware_mac_missing')
  const isExempt = matches[0]?.driver.cloudBindingRequirement === 'local-exempt'
  if (!isExempt && !cloudBinding) throw new Error('cloud_binding_required')
  if (cloudBinding && cloudBinding.yardId !== yardId) throw new Error('cloud_binding_workspace_mismatch')
  return hardwareMac
}

async function assertNotAdded(hub: HubContext, { scope, confirm }: YardVisit, hardwareId: string) {
  const known = await hub.runtime.localDevices.findByStableHardwareId(scope.accountId, hardwareId)
  confirm()
  if (!known) return
  if (known.yardId === scope.yardId) throw new Error('device_already_added')
  const isRemovable = changeableYards(hub)?.includes(known.yardId) ?? true
  if (isRemovable) throw new Error('stable_device_owned_by_another_workspace')
  await discardDevice(hub, known)
  confirm()
}

async function addDevice(
  hub: HubContext,
  visit: YardVisit,
  request: AddDeviceRequest,
  hardwareId: string,
): Promise<LocalDevice> {
  const { localDevices } = hub.runtime
  const { accountId, yardId } = visit.scope
  const { peripheral, cloudBinding } = request
  const { id: journalId } = await localDevices.beginOnboarding({
    accountId,
    yardId,
    driverId: peripheral.preferredDriverId,
    peripheralLocator: peripheral.peripheralId,
    hardwareId,
    credentialAlias: null,
    stage: 'connected',
  })
  const attempt: OnboardingAttempt = {
    visit,
    request,
    hardwareId,
    journalId,
    deviceId: null,
    sessionDeviceId: null,
  }
  const giveLinkBack = hub.runtime.central.needLink(peripheral.peripheralId, 'press')
  try {
    visit.confirm()
    // It may have been in this yard before.
    if (cloudBinding) hub.inventory.forgetRemoval(visit.scope, cloudBinding.deviceId)
    const device = await visit.after(addByDriver(hub, attempt))
    await visit.after(localDevices.finishOnboarding(journalId))
    return device
  } catch (failure) {
    await rollBack(hub, attempt)
    const bleDebugFailure = hub.runtime.central.takeLastDebugFailure(peripheral.peripheralId)
    const isHeld = await isTaken(hub, peripheral.peripheralId, failure)
    throw new DeviceOnboardingError(isHeld ? 'ble_device_taken' : failureText(failure), bleDebugFailure)
  } finally {
    giveLinkBack()
  }
}

function addByDriver(hub: HubContext, attempt: OnboardingAttempt): Promise<LocalDevice> {
  const { preferredDriverId } = attempt.request.peripheral
  if (preferredDriverId === LIGHT_STRIP_DRIVER_ID) return addLightStrip(hub, attempt)
  if (preferredDriverId === TIDRO_DRIVER_ID) return addIrrigationController(hub, attempt)
  throw new Error('ble_driver_unsupported')
}

async function rollBack(hub: HubContext, attempt: OnboardingAttempt) {
  const { runtime, inventory } = hub
  const { visit, request, hardwareId, journalId, deviceId, sessionDeviceId } = attempt
  const { scope } = visit
  let hasRemoved = false

  if (deviceId) {
    await tryTo(() => runtime.applicationService.disconnectDevice(scope, deviceId))
    await tryTo(async () => {
      await discardDevice(hub, { ...scope, id: deviceId, hardwareId })
      hasRemoved = true
    })
  }
  if (sessionDeviceId) await closeIrrigationSession(hub, sessionDeviceId)
  await tryTo(() => runtime.central.disconnect(request.peripheral.peripheralId))
  // The session keeps the PIN as soon as the controller has accepted it.
  await forgetUnboundCredential(hub, stableCredentialAlias(hardwareId))
  await tryTo(() => runtime.localDevices.finishOnboarding(journalId))
  // It may have been shown already, and a strip that the cloud has is stored anew.
  if (hasRemoved && visit.isCurrent()) void inventory.refreshAfterChange()
}

/** Whether a device was removed. */
async function clearAway(hub: HubContext, entry: OnboardingJournalEntry): Promise<boolean> {
  const { central, localDevices } = hub.runtime
  const { id, accountId, yardId, hardwareId, peripheralLocator } = entry
  let hasRemoved = false

  await tryTo(() => central.disconnect(peripheralLocator))
  await tryTo(async () => {
    const device = hardwareId && (await localDevices.findByStableHardwareId(accountId, hardwareId))
    if (!device || device.yardId !== yardId) return
    await discardDevice(hub, device)
    hasRemoved = true
  })
  if (hardwareId) await forgetUnboundCredential(hub, stableCredentialAlias(hardwareId))
  await localDevices.finishOnboarding(id)
  return hasRemoved
}

async function discardDevice(
  hub: HubContext,
  device: Pick<LocalDevice, 'accountId' | 'yardId' | 'id' | 'hardwareId'>,
) {
  const { accountId, yardId, id } = device
  await cleanUpAfterRemoval(
    hub,
    leftBy(device, await hub.runtime.localDevices.removeScoped(accountId, yardId, id)),
  )
}

async function tryTo(step: () => Promise<unknown>) {
  try {
    await step()
  } catch {}
}

/** Shows at once that the device was chosen; ending the scan takes longer than a frame. */
export async function beginDeviceOnboarding(
  peripheral: ScannedPeripheral,
  select: (peripheral: ScannedPeripheral) => void,
  stopScan: () => Promise<void>,
  nextFrame = () => new Promise<unknown>((resolve) => requestAnimationFrame(resolve)),
): Promise<void> {
  select(peripheral)
  await nextFrame()
  await stopScan()
}
