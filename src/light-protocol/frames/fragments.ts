// A light takes short frames only, so a long payload travels in fragments: FIRST tells the payload's length
// and CRC, each later one its offset, and LAST ends it.

import { concatBytes, readUint32LE, writeUint32LE } from '../bytes'
import {
  ORVO_BLE_FRAME_OVERHEAD,
  ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH,
  ORVO_BLE_MIN_PHYSICAL_FRAME_LIMIT,
  OrvoBleControl,
} from '../constants'
import { calculateOrvoBleCrc8 } from './crc8'
import { OrvoBleFrame, OrvoBleFrameFormatError } from './frame'

const { fragmentMask, fragmentComplete, fragmentFirst, fragmentContinue, fragmentLast } = OrvoBleControl

/**
 * FIRST starts with the total length in four bytes and the CRC in one. Later fragments start with
 * four bytes of offset into the logical payload.
 */
const firstMetadataLength = 5
const offsetLength = 4

/** The encoded physical frames, in sending order, none longer than the limit. */
export function splitOrvoBleFrame(frame: OrvoBleFrame, physicalFrameLimit: number): Uint8Array[] {
  if (!Number.isInteger(physicalFrameLimit) || physicalFrameLimit < ORVO_BLE_MIN_PHYSICAL_FRAME_LIMIT) {
    throw new RangeError(
      `physicalFrameLimit must be an integer of at least ${ORVO_BLE_MIN_PHYSICAL_FRAME_LIMIT}`,
    )
  }
  const { payload } = frame
  const payloadLimit = physicalFrameLimit - ORVO_BLE_FRAME_OVERHEAD
  // A payload that fits goes out as it is, without metadata. Past this line at least two fragments
  // follow, because FIRST holds fewer data bytes than the payload limit.
  if (payload.length <= payloadLimit) return [frame.encode()]

  const first = new Uint8Array(payloadLimit)
  // Counts the payload bytes already packed, and so is also the offset that the next fragment
  // reports.
  let offset = payloadLimit - firstMetadataLength
  writeUint32LE(first, 0, payload.length)
  first[4] = calculateOrvoBleCrc8(payload)
  first.set(payload.subarray(0, offset), firstMetadataLength)
  const fragments = [encodeFragment(frame, fragmentFirst, first)]

  while (offset < payload.length) {
    const data = payload.subarray(offset, offset + payloadLimit - offsetLength)
    const piece = new Uint8Array(offsetLength + data.length)
    writeUint32LE(piece, 0, offset)
    piece.set(data, offsetLength)
    offset += data.length
    // The offset has moved on already, so the piece that reaches the end becomes LAST even when it
    // is full, and no empty fragment is needed to close the transaction.
    fragments.push(encodeFragment(frame, offset === payload.length ? fragmentLast : fragmentContinue, piece))
  }
  return fragments
}

function encodeFragment(frame: OrvoBleFrame, kind: number, payload: Uint8Array): Uint8Array {
  const control = withoutFragmentBits(frame.control) | kind
  // Sequence and opcode are carried over unchanged, since the receiving side matches fragments by
  // them.
  return new OrvoBleFrame({ ...frame, control, payload }).encode()
}

const withoutFragmentBits = (control: number) => control & ~fragmentMask

type Transaction = {
  control: number
  sequence: number
  opcode: number
  payloadCrc: number
  totalLength: number
  payload: Uint8Array
}

/** Joins the fragments of one logical frame at a time. After a failure it is ready for the next frame. */
export class OrvoBleFrameReassembler {
  #active: Transaction | null = null

  /** The logical frame that this one completes, or null while fragments are missing. */
  add(frame: OrvoBleFrame): OrvoBleFrame | null {
    const active = this.#active
    // Cleared before any check can throw, so a failure leaves no half-joined payload behind. Only
    // an accepted FIRST or CONTINUE sets it again, and a LAST leaves it empty.
    this.#active = null

    switch (frame.control & fragmentMask) {
      case fragmentComplete:
        if (active) fail('Complete ORVO-BLE frame interrupted a fragmented transaction')
        return frame
      case fragmentFirst:
        // An unfinished transaction is dropped silently here, so a sender can start over with a
        // new FIRST.
        this.#active = begin(frame)
        return null
      case fragmentContinue:
        this.#active = extend(active, frame)
        // LAST must bring at least one byte, so a CONTINUE may not complete the payload. The
        // transaction was stored just above and has to be cleared again before failing.
        if (this.#active.payload.length >= this.#active.totalLength) {
          this.#active = null
          fail('ORVO-BLE CONTINUE fragment reached the logical payload length')
        }
        return null
      default:
        return finish(extend(active, frame))
    }
  }

  reset(): void {
    this.#active = null
  }
}

function begin({ control, sequence, opcode, payload }: OrvoBleFrame): Transaction {
  if (payload.length <= firstMetadataLength) {
    fail('ORVO-BLE FIRST fragment is missing metadata or data')
  }
  const totalLength = readUint32LE(payload, 0)
  const data = payload.slice(firstMetadataLength)
  // A total that FIRST already covers is refused, because such a payload has to leave data for a
  // LAST. The upper bound limits how much a sender can make the reassembler collect.
  if (totalLength <= data.length || totalLength > ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH) {
    fail('ORVO-BLE FIRST fragment has an invalid total length')
  }
  return {
    control: withoutFragmentBits(control),
    sequence,
    opcode,
    payloadCrc: payload[4] ?? 0,
    totalLength,
    payload: data,
  }
}

function extend(active: Transaction | null, frame: OrvoBleFrame): Transaction {
  if (
    !active ||
    frame.payload.length <= offsetLength ||
    frame.sequence !== active.sequence ||
    frame.opcode !== active.opcode ||
    withoutFragmentBits(frame.control) !== active.control
  ) {
    fail('ORVO-BLE fragment does not belong to the active logical frame')
  }
  // The offset must equal the number of bytes collected so far. After two bytes only offset 2 is
  // accepted, so a lost, repeated or reordered fragment ends the transaction.
  if (readUint32LE(frame.payload, 0) !== active.payload.length) {
    fail('ORVO-BLE fragment offset is not contiguous')
  }
  return { ...active, payload: concatBytes(active.payload, frame.payload.subarray(offsetLength)) }
}

/**
 * What remains after taking out length and CRC is just what a frame needs. Its control byte lost
 * the fragment bits in FIRST, so the result looks like a frame that was never split.
 */
function finish({ totalLength, payloadCrc, ...logicalFrame }: Transaction): OrvoBleFrame {
  const { payload } = logicalFrame
  if (payload.length !== totalLength || calculateOrvoBleCrc8(payload) !== payloadCrc) {
    fail('ORVO-BLE logical payload length or CRC does not match')
  }
  return new OrvoBleFrame(logicalFrame)
}

/**
 * The return type tells the compiler that code after a call isn't reached, which is how a missing
 * transaction is ruled out after the check in `extend`.
 */
function fail(message: string): never {
  throw new OrvoBleFrameFormatError(message)
}
