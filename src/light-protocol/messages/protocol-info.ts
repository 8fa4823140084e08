/*
 * Decodes a light's Protocol Info and holds its version against the expected one. The version
 * check runs before the remaining fields are read, and the HELLO decoder uses the same check.
 */
import { readUint16LE } from '../bytes'
import { ORVO_BLE_PROTOCOL_VERSION, type OrvoBleVersion } from '../constants'
import { OrvoBleProtocolVersionError, OrvoBleResponseFormatError } from './protocol-errors'

/** The first thing read from a light. */
export type OrvoBleProtocolInfo = OrvoBleVersion & { minimumMtu: number; preferredMtu: number; flags: number }

export function decodeOrvoBleProtocolInfo(bytes: Uint8Array): OrvoBleProtocolInfo {
  if (bytes.length !== 8) throw new OrvoBleResponseFormatError('Protocol Info must contain eight bytes')
  // The length is settled above, so the zeros only satisfy the type checker.
  const [major = 0, minor = 0] = bytes
  assertProtocolVersion({ major, minor })
  return {
    major,
    minor,
    minimumMtu: readUint16LE(bytes, 2),
    preferredMtu: readUint16LE(bytes, 4),
    flags: readUint16LE(bytes, 6),
  }
}

/** Minor versions aren't compatible either. */
export function assertProtocolVersion(
  actual: OrvoBleVersion,
  expected: OrvoBleVersion = ORVO_BLE_PROTOCOL_VERSION,
): void {
  // Both numbers must match exactly: 5.1 fails against 5.0.
  if (actual.major !== expected.major || actual.minor !== expected.minor) {
    throw new OrvoBleProtocolVersionError(actual, expected)
  }
}
