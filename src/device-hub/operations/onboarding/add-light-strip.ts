/*
 * Adds a light strip by connecting first, since its capabilities are read from the session's
 * snapshot, and saving afterwards. The id is settled by the store, and only then is the session
 * bound to it. `attempt` carries the id meanwhile, for undoing a failure.
 */
import { LIGHT_STRIP_DRIVER_ID } from '../../../device-control'
import type { LocalDevice } from '../../../domain'
import { tx } from '../../../i18n'
import { createLocalUuid } from '../../../storage/local-ids'
import type { HubContext } from '../../hub-context'
import { capabilitySchemaVersion, lightCapabilitiesRecord } from '../../light-capabilities'
import type { OnboardingAttempt } from './onboarding-attempt'

/** Connects the strip to learn what it can do, and stores it. */
export async function addLightStrip(
  { runtime: { lightRuntime, localDevices } }: HubContext,
  attempt: OnboardingAttempt,
): Promise<LocalDevice> {
  const { visit, request, hardwareId, journalId } = attempt
  const { peripheral, cloudBinding, name, areaId, homeVisible } = request
  const { accountId, yardId } = visit.scope
  const { session } = await visit.after(lightRuntime.connect(peripheral.peripheralId, peripheral))
  // Without a snapshot there are no capabilities to store, so it ends before the journal moves to
  // `saving`.
  if (!session.snapshot) throw new Error('orvoble_session_not_initialized')
  const capabilities = lightCapabilitiesRecord(session.snapshot)
  await visit.after(localDevices.updateOnboarding(journalId, { stage: 'saving' }))

  // Noted before the save, so that a failure during it has an id to undo.
  attempt.deviceId = createLocalUuid()
  const device = await localDevices.save({
    id: attempt.deviceId,
    accountId,
    yardId,
    areaId,
    kind: 'light-strip',
    driverId: LIGHT_STRIP_DRIVER_ID,
    model: peripheral.matches[0]?.modelHint || peripheral.name || 'ORVO-BLE V2.2',
    displayName: name.trim() || tx('management.yardStrip'),
    hardwareId,
    identityQuality: 'stable',
    capabilitySchemaVersion,
    capabilities,
    homeVisible,
    peripheralLocator: peripheral.peripheralId,
    credentialAlias: null,
    cloudDeviceId: cloudBinding?.deviceId ?? null,
    cloudBindingStatus: 'bound',
  })
  // The phone may have stored the strip already, when the cloud listed it.
  attempt.deviceId = device.id
  visit.confirm()
  // Has to wait for the save: binding the session to the fresh id would miss a strip that was
  // stored before under another one.
  session.bindDeviceId(device.id)
  return device
}
