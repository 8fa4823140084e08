// The six bytes before a frame's payload: control, sequence, opcode, payload length (u16) and a check byte.
//
// This order and the check byte are our own placeholder. When the maker's header is known, this file is
// all that has to change: everyone else only counts on the header's length and on getting its fields back.

import { readUint16LE, writeUint16LE } from '../bytes'
import { ORVO_BLE_FRAME_OVERHEAD, ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH } from '../constants'
import { calculateOrvoBleCrc8 } from './crc8'

type FrameHeader = { control: number; sequence: number; opcode: number; payloadLength: number }

const checkOffset = ORVO_BLE_FRAME_OVERHEAD - 1

export function writeFrameHeader(bytes: Uint8Array, header: FrameHeader): void {
  bytes[0] = header.control
  bytes[1] = header.sequence
  bytes[2] = header.opcode
  writeUint16LE(bytes, 3, header.payloadLength)
  bytes[checkOffset] = checkByte(bytes)
}

/** Null when the bytes can't be the start of a frame. Needs all six of them. */
export function readFrameHeader(bytes: Uint8Array): FrameHeader | null {
  const [control = 0, sequence = 0, opcode = 0] = bytes
  const payloadLength = readUint16LE(bytes, 3)
  if (payloadLength > ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH) return null
  if (bytes[checkOffset] !== checkByte(bytes)) return null
  return { control, sequence, opcode, payloadLength }
}

// Inverted, so that a run of zeros isn't a frame.
const checkByte = (bytes: Uint8Array) => calculateOrvoBleCrc8(bytes.subarray(0, checkOffset)) ^ 0xff
