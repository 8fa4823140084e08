// Every answer but a Qel body starts with a status and two revisions; the message's own data follows.

import { copyBytes, readUint16LE, readUint32LE } from '../bytes'
import {
  ORVO_BLE_PROTOCOL_VERSION,
  OrvoBleControl,
  OrvoBleOpcode,
  OrvoBleStatus,
  type OrvoBleVersion,
} from '../constants'
import type { OrvoBleFrame } from '../frames/frame'
import {
  KNOWN_PROFILES,
  lightChannelKindFromProtocol,
  lightControlDomainFromProtocol,
  outputBusTypeFromProtocol,
  type ProfileBus,
  type ProfileChannel,
  type ProfileDetail,
  pixelCodecFromProtocol,
} from '../light/hardware-profile'
import type { LightTopology, TopologyFinish, TopologyPreview } from '../light/topology'
import { findCodeName } from './code-names'
import { OrvoBleProtocolError, OrvoBleResponseFormatError } from './protocol-errors'
import { assertProtocolVersion } from './protocol-info'
import {
  WIFI_PROVISIONING_ERROR_CODES,
  WIFI_PROVISIONING_PHASE_CODES,
  type WifiProvisioningState,
} from './wifi-provisioning'

export type HelloNegotiation = {
  /**
   * Both equal the expected version once decoding succeeds, as any other version throws.
   */
  selectedMajor: number
  selectedMinor: number
  /** The largest physical frame that the light accepts. */
  peerMaxRxFrame: number
  /** All 14 bytes; the light's feature bits stand at 4 to 7. */
  rawData: Uint8Array
}

/**
 * The prefix already split up; `data` is what follows it and may be empty.
 */
export type OrvoBleResponseFields = {
  sequence: number
  opcode: number
  status: number
  stateRevision: number
  topologyRevision: number
  data: Uint8Array
}

/**
 * One status byte and two 16-bit revisions: 1 + 2 + 2.
 */
const prefixLength = 5

/**
 * An answer with its prefix read and its data still raw. `decode` accepts any opcode and any
 * status; the caller then picks the decoder for the message it sent. Those decoders check opcode
 * and length but not the status, so call `assertOk` first, or a refusal without data shows up as a
 * length error.
 */
export class OrvoBleResponse {
  readonly sequence: number
  readonly opcode: number
  readonly status: number
  readonly stateRevision: number
  readonly topologyRevision: number
  readonly #data: Uint8Array

  constructor({ sequence, opcode, status, stateRevision, topologyRevision, data }: OrvoBleResponseFields) {
    this.sequence = sequence
    this.opcode = opcode
    this.status = status
    this.stateRevision = stateRevision
    this.topologyRevision = topologyRevision
    // `decode` hands over a view into the frame's payload; the copy keeps later writes to that
    // buffer out of this answer.
    this.#data = copyBytes(data)
  }

  static decode({ control, sequence, opcode, payload }: OrvoBleFrame): OrvoBleResponse {
    // Only the frame type bits count here; other control bits may be set.
    if ((control & OrvoBleControl.frameTypeMask) !== OrvoBleControl.responseComplete) {
      throw new OrvoBleResponseFormatError('ORVO-BLE frame is not a response')
    }
    if (payload.length < prefixLength) {
      throw new OrvoBleResponseFormatError('ORVO-BLE response is missing its five-byte common prefix')
    }
    // With the payload 0, 1, 0, 2, 1 the status is 0, the state revision 1, the topology revision
    // 258 and the data empty.
    return new OrvoBleResponse({
      sequence,
      opcode,
      status: byteAt(payload, 0),
      stateRevision: readUint16LE(payload, 1),
      topologyRevision: readUint16LE(payload, 3),
      data: payload.subarray(prefixLength),
    })
  }

  /** A fresh copy each time. */
  get data(): Uint8Array {
    return copyBytes(this.#data)
  }

  get isOk(): boolean {
    return this.status === OrvoBleStatus.ok
  }

  /**
   * Returns the answer itself, so that a decoder can be chained onto the check.
   */
  assertOk(): this {
    if (!this.isOk) throw new OrvoBleProtocolError(this.status, this.opcode)
    return this
  }

  requireOpcode(opcode: number, label: string): void {
    if (this.opcode !== opcode) throw new OrvoBleResponseFormatError(`${label} response opcode is invalid`)
  }

  /**
   * The length must match exactly; extra bytes at the end are refused too.
   */
  requireDataLength(length: number, label: string): void {
    if (this.#data.length !== length) {
      throw new OrvoBleResponseFormatError(`${label} response data must be ${length} bytes`)
    }
  }

  /**
   * The version is checked before the frame size is read, so a light with another version gives a
   * version error rather than a result.
   */
  decodeHelloNegotiation(expected: OrvoBleVersion = ORVO_BLE_PROTOCOL_VERSION): HelloNegotiation {
    const data = this.#dataOf(OrvoBleOpcode.hello, 'HELLO', 14)
    const selectedMajor = byteAt(data, 0)
    const selectedMinor = byteAt(data, 1)
    assertProtocolVersion({ major: selectedMajor, minor: selectedMinor }, expected)
    // `data` is the private array, hence the copy for the caller.
    return { selectedMajor, selectedMinor, peerMaxRxFrame: readUint16LE(data, 2), rawData: copyBytes(data) }
  }

  /**
   * Three requests are answered with the same eight bytes, so three opcodes are accepted.
   */
  decodeWifiProvisioningState(): WifiProvisioningState {
    const { getWifiProvisioningState, setWifiCredentials, cancelWifiProvisioning } = OrvoBleOpcode
    const isWifiAnswer = this.opcode === setWifiCredentials || this.opcode === cancelWifiProvisioning
    // For an opcode outside the three, the one to match is the read request's, so the check fails
    // with the usual opcode error.
    const data = this.#dataOf(
      isWifiAnswer ? this.opcode : getWifiProvisioningState,
      'WIFI_PROVISIONING_STATE',
      8,
    )
    const flags = byteAt(data, 1)
    // Bits 0 to 2 are the known ones, so 7 is the largest value allowed and 8 is refused.
    if (flags > 7) {
      throw new OrvoBleResponseFormatError('WIFI_PROVISIONING_STATE contains unknown flags')
    }
    // An unknown code comes back as null and is turned into a format error, so `phase` is one of
    // the known names.
    const phase = findCodeName(WIFI_PROVISIONING_PHASE_CODES, byteAt(data, 0))
    if (phase === null) {
      throw new OrvoBleResponseFormatError(`Unknown Wi-Fi provisioning phase: ${byteAt(data, 0)}`)
    }
    const lastError = findCodeName(WIFI_PROVISIONING_ERROR_CODES, byteAt(data, 6))
    if (lastError === null) {
      throw new OrvoBleResponseFormatError(`Unknown Wi-Fi provisioning error: ${byteAt(data, 6)}`)
    }
    return {
      phase,
      flags,
      remainingSeconds: readUint16LE(data, 2),
      attemptId: readUint16LE(data, 4),
      lastError,
      networkReason: byteAt(data, 7),
      hasCredentials: (flags & 1) !== 0,
      hasCandidate: (flags & 2) !== 0,
      wifiConnected: (flags & 4) !== 0,
    }
  }

  decodeTopology(): LightTopology {
    const data = this.#dataOf(OrvoBleOpcode.getTopology, 'GET_TOPOLOGY', 10)
    // The revision isn't in the ten bytes; it comes from the prefix of the same answer.
    return {
      stripProfileId: readUint16LE(data, 0),
      maxCutUnits: readUint16LE(data, 2),
      committedCutUnits: readUint16LE(data, 4),
      effectiveCutUnits: readUint16LE(data, 6),
      flags: byteAt(data, 8),
      previewRemainingSeconds: byteAt(data, 9),
      topologyRevision: this.topologyRevision,
    }
  }

  decodeProfileSummary(): ProfileDetail {
    const data = this.#dataOf(OrvoBleOpcode.getProfileSummary, 'GET_PROFILE_SUMMARY', 20)
    const id = readUint16LE(data, 0)
    // Bit n allows the profile at index n of `KNOWN_PROFILES`, not the profile with id n. The
    // order of that list is therefore part of the protocol: an entry put in the middle would shift
    // the meaning of the later bits. The shift wraps at 32, so the list can't grow beyond 32
    // entries.
    const allowedProfiles = readUint32LE(data, 16)
    // An unknown id still decodes, under a name such as `Profile 4`. Buses and channels stay empty
    // here; each comes in an answer of its own.
    return {
      id,
      name: KNOWN_PROFILES.find((profile) => profile.id === id)?.name ?? `Profile ${id}`,
      profileTableRevision: readUint16LE(data, 2),
      busCount: byteAt(data, 4),
      channelCount: byteAt(data, 5),
      featureFlags: readUint32LE(data, 6),
      cutUnitLengthTenthMillimeter: readUint16LE(data, 10),
      maxCutUnits: readUint16LE(data, 12),
      activeProfileId: readUint16LE(data, 14),
      allowedProfileIds: KNOWN_PROFILES.filter((_, bit) => allowedProfiles & (1 << bit)).map(({ id }) => id),
      buses: [],
      channels: [],
    }
  }

  decodeProfileBus(): ProfileBus {
    const data = this.#dataOf(OrvoBleOpcode.getProfileBus, 'GET_PROFILE_BUS', 15)
    // Both the rz and the pwm fields are read whatever the bus type is. An unknown bus type
    // throws.
    return {
      busId: byteAt(data, 0),
      type: outputBusTypeFromProtocol(byteAt(data, 1)),
      gpio: byteAt(data, 2),
      pixelCodec: pixelCodecFromProtocol(byteAt(data, 3)),
      rzT0hNanoseconds: readUint16LE(data, 4),
      rzT1hNanoseconds: readUint16LE(data, 6),
      rzPeriodNanoseconds: readUint16LE(data, 8),
      rzResetMicroseconds: readUint16LE(data, 10),
      pwmFrequencyHertz: readUint16LE(data, 12),
      pwmResolutionBits: byteAt(data, 14),
    }
  }

  decodeProfileChannel(): ProfileChannel {
    const data = this.#dataOf(OrvoBleOpcode.getProfileChannel, 'GET_PROFILE_CHANNEL', 5)
    // Five single bytes; an unknown channel kind throws instead of passing through as a number.
    return {
      kind: lightChannelKindFromProtocol(byteAt(data, 0)),
      domain: lightControlDomainFromProtocol(byteAt(data, 1)),
      nativeBits: byteAt(data, 2),
      busId: byteAt(data, 3),
      busChannelIndex: byteAt(data, 4),
    }
  }

  decodeTopologyPreview(): TopologyPreview {
    const data = this.#dataOf(OrvoBleOpcode.previewTopology, 'PREVIEW_TOPOLOGY', 7)
    // Unlike the other topology results, this one leaves out the revision.
    return {
      pendingToken: readUint16LE(data, 0),
      effectiveCutUnits: readUint16LE(data, 2),
      activeLogicalSegments: readUint16LE(data, 4),
      previewRemainingSeconds: byteAt(data, 6),
    }
  }

  decodeTopologyFinish(): TopologyFinish {
    // Commit and cancel share this layout, so the opcode is checked here against both.
    if (this.opcode !== OrvoBleOpcode.commitTopology && this.opcode !== OrvoBleOpcode.cancelTopology) {
      throw new OrvoBleResponseFormatError('TOPOLOGY_FINISH opcode is invalid')
    }
    // Passing the answer's own opcode makes the inner opcode check a formality; the length check
    // is what counts.
    const data = this.#dataOf(this.opcode, 'TOPOLOGY_FINISH', 4)
    return {
      cutUnits: readUint16LE(data, 0),
      activeLogicalSegments: readUint16LE(data, 2),
      topologyRevision: this.topologyRevision,
    }
  }

  /**
   * The opcode goes first, so an answer to another request is reported as that and not as a wrong
   * length. It returns the private array without copying: decoders may only read it.
   */
  #dataOf(opcode: number, label: string, length: number): Uint8Array {
    this.requireOpcode(opcode, label)
    this.requireDataLength(length, label)
    return this.#data
  }
}

/**
 * The callers check the length beforehand, so the 0 is there for the type and doesn't stand in for
 * a missing byte.
 */
const byteAt = (bytes: Uint8Array, offset: number): number => bytes[offset] ?? 0
