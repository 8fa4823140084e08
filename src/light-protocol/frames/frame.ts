/*
 * Holds one ORVO-BLE frame as checked fields and turns it into bytes. The constructor does the
 * range checks, so encode does none of its own and just writes the header and then the payload
 * behind it.
 */
import { assertByte, assertIntegerInRange } from '../bytes'
import { ORVO_BLE_FRAME_OVERHEAD, ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH } from '../constants'
import { writeFrameHeader } from './frame-header'

export type OrvoBleFrameFields = { control: number; sequence: number; opcode: number; payload: Uint8Array }

export class OrvoBleFrame {
  readonly control: number
  readonly sequence: number
  readonly opcode: number
  readonly payload: Uint8Array

  constructor({ control, sequence, opcode, payload }: OrvoBleFrameFields) {
    assertByte('control', control)
    assertByte('sequence', sequence)
    assertByte('opcode', opcode)
    // An empty payload passes; encode then gives the header bytes alone.
    assertIntegerInRange('payload.length', payload.length, 0, ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH)
    this.control = control
    this.sequence = sequence
    this.opcode = opcode
    // Kept by reference, not copied, so bytes that the caller changes later change in this frame
    // too.
    this.payload = payload
  }

  encode(): Uint8Array {
    const bytes = new Uint8Array(ORVO_BLE_FRAME_OVERHEAD + this.payload.length)
    // The length is taken from the payload itself, so header and payload can't disagree.
    writeFrameHeader(bytes, { ...this, payloadLength: this.payload.length })
    bytes.set(this.payload, ORVO_BLE_FRAME_OVERHEAD)
    return bytes
  }
}

/** A light sent something that is no frame, or fragments that don't fit together. */
export class OrvoBleFrameFormatError extends Error {
  override name = 'OrvoBleFrameFormatError'
}
