// The requests whose payload is not a Qel body. A bad argument fails before any frame exists.

import {
  assertByte,
  assertIntegerInRange,
  assertUint16,
  assertUint32,
  writeUint16LE,
  writeUint32LE,
} from '../bytes'
import {
  ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT,
  ORVO_BLE_FEATURE_FRAGMENTATION,
  ORVO_BLE_FEATURE_QEL_BODY,
  ORVO_BLE_MUSIC_FEATURE_SCHEMA,
  ORVO_BLE_PROTOCOL_VERSION,
  OrvoBleControl,
  OrvoBleOpcode,
  type OrvoBleVersion,
} from '../constants'
import { OrvoBleFrame } from '../frames/frame'
import { encodeUtf8 } from '../utf8'
import { validateWifiNetworkCredentials, type WifiNetworkCredentials } from './wifi-provisioning'

/**
 * What is left out is filled by `createHelloCommand` with the protocol's constants.
 */
export type HelloOptions = {
  /** The largest physical frame that the app accepts. */
  clientMaxRxFrame?: number
  clientFeatureBits?: number
  protocolVersion?: OrvoBleVersion
}

/**
 * The two optional fields default to mode 1 and 30 seconds.
 */
export type TopologyPreviewRequest = {
  expectedTopologyRevision: number
  stripProfileId: number
  activeCutUnits: number
  previewMode?: number
  /** How long the light keeps the preview, 10 to 60. */
  timeoutSeconds?: number
}

/**
 * Serves commit and cancel alike. The token is the one that the light gave for the preview, and
 * the revision is the one from which that preview started.
 */
export type TopologyFinishRequest = { expectedTopologyRevision: number; pendingToken: number }

/** What the phone hears in the music; the levels run from 0 for none to 255 for full. */
export type MusicFeatureFrame = {
  frameSequence: number
  gateOpen: boolean
  volume: number
  bass: number
  mid: number
  high: number
  visualConfidence: number
  visualSequence: number
}

/**
 * Shared by the requests without a payload; an array of length 0 has no element that one of them
 * could change for another.
 */
const emptyPayload = new Uint8Array()

/**
 * Tells the light the app's protocol version, frame limit and features.
 */
export function createHelloCommand(sequence: number, options: HelloOptions = {}): OrvoBleFrame {
  const {
    clientMaxRxFrame = ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT,
    clientFeatureBits = ORVO_BLE_FEATURE_FRAGMENTATION | ORVO_BLE_FEATURE_QEL_BODY,
    protocolVersion = ORVO_BLE_PROTOCOL_VERSION,
  } = options
  // Checks come before writing because a typed array keeps just the low bits of a number that is
  // too large: 256 stored in a byte becomes 0 without an error.
  assertUint16('clientMaxRxFrame', clientMaxRxFrame)
  assertUint32('clientFeatureBits', clientFeatureBits)
  assertByte('protocolVersion.major', protocolVersion.major)
  assertByte('protocolVersion.minor', protocolVersion.minor)

  // Layout: major and minor version in bytes 0 and 1, the frame limit in 2 and 3, the feature bits
  // in 4 to 7.
  const payload = new Uint8Array(8)
  payload[0] = protocolVersion.major
  payload[1] = protocolVersion.minor
  writeUint16LE(payload, 2, clientMaxRxFrame)
  writeUint32LE(payload, 4, clientFeatureBits)
  return request(sequence, OrvoBleOpcode.hello, payload)
}

export const createGetWifiProvisioningStateCommand = (sequence: number) =>
  request(sequence, OrvoBleOpcode.getWifiProvisioningState)

export function createSetWifiCredentialsCommand(
  sequence: number,
  credentials: WifiNetworkCredentials,
): OrvoBleFrame {
  // The validator gives a text for the user or null. That text becomes the error's message
  // unchanged.
  const problem = validateWifiNetworkCredentials(credentials)
  if (problem !== null) throw new RangeError(problem)

  // Encoded before measuring, since the payload carries lengths in bytes: 'é' is one character but
  // two bytes.
  const ssid = encodeUtf8(credentials.ssid)
  const password = encodeUtf8(credentials.password)
  // Both lengths stand before both texts, so the receiver can tell where the name ends and the
  // password starts. An empty password leaves length 0 and no bytes.
  const payload = Uint8Array.of(
    credentials.hidden ? 1 : 0,
    ssid.length,
    password.length,
    ...ssid,
    ...password,
  )
  return request(sequence, OrvoBleOpcode.setWifiCredentials, payload)
}

export const createCancelWifiProvisioningCommand = (sequence: number) =>
  request(sequence, OrvoBleOpcode.cancelWifiProvisioning)

export const createEnterBleOtaCommand = (sequence: number) => request(sequence, OrvoBleOpcode.enterBleOta)

export const createGetTopologyCommand = (sequence: number) => request(sequence, OrvoBleOpcode.getTopology)

export const createGetProfileSummaryCommand = (sequence: number) =>
  request(sequence, OrvoBleOpcode.getProfileSummary)

export const createGetProfileBusCommand = (sequence: number, index: number) =>
  indexRequest(sequence, OrvoBleOpcode.getProfileBus, index)

export const createGetProfileChannelCommand = (sequence: number, index: number) =>
  indexRequest(sequence, OrvoBleOpcode.getProfileChannel, index)

/**
 * Starts a trial of a new length; nothing here commits it. That takes
 * `createCommitTopologyCommand` with the token of the preview.
 */
export function createPreviewTopologyCommand(
  sequence: number,
  {
    expectedTopologyRevision,
    stripProfileId,
    activeCutUnits,
    previewMode = 1,
    timeoutSeconds = 30,
  }: TopologyPreviewRequest,
): OrvoBleFrame {
  assertUint16('expectedTopologyRevision', expectedTopologyRevision)
  assertUint16('stripProfileId', stripProfileId)
  assertUint16('activeCutUnits', activeCutUnits)
  assertByte('previewMode', previewMode)
  // Both ends are allowed: 10 and 60 pass, 9 and 61 throw.
  assertIntegerInRange('timeoutSeconds', timeoutSeconds, 10, 60)

  // Three 16-bit fields, then mode and seconds as one byte each. 50 cut units become the bytes 50
  // and 0.
  const payload = new Uint8Array(8)
  writeUint16LE(payload, 0, expectedTopologyRevision)
  writeUint16LE(payload, 2, stripProfileId)
  writeUint16LE(payload, 4, activeCutUnits)
  payload[6] = previewMode
  payload[7] = timeoutSeconds
  return request(sequence, OrvoBleOpcode.previewTopology, payload)
}

export const createCommitTopologyCommand = (sequence: number, finish: TopologyFinishRequest) =>
  topologyFinishRequest(sequence, OrvoBleOpcode.commitTopology, finish)

export const createCancelTopologyCommand = (sequence: number, finish: TopologyFinishRequest) =>
  topologyFinishRequest(sequence, OrvoBleOpcode.cancelTopology, finish)

/** Wants no answer: the next frame of the music is on its way already. */
export function createPushMusicFeaturesCommand(sequence: number, frame: MusicFeatureFrame): OrvoBleFrame {
  assertUint16('frameSequence', frame.frameSequence)
  assertUint16('visualSequence', frame.visualSequence)
  assertByte('volume', frame.volume)
  assertByte('bass', frame.bass)
  assertByte('mid', frame.mid)
  assertByte('high', frame.high)
  assertByte('visualConfidence', frame.visualConfidence)
  // Checked here because this command doesn't go through `request`, which does it for the others.
  // Coming last, it reports a bad level before a bad sequence.
  assertByte('sequence', sequence)

  // Layout: schema, two bytes of frame sequence, the gate, five levels from byte 4 to 8, two bytes
  // of visual sequence. The order of the levels is part of the format.
  const payload = new Uint8Array(11)
  payload[0] = ORVO_BLE_MUSIC_FEATURE_SCHEMA
  writeUint16LE(payload, 1, frame.frameSequence)
  payload[3] = frame.gateOpen ? 1 : 0
  payload.set([frame.volume, frame.bass, frame.mid, frame.high, frame.visualConfidence], 4)
  writeUint16LE(payload, 9, frame.visualSequence)
  const opcode = OrvoBleOpcode.pushMusicFeatures
  // `requestComplete` is what sets this frame apart from those of `request`, which ask for an
  // answer.
  return new OrvoBleFrame({ control: OrvoBleControl.requestComplete, sequence, opcode, payload })
}

/**
 * Gathers the builders under short names; each entry is the function itself, so checks and
 * defaults are the same either way.
 */
export const OrvoBleCommands = {
  hello: createHelloCommand,
  getWifiProvisioningState: createGetWifiProvisioningStateCommand,
  setWifiCredentials: createSetWifiCredentialsCommand,
  cancelWifiProvisioning: createCancelWifiProvisioningCommand,
  enterBleOta: createEnterBleOtaCommand,
  getTopology: createGetTopologyCommand,
  getProfileSummary: createGetProfileSummaryCommand,
  getProfileBus: createGetProfileBusCommand,
  getProfileChannel: createGetProfileChannelCommand,
  previewTopology: createPreviewTopologyCommand,
  commitTopology: createCommitTopologyCommand,
  cancelTopology: createCancelTopologyCommand,
  pushMusicFeatures: createPushMusicFeaturesCommand,
} as const

/**
 * Builds every request that wants an answer. The sequence is one byte, so callers must wrap their
 * counter after 255. It is checked after the payload's fields, whose errors therefore come first.
 */
function request(sequence: number, opcode: number, payload: Uint8Array = emptyPayload): OrvoBleFrame {
  assertByte('sequence', sequence)
  return new OrvoBleFrame({ control: OrvoBleControl.requestAck, sequence, opcode, payload })
}

/**
 * For tables that are read entry by entry; the payload is the index as a single byte.
 */
function indexRequest(sequence: number, opcode: number, index: number): OrvoBleFrame {
  assertByte('index', index)
  return request(sequence, opcode, Uint8Array.of(index))
}

function topologyFinishRequest(
  sequence: number,
  opcode: number,
  { expectedTopologyRevision, pendingToken }: TopologyFinishRequest,
): OrvoBleFrame {
  assertUint16('expectedTopologyRevision', expectedTopologyRevision)
  assertUint16('pendingToken', pendingToken)
  // The revision comes first, then the token, both little-endian: revision 258 and token 1 give
  // the bytes 2, 1, 1, 0.
  const payload = new Uint8Array(4)
  writeUint16LE(payload, 0, expectedTopologyRevision)
  writeUint16LE(payload, 2, pendingToken)
  return request(sequence, opcode, payload)
}
