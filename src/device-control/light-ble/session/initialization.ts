// The strip describes itself, and the session gets its snapshot.

import { BleFoundationError } from '../../../ble'
import {
  BUILTIN_EFFECT_PROTOCOL,
  createGetTopologyCommand,
  type EffectCapabilities,
  type LightChannelKind,
  type LightTopology,
  ORVO_BLE_PROTOCOL_VERSION,
  ORVO_BLE_UUIDS,
  Qel,
  type StripProfile,
  uint,
} from '../../../light-protocol'
import { fetchBasicState } from './basic-state'
import { colorFeatures } from './capability-guards'
import type { LightStripSession } from './light-strip-session'
import { emit } from './observations'
import { readQelAttributes } from './qel-requests'
import type { LightStripCapabilities, LightStripSessionSnapshot } from './snapshot'

type ColorDescription = { colorFeatureMap: number; activeSegments: number; maxSegments: number }

/**
 * Three numbers without leading zeros, then an optional pre-release and build part: 1.2.0-beta.1
 * matches, 1.02.0 doesn't.
 */
const semanticVersion =
  /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)(-[\da-z-]+(\.[\da-z-]+)*)?(\+[\da-z-]+(\.[\da-z-]+)*)?$/i

/**
 * Taken from the protocol's own table and not asked of the strip, so it is the same for every
 * session. The music guard looks for its entry here.
 */
const effects: EffectCapabilities = {
  maximumVariants: Object.fromEntries(
    Object.entries(BUILTIN_EFFECT_PROTOCOL).map(([effect, { maximumVariant }]) => [effect, maximumVariant]),
  ),
}

/**
 * Negotiation has to come first, since the capabilities need its feature bits. The reads run one
 * after another, and the snapshot is set after all of them have succeeded, so a failure halfway
 * leaves session.snapshot as it was.
 */
export async function initialize(session: LightStripSession): Promise<LightStripSessionSnapshot> {
  const { epoch, negotiatedFeatureBits } = session
  if (negotiatedFeatureBits === null) throw new Error('orvoble_protocol_not_negotiated')
  const firmwareVersion = await readFirmwareVersion(session)
  const description = await readColorDescription(session)
  const topology = (
    await session.queue.execute((sequence) => createGetTopologyCommand(sequence))
  ).decodeTopology()
  const basicState = await fetchBasicState(session)
  session.assertCurrent(epoch)

  // The profile here is provisional. With hardwareProfileLoaded false, ensureProfileLoaded knows
  // that it still has to read the real one.
  const snapshot: LightStripSessionSnapshot = {
    sessionId: session.id,
    negotiatedProtocolVersion: ORVO_BLE_PROTOCOL_VERSION,
    firmwareVersion,
    topology,
    stripProfile: provisionalProfile(topology, description.activeSegments),
    capabilities: capabilitiesOf(description, negotiatedFeatureBits),
    basicState,
    activeLogicalSegments: description.activeSegments,
    hardwareProfileLoaded: false,
    hardwareIdentity: null,
    identityQuality: 'provisional',
    profileDetail: null,
    recipeState: null,
    musicState: null,
  }
  session.snapshot = snapshot
  // Without a bound device id there is nobody to report the state for, so it stays in the snapshot
  // alone.
  if (session.deviceId !== null) emit(session, session.deviceId, basicState, 'reported')
  return snapshot
}

/**
 * Reads the characteristic through the transport directly, not through the command queue. The
 * version is handed to the session at once, so it is there even if a later step of initialising
 * fails.
 */
export async function readFirmwareVersion(session: LightStripSession): Promise<string> {
  const { deviceInformationService: serviceUuid, firmwareRevision: characteristicUuid } = ORVO_BLE_UUIDS
  const bytes = await session.transport.read(
    { serviceUuid, characteristicUuid },
    { transactionLabel: 'orvoble-firmware-version' },
  )
  const firmwareVersion = decodeFirmwareRevision(bytes)
  session.update({ firmwareVersion })
  return firmwareVersion
}

/** The strip fills the text up with zero bytes. */
export function decodeFirmwareRevision(bytes: Uint8Array): string {
  const text = String.fromCharCode(...bytes.filter((byte) => byte !== 0))
  const version = text.trim()
  // The characters are tested before trimming, so spaces around the version are forgiven, but a
  // tab or line break is refused although trim would have removed it. An empty text fails the
  // version pattern.
  if (!/^[ -~]*$/.test(text) || !semanticVersion.test(version)) {
    throw new BleFoundationError('ble_firmware_version_invalid', false)
  }
  return version
}

async function readColorDescription(session: LightStripSession): Promise<ColorDescription> {
  const { featureMap, activeSegments, maxSegments } = Qel
  const values = await readQelAttributes(session, Qel.color, [featureMap, activeSegments, maxSegments])
  // Bits other than colours and whites are masked off. With those two at 1 and 16, a map of 19
  // becomes 17, and a map of 2 becomes 0 and is refused below.
  const description = {
    colorFeatureMap: uint(values[featureMap]) & (colorFeatures.rgb | colorFeatures.cw),
    activeSegments: uint(values[activeSegments]),
    maxSegments: uint(values[maxSegments]),
  }
  // A strip needs at least one kind of colour and one active segment, and can't have more active
  // segments than its maximum: 50 of 40 is refused.
  const isValid =
    description.colorFeatureMap !== 0 &&
    description.activeSegments >= 1 &&
    description.activeSegments <= description.maxSegments &&
    description.maxSegments <= 0xffff
  if (!isValid) throw new Error('qel_color_description_invalid')
  return description
}

function capabilitiesOf(
  { colorFeatureMap, maxSegments }: ColorDescription,
  featureBits: number,
): LightStripCapabilities {
  // Colours win when the strip has both, so a map of 17 lists red, green and blue. Whether whites
  // work has to be asked of colorFeatureMap, as hasLogicalColor does, and not of the channels.
  const kinds: LightChannelKind[] =
    colorFeatureMap & colorFeatures.rgb ? ['red', 'green', 'blue'] : ['coolWhite', 'warmWhite']
  return {
    colorModel: 'rgb',
    colorFeatureMap,
    channels: kinds.map((kind) => ({ kind, minimum: 0, maximum: 255 })),
    supportedColorFormats: 0,
    featureBits,
    maxSupportedLogicalSegments: maxSegments,
    effects,
  }
}

/** As far as it can be told without the hardware profile, which takes many requests. */
export function provisionalProfile(
  { stripProfileId, effectiveCutUnits }: Pick<LightTopology, 'stripProfileId' | 'effectiveCutUnits'>,
  activeSegments: number,
): StripProfile {
  // The id and the segments per cut unit come from what is known already. The zeros stay until the
  // profile that was read takes the place of this one.
  return {
    id: stripProfileId,
    driverProfileId: 0,
    colorModel: 0,
    logicalSegmentsPerCutUnit: segmentsPerCutUnit(activeSegments, effectiveCutUnits),
    physicalLedsPerLogicalSegment: 0,
    cutUnitLengthTenthMillimeter: 0,
    flags: 0,
  }
}

/**
 * 50 segments in 10 cut units give 5. With 8 cut units the division leaves a rest and the answer
 * falls back to 1, as it does for 0 cut units, which must be tested before the remainder is taken.
 * A single segment gives 0.
 */
function segmentsPerCutUnit(segments: number, cutUnits: number): number {
  if (segments === 1) return 0
  return cutUnits > 0 && segments % cutUnits === 0 ? segments / cutUnits : 1
}
