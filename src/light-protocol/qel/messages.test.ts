/*
 * Checks the TLV codec and the messages built on it, from single values up to whole bodies.
 * Requests are encoded and read back with `decodeQelBody`; answers are encoded as the light would
 * send them and then given to the report and invoke decoders. The last test throws seeded noise at
 * the same path and accepts nothing but a value or an error of this protocol.
 */
import { expect, test } from 'vitest'
import { damaged, randomBytes, seededRandom } from '../random-bytes.fixture'
import { decodeQelBody, encodeQelBody, Qel } from './body'
import { decodeQelInvokeResponses, decodeQelReport, qelInvokeRequest, qelReadRequest } from './messages'
import { boolean, field, QelStatusError, type TlvNode, tlv, uint } from './tlv'
import { decodeTlv, encodeTlv } from './tlv-bytes'

/**
 * The numbers sit on both sides of each change of width: 255 takes one byte and 256 two, -128 one
 * and -129 two, -43200 four. The text has 50 times 7 = 350 bytes, so its length needs two bytes,
 * as does that of the 300 octets. Tag 255 is the largest that fits its byte.
 */
const everything = tlv.struct([
  tlv.array(
    [0, 255, 256, 65_536, 2 ** 32, Number.MAX_SAFE_INTEGER].map((value) => tlv.uint(value)),
    0,
  ),
  tlv.array(
    [-1, -128, -129, 127, 128, -43_200, Number.MIN_SAFE_INTEGER].map((value) => tlv.int(value)),
    1,
  ),
  tlv.utf8('园🌱'.repeat(50), 2),
  tlv.bytes(new Uint8Array(300), 3),
  tlv.bool(true, 4),
  tlv.null(255),
])

test('values of every kind and width read back as written', () => {
  expect(decodeTlv(encodeTlv(everything))).toEqual(everything)
})

// The last case opens 8000 arrays within each other. It must end at the depth limit with the usual
// error, not with an exhausted stack.
test.each([
  ['nothing', []],
  ['an open struct', [0x15]],
  ['an end without a start', [0x18]],
  ['bytes after the value', [0x14, 0x14]],
  ['a longer text than there is', [0x0c, 5, 65]],
  ['a number beyond exact ones', [0x07, 255, 255, 255, 255, 255, 255, 255, 255]],
  ['a very deep value', Array(8000).fill(0x16)],
])('%s is no value', (_, bytes) => {
  expect(() => decodeTlv(Uint8Array.from(bytes))).toThrow('qel_tlv_invalid')
})

/**
 * Item 0 serves as an attribute in the read request and as a command in the invoke request, so one
 * path fits both expectations.
 */
const level = { endpoint: Qel.endpoint, cluster: Qel.level, item: 0 }

test('requests name their message and go to the light unless told otherwise', () => {
  const read = decodeQelBody(qelReadRequest(0xffffffff, [level]))
  expect(read).toEqual({
    opcode: Qel.readRequest,
    messageId: 0xffffffff,
    entries: [{ path: level, value: null }],
  })

  const fields = tlv.struct([tlv.uint(127, 0)])
  const invoke = qelInvokeRequest(1, [
    { cluster: Qel.level, command: 0, fields },
    { endpoint: Qel.rootEndpoint, cluster: Qel.timeSynchronization, command: 2 },
  ])
  expect(decodeQelBody(invoke).entries).toEqual([
    { path: level, value: fields },
    { path: { endpoint: 0, cluster: Qel.timeSynchronization, item: 2 }, value: null },
  ])
})

/**
 * Takes the detour through bytes, so that a status or a missing value is also tested as
 * `decodeQelBody` delivers it.
 */
const answer = (opcode: number, value: TlvNode | { kind: 'status'; value: number } | null) =>
  decodeQelBody(encodeQelBody({ opcode, messageId: 1, entries: [{ path: level, value }] }))

test('a refused attribute fails whoever reads it, not the report', () => {
  // Must not throw: the status stays in the entry, and the error comes only when `uint` asks for
  // the value.
  const [entry] = decodeQelReport(answer(Qel.reportData, { kind: 'status', value: 4 }))
  expect(() => uint(entry?.value)).toThrow(new QelStatusError(4))
  expect(() => boolean(decodeQelReport(answer(Qel.reportData, tlv.uint(1)))[0]?.value)).toThrow(
    'qel_value_invalid:bool',
  )
})

test('an answer to a command has fields, nothing or a refusal', () => {
  const [response] = decodeQelInvokeResponses(answer(Qel.invokeResponse, tlv.struct([tlv.uint(7, 1)])))
  expect(uint(field(response?.fields, 1))).toBe(7)
  expect(decodeQelInvokeResponses(answer(Qel.invokeResponse, null))).toEqual([{ path: level, fields: null }])
  const refused = answer(Qel.invokeResponse, { kind: 'status', value: 1 })
  expect(() => decodeQelInvokeResponses(refused)).toThrow(expect.objectContaining({ status: 1 }))
  // The opcode is checked before the entries, so a report is turned down even though its null
  // value would do as an answer.
  expect(() => decodeQelInvokeResponses(answer(Qel.reportData, null))).toThrow('qel_body_opcode_unexpected')
})

test('noise never yields anything but an error or a value', () => {
  const random = seededRandom(6)
  // Holds a value of each kind, so damage can hit any branch of the reader.
  const body = encodeQelBody({
    opcode: Qel.reportData,
    messageId: 1,
    entries: [{ path: level, value: everything }],
  })
  for (let round = 0; round < 5000; round += 1) {
    // About half the rounds use pure noise, the others a valid body with a few changes, which gets
    // further into the decoder.
    const bytes = random(2) === 0 ? randomBytes(random, 60) : damaged(random, body)
    try {
      for (const { path } of decodeQelReport(decodeQelBody(bytes))) {
        if (!Number.isSafeInteger(path.cluster)) expect.unreachable()
      }
    } catch (error) {
      // Anything without the prefix is thrown on and fails the test: a `TypeError`, a
      // `RangeError`, and also the error of `expect.unreachable` above.
      if (!(error instanceof Error && error.message.startsWith('qel_'))) throw error
    }
  }
})
