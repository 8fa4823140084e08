// A frame on the wire: start byte, kind, length of the whole frame (2 bytes), message id, body, checksum (2 bytes).
// The body holds fields. A request of the app holds only their keys and key ids.

import { KLV, type KlvField, type KlvIdentity, readField } from './klv'
import { joinBytes, piecesOf, wholeNumber } from './value-codings'

/** An answer has the kind and the message id of the command that it answers. */
type FrameKind = 'write' | 'request' | 'report'

export type DecodedFrame = {
  kind: FrameKind
  messageId: number
  /** Null or 0 when the controller did what it was asked to. */
  resultCode: number | null
  fields: readonly KlvField[]
}

export type CommandType = Exclude<FrameKind, 'report'>

export const SHORTEST_FRAME = 7

export const frameStart = 0x7b

const kindCodes: Record<FrameKind, number> = { write: 0xca, request: 0xcb, report: 0xcc }
const kinds = new Map<number | undefined, FrameKind>([
  [kindCodes.write, 'write'],
  [kindCodes.request, 'request'],
  [kindCodes.report, 'report'],
])

const uint16 = wholeNumber(2)
const headerLength = 5
const checksumLength = 2

export const encodeFrame = (kind: FrameKind, messageId: number, fields: readonly KlvField[]): Uint8Array =>
  encodeBody(
    kind,
    messageId,
    joinBytes(fields.flatMap(({ key, keyId, value }) => [[key, keyId], uint16.encode(value.length), value])),
  )

/** Asks for the values of these fields. */
export const encodeRequest = (messageId: number, identities: readonly KlvIdentity[]): Uint8Array =>
  encodeBody('request', messageId, joinBytes(identities.map(({ key, keyId }) => [key, keyId])))

/** Reads everything but the requests of the app. */
export function parseFrame(bytes: Uint8Array): DecodedFrame {
  const { kind, messageId, body } = openFrame(bytes)
  const fields = parseFields(body)
  return { kind, messageId, fields, resultCode: readField({ fields }, KLV.result) }
}

/** What a request of the app asks for. */
export const parseRequestHeaders = (request: Uint8Array): KlvIdentity[] =>
  piecesOf(openFrame(request).body, 2).map(([key, keyId]) => {
    if (key === undefined || keyId === undefined) throw malformed()
    return { key, keyId }
  })

export const messageIdOf = (frame: Uint8Array): number | undefined => frame[headerLength - 1]

/** Null for bytes that don't begin as a command of the app does. */
export function commandTypeOf([start, code]: Uint8Array): CommandType | null {
  const kind = start === frameStart ? kinds.get(code) : undefined
  return kind === undefined || kind === 'report' ? null : kind
}

/** Null until the bytes reach that far; 0 when no frame starts with them. */
export function frameLengthAt(bytes: Uint8Array): number | null {
  const [start = frameStart, kind = kindCodes.write] = bytes
  if (start !== frameStart || !kinds.has(kind)) return 0
  const length = uint16.decode(bytes.subarray(2, 4))
  return length !== null && length < SHORTEST_FRAME ? 0 : length
}

export const isIntact = (frame: Uint8Array) =>
  uint16.decode(frame.subarray(-checksumLength)) === checksumOf(frame.subarray(0, -checksumLength))

export const splitForBle = (frame: Uint8Array, size: number): Uint8Array[] => piecesOf(frame, size)

function encodeBody(kind: FrameKind, messageId: number, body: Uint8Array): Uint8Array {
  const length = headerLength + body.length + checksumLength
  const content = joinBytes([[frameStart, kindCodes[kind]], uint16.encode(length), [messageId], body])
  return joinBytes([content, uint16.encode(checksumOf(content))])
}

function openFrame(bytes: Uint8Array) {
  const kind = kinds.get(bytes[1])
  const messageId = messageIdOf(bytes)
  const isWhole = frameLengthAt(bytes) === bytes.length && isIntact(bytes)
  if (!isWhole || kind === undefined || messageId === undefined) throw malformed()
  return { kind, messageId, body: bytes.subarray(headerLength, -checksumLength) }
}

function parseFields(body: Uint8Array): KlvField[] {
  const fields: KlvField[] = []
  for (let start = 0; start < body.length; ) {
    const [key, keyId] = body.subarray(start)
    const valueStart = start + 4
    const length = uint16.decode(body.subarray(start + 2, valueStart))
    if (key === undefined || keyId === undefined || length === null) throw malformed()
    start = valueStart + length
    if (start > body.length) throw malformed()
    fields.push({ key, keyId, value: body.slice(valueStart, start) })
  }
  return fields
}

/** CRC-16/CCITT-FALSE: polynomial 0x1021, start value 0xffff. */
function checksumOf(bytes: Uint8Array): number {
  let crc = 0xffff
  for (const byte of bytes) {
    crc ^= byte << 8
    for (let bit = 0; bit < 8; bit++) crc = (crc & 0x8000 ? (crc << 1) ^ 0x1021 : crc << 1) & 0xffff
  }
  return crc
}

const malformed = () => new Error('tidro_frame_malformed')
