// The strip's answers to every request that isn't a Qel body.

import {
  type MusicFeatureFrame,
  ORVO_BLE_FEATURE_BLE_OTA,
  ORVO_BLE_MIN_PHYSICAL_FRAME_LIMIT,
  ORVO_BLE_MUSIC_FEATURE_SCHEMA,
  OrvoBleOpcode,
  OrvoBleStatus,
  type ProfileBus,
  type ProfileChannel,
  packUint16LE,
  packUint32LE,
  readUint16LE,
} from '../../light-protocol'
import {
  CHANNEL_KIND_CODES,
  CONTROL_DOMAIN_CODES,
  KNOWN_PROFILES,
  OUTPUT_BUS_TYPE_CODES,
  PIXEL_CODEC_CODES,
} from '../../light-protocol/light/hardware-profile'
import {
  activeSegmentsOf,
  currentPreview,
  type StripDevice,
  StripRefusal,
  segmentsOf,
} from './light-strip-state'
import { cancelWifi, takeWifiCredentials, wifiStateAnswer } from './light-strip-wifi'

/**
 * A null length leaves the check to the handler, as with Wi-Fi credentials, whose payload length
 * depends on two length bytes inside it. The bytes that data returns go after the shared header.
 */
type Answer = { payloadLength: number | null; data: (device: StripDevice, payload: Uint8Array) => number[] }

/**
 * The fixed lengths are checked before a handler runs, so handlers may read their offsets without
 * checking bounds. A handler that reads further needs its length raised here too.
 */
const answers: Readonly<Record<number, Answer>> = {
  [OrvoBleOpcode.hello]: { payloadLength: 8, data: greet },
  [OrvoBleOpcode.getWifiProvisioningState]: { payloadLength: 0, data: wifiStateAnswer },
  [OrvoBleOpcode.setWifiCredentials]: { payloadLength: null, data: takeWifiCredentials },
  [OrvoBleOpcode.cancelWifiProvisioning]: { payloadLength: 0, data: cancelWifi },
  [OrvoBleOpcode.getTopology]: { payloadLength: 0, data: describeTopology },
  [OrvoBleOpcode.previewTopology]: { payloadLength: 8, data: previewTopology },
  [OrvoBleOpcode.commitTopology]: { payloadLength: 4, data: commitTopology },
  [OrvoBleOpcode.cancelTopology]: { payloadLength: 4, data: cancelTopology },
  [OrvoBleOpcode.getProfileSummary]: { payloadLength: 0, data: describeProfile },
  [OrvoBleOpcode.getProfileBus]: { payloadLength: 1, data: describeBus },
  [OrvoBleOpcode.getProfileChannel]: { payloadLength: 1, data: describeChannel },
  [OrvoBleOpcode.enterBleOta]: { payloadLength: 0, data: enterFirmwareUpdate },
}

/** The whole payload: status, the two revisions, and the message's own data. */
export function answerRequest(
  device: StripDevice,
  opcode: number,
  payload: Uint8Array,
  refusal: number | null,
): Uint8Array {
  // A refusal decided by the caller is thrown inside the same wrapper as a handler's own, so both
  // take the same shape. The handler then doesn't run and the device stays as it was.
  const { status, data } = outcomeOf(() => {
    if (refusal !== null) throw new StripRefusal(refusal)
    return answerData(device, opcode, payload)
  })
  // Read after the work is done, so that the answer to a commit already carries the raised
  // topology revision.
  const { stateRevision, topologyRevision } = device.state
  // Refusals get this five-byte header too. The revisions are little-endian, so revision 258 goes
  // out as 2, 1.
  return Uint8Array.of(status, ...packUint16LE(stateRevision), ...packUint16LE(topologyRevision), ...data)
}

function outcomeOf(work: () => number[]): { status: number; data: readonly number[] } {
  try {
    return { status: OrvoBleStatus.ok, data: work() }
  } catch (error) {
    // A refusal has status and data itself, so it serves as the outcome unchanged. Other errors
    // are not answers of the strip and go on to the caller.
    if (error instanceof StripRefusal) return error
    throw error
  }
}

function answerData(device: StripDevice, opcode: number, payload: Uint8Array): number[] {
  const answer = answers[opcode]
  if (!answer) throw new StripRefusal(OrvoBleStatus.unsupported)
  if (answer.payloadLength !== null && payload.length !== answer.payloadLength) {
    throw new StripRefusal(OrvoBleStatus.invalidLength)
  }
  return answer.data(device, payload)
}

/**
 * Bytes 0 and 1 are the peer's version, which must match in both parts, and bytes 2 and 3 its
 * frame limit. The answer is 14 bytes long, the last six of them zero.
 */
function greet({ hardware }: StripDevice, payload: Uint8Array): number[] {
  const { major, minor } = hardware.protocolVersion
  if (payload[0] !== major || payload[1] !== minor) throw new StripRefusal(OrvoBleStatus.unsupportedVersion)
  if (readUint16LE(payload, 2) < ORVO_BLE_MIN_PHYSICAL_FRAME_LIMIT) {
    throw new StripRefusal(OrvoBleStatus.invalidParameter)
  }
  return [
    major,
    minor,
    ...packUint16LE(hardware.maxRxFrame),
    ...packUint32LE(hardware.featureBits),
    ...new Uint8Array(6),
  ]
}

function describeTopology(device: StripDevice): number[] {
  const { hardware, state, now } = device
  // Asking for the preview also clears one that has expired, so flags, length and remaining time
  // below agree with each other.
  const preview = currentPreview(device)
  // Bit 0 marks a running preview. Exactly one of the other two is set: 4 once a length was
  // committed, 2 before that. A preview on a strip with a committed length gives 1 | 4 = 5.
  const flags = (preview ? 1 : 0) | (state.hasStoredTopology ? 4 : 2)
  return [
    ...packUint16LE(hardware.profile.id),
    ...packUint16LE(hardware.profile.maxCutUnits),
    ...packUint16LE(state.cutUnits),
    ...packUint16LE(preview?.cutUnits ?? state.cutUnits),
    flags,
    preview ? Math.ceil((preview.expiresAt - now()) / 1000) : 0,
  ]
}

/**
 * The payload holds the topology revision at 0, the profile id at 2, the cut units at 4 and the
 * seconds at 7. All checks come before the first change, so a refused request leaves a running
 * preview alone.
 */
function previewTopology(device: StripDevice, payload: Uint8Array): number[] {
  const { hardware, state, now } = device
  const cutUnits = readUint16LE(payload, 4)
  const seconds = payload[7] ?? 0
  assertTopologyRevision(device, payload)
  if (readUint16LE(payload, 2) !== hardware.profile.id) throw new StripRefusal(OrvoBleStatus.profileNotFound)
  if (cutUnits < 1 || cutUnits > hardware.profile.maxCutUnits) {
    throw new StripRefusal(OrvoBleStatus.segmentOutOfRange)
  }
  if (seconds < 10 || seconds > 60) throw new StripRefusal(OrvoBleStatus.invalidParameter)

  // Tokens run from 1 to 65535 and then start again at 1, because 65535 % 65535 + 1 is 1. Zero is
  // never handed out.
  const token = (state.lastPreviewToken % 0xffff) + 1
  state.lastPreviewToken = token
  // This replaces a preview that still runs, and its token stops matching. It has to be stored
  // before the answer is built, since activeSegmentsOf counts the segments of the running preview.
  state.preview = { token, cutUnits, expiresAt: now() + seconds * 1000 }
  return [
    ...packUint16LE(token),
    ...packUint16LE(cutUnits),
    ...packUint16LE(activeSegmentsOf(device)),
    seconds,
  ]
}

function commitTopology(device: StripDevice, payload: Uint8Array): number[] {
  const { state } = device
  // requirePreview throws before anything is assigned, so a stale revision or a wrong token
  // changes nothing.
  state.cutUnits = requirePreview(device, payload).cutUnits
  state.preview = null
  state.hasStoredTopology = true
  // Raising the revision makes requests that still carry the old one fail with topologyChanged. It
  // wraps from 65535 to 0 to fit its two bytes.
  state.topologyRevision = (state.topologyRevision + 1) % 0x10000
  return topologyFinish(device)
}

/**
 * Needs the same revision and token as a commit, but leaves the committed length and the revision
 * as they are.
 */
function cancelTopology(device: StripDevice, payload: Uint8Array): number[] {
  requirePreview(device, payload)
  device.state.preview = null
  return topologyFinish(device)
}

/**
 * Reports the committed length: the new one after a commit, the earlier one after a cancel.
 */
function topologyFinish(device: StripDevice): number[] {
  const { cutUnits } = device.state
  return [...packUint16LE(cutUnits), ...packUint16LE(segmentsOf(device, cutUnits))]
}

function assertTopologyRevision({ state }: StripDevice, payload: Uint8Array): void {
  if (readUint16LE(payload, 0) !== state.topologyRevision) {
    throw new StripRefusal(OrvoBleStatus.topologyChanged)
  }
}

function requirePreview(device: StripDevice, payload: Uint8Array) {
  assertTopologyRevision(device, payload)
  const preview = currentPreview(device)
  // Without a running preview the token is undefined, which equals no number, so an expired or
  // absent preview is refused here too. Past this line the preview can't be null.
  if (preview?.token !== readUint16LE(payload, 2)) throw new StripRefusal(OrvoBleStatus.transactionMismatch)
  return preview
}

function describeProfile({ hardware: { profile } }: StripDevice): number[] {
  // The bit is the profile's position in KNOWN_PROFILES, not its id: allowed profiles at positions
  // 0 and 2 give 1 | 4 = 5. Reordering that list changes what the mask says.
  const allowed = KNOWN_PROFILES.reduce(
    (mask, { id }, bit) => (profile.allowedProfileIds.includes(id) ? mask | (1 << bit) : mask),
    0,
  )
  return [
    ...packUint16LE(profile.id),
    ...packUint16LE(profile.profileTableRevision),
    profile.buses.length,
    profile.channels.length,
    ...packUint32LE(profile.featureFlags),
    ...packUint16LE(profile.cutUnitLengthTenthMillimeter),
    ...packUint16LE(profile.maxCutUnits),
    ...packUint16LE(profile.activeProfileId),
    ...packUint32LE(allowed),
  ]
}

/**
 * The one-byte payload is the position in the profile's list of buses, which need not equal busId.
 * The length check has made sure that the byte is there.
 */
function describeBus({ hardware }: StripDevice, [index = 0]: Uint8Array): number[] {
  const bus: ProfileBus = entryAt(hardware.profile.buses, index)
  return [
    bus.busId,
    OUTPUT_BUS_TYPE_CODES[bus.type],
    bus.gpio,
    PIXEL_CODEC_CODES[bus.pixelCodec],
    ...packUint16LE(bus.rzT0hNanoseconds),
    ...packUint16LE(bus.rzT1hNanoseconds),
    ...packUint16LE(bus.rzPeriodNanoseconds),
    ...packUint16LE(bus.rzResetMicroseconds),
    ...packUint16LE(bus.pwmFrequencyHertz),
    bus.pwmResolutionBits,
  ]
}

function describeChannel({ hardware }: StripDevice, [index = 0]: Uint8Array): number[] {
  const channel: ProfileChannel = entryAt(hardware.profile.channels, index)
  return [
    CHANNEL_KIND_CODES[channel.kind],
    CONTROL_DOMAIN_CODES[channel.domain],
    channel.nativeBits,
    channel.busId,
    channel.busChannelIndex,
  ]
}

function entryAt<Entry>(entries: readonly Entry[], index: number): Entry {
  const entry = entries[index]
  // An index past the end gives undefined. With a single bus, index 0 is answered and index 1 is
  // refused.
  if (!entry) throw new StripRefusal(OrvoBleStatus.invalidParameter)
  return entry
}

function enterFirmwareUpdate({ hardware, state }: StripDevice): number[] {
  if (!(hardware.featureBits & ORVO_BLE_FEATURE_BLE_OTA)) throw new StripRefusal(OrvoBleStatus.unsupported)
  // Only the flag changes here. The empty data makes the answer a bare header.
  state.isUpdatingFirmware = true
  return []
}

const keptMusicFrames = 100

/** Gets no answer, whatever it holds. */
export function hearMusic({ state }: StripDevice, payload: Uint8Array): void {
  const frame = decodeMusicFeatures(payload)
  // Payloads that can't be decoded are dropped silently. The slice keeps the newest frames, so the
  // 101st pushes out the first.
  if (frame) state.musicFrames = [...state.musicFrames, frame].slice(-keptMusicFrames)
}

function decodeMusicFeatures(payload: Uint8Array): MusicFeatureFrame | null {
  // Eleven bytes: schema, two for the frame sequence, the gate, five levels, and two for the
  // visual sequence at 9. The exact length lets the reads below go without bounds checks.
  if (payload.length !== 11 || payload[0] !== ORVO_BLE_MUSIC_FEATURE_SCHEMA) return null
  const [gate, volume = 0, bass = 0, mid = 0, high = 0, visualConfidence = 0] = payload.subarray(3)
  return {
    frameSequence: readUint16LE(payload, 1),
    gateOpen: gate === 1,
    volume,
    bass,
    mid,
    high,
    visualConfidence,
    visualSequence: readUint16LE(payload, 9),
  }
}
