/*
 * Adds an irrigation controller in a fixed order: identify it by its advertisement, connect,
 * settle the PIN, save the device, then save its valves and settings. The session is opened under
 * a fresh local id, but the store may answer with another one, which counts from then on. Progress
 * goes into the journal and into `attempt`, which holds what a failure has to undo. The PIN is
 * settled after connecting, because the typed one is compared with the one stored by then.
 */
import type { LocalDevice, LocalDeviceEndpoint } from '../../../domain'
import { tx } from '../../../i18n'
import {
  DEVICE_CAPABILITIES,
  TIDRO_DRIVER_ID,
  type TidroSessionSnapshot,
  type TidroSessionTarget,
  tidroDiscoveryIdentity,
} from '../../../irrigation'
import { createLocalUuid } from '../../../storage/local-ids'
import type { HubContext } from '../../hub-context'
import { capabilitySchemaVersion } from '../../light-capabilities'
import { stableCredentialAlias } from '../../runtime/credential-store'
import { closeIrrigationSession, type OnboardingAttempt } from './onboarding-attempt'

/** Connects the controller, with the PIN if it has one, and stores it with its valves. */
export async function addIrrigationController(
  hub: HubContext,
  attempt: OnboardingAttempt,
): Promise<LocalDevice> {
  const { localDevices, tidroData } = hub.runtime
  const { visit, request, hardwareId, journalId } = attempt
  const { peripheral, legacyPin, areaId, homeVisible } = request
  const { accountId, yardId } = visit.scope
  if (request.cloudBinding) throw new Error('local_exempt_device_cloud_binding_invalid')
  const identity = tidroDiscoveryIdentity(peripheral)
  if (!identity) throw new Error('tidro_advertisement_invalid')

  const { advertised, defaultName } = identity
  const { model, channelCount } = advertised
  const localDeviceId = createLocalUuid()
  // Noted before connecting, so that the session can be closed even if the connection fails.
  attempt.sessionDeviceId = localDeviceId
  const target = { localDeviceId, peripheral, advertised, hardwareId, cachedSettings: null }
  const session = await visit.after(connect(hub, target, legacyPin))
  const pinAlias = stableCredentialAlias(hardwareId)
  await keepTypedPin(hub, pinAlias, session, legacyPin)
  const credentialAlias = legacyPin ? pinAlias : null
  await visit.after(
    localDevices.updateOnboarding(journalId, { stage: 'identified', hardwareId, credentialAlias }),
  )
  await visit.after(localDevices.updateOnboarding(journalId, { stage: 'saving' }))

  // Set before the save, so that a save that fails still leaves an id to undo. The answer below
  // may replace it.
  attempt.deviceId = localDeviceId
  const device = await localDevices.save({
    id: localDeviceId,
    accountId,
    yardId,
    areaId,
    kind: 'irrigation-controller',
    driverId: TIDRO_DRIVER_ID,
    model,
    displayName: request.name.trim() || defaultName,
    hardwareId,
    identityQuality: 'stable',
    capabilitySchemaVersion,
    capabilities: {
      ...DEVICE_CAPABILITIES[model],
      channelCount,
      firmwareVersion: session.firmwareVersion,
      protocol: session.protocolCapabilities,
      advertisedName: advertised.advertisedName,
    },
    homeVisible,
    peripheralLocator: peripheral.peripheralId,
    credentialAlias,
    endpoints: valveEndpoints(channelCount, areaId),
  })
  // The save is awaited without `visit.after`, so the id of the stored device is noted before the
  // visit is confirmed.
  attempt.deviceId = device.id
  visit.confirm()
  await visit.after(tidroData.ensureDevice(device.id, channelCount))
  // What the controller told while it connected came before there was a device to keep it for.
  if (session.settings) await visit.after(tidroData.saveSettings(device.id, session.settings))
  // The session still runs under the fresh id. Where the store kept an older record, nothing else
  // would refer to that session.
  if (device.id !== localDeviceId) await closeIrrigationSession(hub, localDeviceId)
  return device
}

async function connect(
  { runtime: { pinChallenge, tidroSessions } }: HubContext,
  target: TidroSessionTarget,
  pin?: string,
): Promise<TidroSessionSnapshot> {
  const { localDeviceId } = target
  try {
    if (pin) pinChallenge.supply(localDeviceId, pin)
    const session = await tidroSessions.getOrCreate(target)
    return await session.connect(target)
  } finally {
    // Runs after success and failure alike, so a supplied PIN doesn't wait for a later connection.
    pinChallenge.clear(localDeviceId)
  }
}

/**
 * The session also takes the PIN that lies on this phone. That one may be another account's, so whoever adds the
 * controller has to know it.
 */
async function keepTypedPin(
  { runtime, credentials }: HubContext,
  alias: string,
  { passwordConfigured }: TidroSessionSnapshot,
  typedPin?: string,
) {
  const provenPin = await credentials.get(alias)
  // With 2468 stored, typing 1111 or nothing throws, even though the session connected with the
  // stored PIN.
  if (passwordConfigured && typedPin !== provenPin) throw new Error('tidro_pin_required')
  // With a password configured, a missing stored PIN has thrown above. So this keeps a typed PIN
  // for a controller that reported no password, and never overwrites a stored one.
  if (typedPin && provenPin === null) await runtime.tidroAuthenticator.remember(alias, typedPin)
}

const valveEndpoints = (
  channelCount: number,
  areaId: string | null,
): Omit<LocalDeviceEndpoint, 'deviceId'>[] =>
  Array.from({ length: channelCount }, (_, index) => {
    // Zones count from 1 and `sortOrder` from 0: four channels give `zone:1` to `zone:4` with
    // orders 0 to 3.
    const zone = index + 1
    return {
      endpointId: `zone:${zone}`,
      displayName: tx('tidro.zoneN', { n: zone }),
      areaId,
      sortOrder: index,
      enabled: true,
      metadata: { zone },
    }
  })
