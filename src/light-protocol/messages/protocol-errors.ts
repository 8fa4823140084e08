// A light refuses a request, or its answer can't be read.

import { OrvoBleStatus, type OrvoBleVersion } from '../constants'
import type { WifiProvisioningState } from './wifi-provisioning'

/**
 * Keyed by status number. A status without an entry yields undefined, which the lookup below has
 * to cover.
 */
const statusMessages: Readonly<Record<number, string>> = {
  [OrvoBleStatus.ok]: 'Command completed',
  [OrvoBleStatus.unsupported]: 'Device does not support this command',
  [OrvoBleStatus.invalidLength]: 'Device rejected an invalid command length',
  [OrvoBleStatus.invalidParameter]: 'Device rejected an invalid parameter',
  [OrvoBleStatus.invalidState]: 'Device state does not allow this command',
  [OrvoBleStatus.topologyChanged]: 'Device topology changed',
  [OrvoBleStatus.segmentOutOfRange]: 'Selected segment is outside device topology',
  [OrvoBleStatus.busy]: 'Device is busy',
  [OrvoBleStatus.timeout]: 'Device command timed out',
  [OrvoBleStatus.crcError]: 'Device detected a CRC error',
  [OrvoBleStatus.unsupportedVersion]: 'Device protocol version does not match required ORVO-BLE 5.0',
  [OrvoBleStatus.transactionMismatch]: 'Topology transaction does not match',
  [OrvoBleStatus.persistence]: 'Device could not persist the change',
  [OrvoBleStatus.profileNotFound]: 'Requested profile was not found',
  [OrvoBleStatus.scheduleNotFound]: 'Requested device schedule was not found',
  [OrvoBleStatus.scheduleTableFull]: 'Device schedule table is full',
  [OrvoBleStatus.clockUnavailable]: 'Device schedule clock is unavailable',
  [OrvoBleStatus.sceneNotFound]: 'Requested Recipe Scene was not found',
  [OrvoBleStatus.sceneTableFull]: 'Device Recipe Scene table is full',
  [OrvoBleStatus.readOnly]: 'Default Recipe Scene 254 is read-only',
}

/**
 * Falls back to the number in hex for a status the table lacks, padded to two digits: 10 becomes
 * 0x0a.
 */
export function orvoBleStatusMessage(status: number): string {
  return (
    statusMessages[status] ?? `ORVO-BLE command failed with status 0x${status.toString(16).padStart(2, '0')}`
  )
}

/** The light's answer isn't what the protocol says. */
export class OrvoBleResponseFormatError extends Error {
  /**
   * Without this the name would read `Error`, as subclasses inherit it from the prototype.
   */
  override name = 'OrvoBleResponseFormatError'
}

/**
 * Keeps both versions as numbers beside the text, so that a caller can compare them without
 * parsing the message.
 */
export class OrvoBleProtocolVersionError extends Error {
  override name = 'OrvoBleProtocolVersionError'
  readonly actualMajor: number
  readonly actualMinor: number
  readonly expectedMajor: number
  readonly expectedMinor: number

  constructor(actual: OrvoBleVersion, expected: OrvoBleVersion) {
    super(
      `Unsupported ORVO-BLE version ${actual.major}.${actual.minor}; expected ${expected.major}.${expected.minor}`,
    )
    this.actualMajor = actual.major
    this.actualMinor = actual.minor
    this.expectedMajor = expected.major
    this.expectedMinor = expected.minor
  }
}

/** The light refused a request. */
export class OrvoBleProtocolError extends Error {
  override name = 'OrvoBleProtocolError'
  readonly status: number
  readonly opcode: number

  /**
   * The default text is worked out from the `status` argument of the same call, so callers
   * normally pass two arguments. Only a message left out or undefined brings in the default.
   */
  constructor(status: number, opcode: number, message = orvoBleStatusMessage(status)) {
    super(message)
    this.status = status
    this.opcode = opcode
  }
}

/** The light refused a Wi-Fi request and told where its provisioning stands. */
export class WifiProvisioningProtocolError extends OrvoBleProtocolError {
  /**
   * Field initialisers of a subclass run after `super`, so this name replaces the one the parent
   * has just set. `instanceof OrvoBleProtocolError` still holds, so a handler that tells the two
   * apart must test for this class first.
   */
  override name = 'WifiProvisioningProtocolError'
  readonly state: WifiProvisioningState

  /**
   * The message is required here, so the general status text isn't filled in for a refused Wi-Fi
   * request; the caller words it, and `state` carries the details.
   */
  constructor(status: number, opcode: number, state: WifiProvisioningState, message: string) {
    super(status, opcode, message)
    this.state = state
  }
}
