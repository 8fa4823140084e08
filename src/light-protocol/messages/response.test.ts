/*
 * Tests the way from a response frame through the common prefix to each message's typed data,
 * along with the error texts and the Protocol Info decoder. Most cases build an answer from an
 * opcode and data bytes, then call the one decoder they are about.
 */
import { expect, test } from 'vitest'
import { OrvoBleFrame } from '../frames/frame'
import { randomBytes, seededRandom } from '../random-bytes.fixture'
import { orvoBleStatusMessage } from './protocol-errors'
import { decodeOrvoBleProtocolInfo } from './protocol-info'
import { OrvoBleResponse } from './response'

/**
 * The fixed prefix holds state revision 1 and topology revision 258, the latter from the bytes 2
 * and 1 (2 + 1 × 256).
 */
const answer = (opcode: number, data: number[], status = 0) =>
  OrvoBleResponse.decode(
    new OrvoBleFrame({
      control: 0x10,
      sequence: 3,
      opcode,
      payload: Uint8Array.of(status, 1, 0, 2, 1, ...data),
    }),
  )

/**
 * Zeroed payload of a chosen length, for the checks that come before any data is read.
 */
const frame = (control: number, length: number) =>
  new OrvoBleFrame({ control, sequence: 0, opcode: 80, payload: new Uint8Array(length) })

// Several rows break two rules at once to pin the order of the checks. Opcode 81 with no data
// reports the opcode, not the length; Wi-Fi flags of 8 are reported before phase 9, and phase 9
// before error 9. Opcodes 32, 33 and 34 share one Wi-Fi decoder, while 35 is refused although its
// eight bytes are valid.
test.each([
  ['an event', () => OrvoBleResponse.decode(frame(0x20, 5)), 'ORVO-BLE frame is not a response'],
  [
    'a short prefix',
    () => OrvoBleResponse.decode(frame(0x10, 4)),
    'ORVO-BLE response is missing its five-byte common prefix',
  ],
  ['no topology', () => answer(80, []).decodeTopology(), 'GET_TOPOLOGY response data must be 10 bytes'],
  ['another opcode', () => answer(81, []).decodeTopology(), 'GET_TOPOLOGY response opcode is invalid'],
  [
    'a short HELLO',
    () => answer(1, Array(13).fill(5)).decodeHelloNegotiation(),
    'HELLO response data must be 14 bytes',
  ],
  [
    'HELLO 5.1',
    () => answer(1, [5, 1, ...Array(12).fill(0)]).decodeHelloNegotiation(),
    'Unsupported ORVO-BLE version 5.1; expected 5.0',
  ],
  [
    'unknown Wi-Fi flags first',
    () => answer(32, [9, 8, 0, 0, 0, 0, 9, 0]).decodeWifiProvisioningState(),
    'WIFI_PROVISIONING_STATE contains unknown flags',
  ],
  [
    'a Wi-Fi phase',
    () => answer(33, [9, 0, 0, 0, 0, 0, 9, 0]).decodeWifiProvisioningState(),
    'Unknown Wi-Fi provisioning phase: 9',
  ],
  [
    'a Wi-Fi error',
    () => answer(34, [0, 0, 0, 0, 0, 0, 9, 0]).decodeWifiProvisioningState(),
    'Unknown Wi-Fi provisioning error: 9',
  ],
  [
    'a Wi-Fi opcode',
    () => answer(35, Array(8).fill(0)).decodeWifiProvisioningState(),
    'WIFI_PROVISIONING_STATE response opcode is invalid',
  ],
  [
    'a preview as finish',
    () => answer(82, [0, 0, 0, 0]).decodeTopologyFinish(),
    'TOPOLOGY_FINISH opcode is invalid',
  ],
  [
    'a bus type',
    () => answer(86, [0, 3, ...Array(13).fill(0)]).decodeProfileBus(),
    'Unknown output bus type: 3',
  ],
  [
    'a channel kind',
    () => answer(87, [8, 0, 0, 0, 0]).decodeProfileChannel(),
    'Unknown light channel kind: 8',
  ],
])('%s is refused', (_, decode, message) => {
  expect(decode).toThrow(message)
})

test('the Wi-Fi flags read as claims', () => {
  // Flags 7 sets all three claims, the first 3 is the phase `failed` and the later 3 the error
  // `connectTimeout`.
  expect(answer(32, [3, 7, 30, 0, 5, 0, 3, 15]).decodeWifiProvisioningState()).toEqual({
    phase: 'failed',
    flags: 7,
    remainingSeconds: 30,
    attemptId: 5,
    lastError: 'connectTimeout',
    networkReason: 15,
    hasCredentials: true,
    hasCandidate: true,
    wifiConnected: true,
  })
})

test('a profile allows what its mask says, and an unknown one goes by its number', () => {
  // The length in bytes 10 and 11 is 232 + 3 × 256 = 1000. The mask 0x33 sets bits 0, 1, 4 and 5,
  // yet three ids come back, since a bit past the end of the known profiles selects nothing.
  const data = [4, 0, 1, 0, 1, 4, 0, 0, 0, 0, 232, 3, 100, 0, 4, 0, 0x33, 0, 0, 0]
  expect(answer(85, data).decodeProfileSummary()).toMatchObject({
    id: 4,
    name: 'Profile 4',
    cutUnitLengthTenthMillimeter: 1000,
    allowedProfileIds: [1, 257, 770],
    buses: [],
  })
})

test('a commit carries the topology revision of the prefix', () => {
  // The data holds only the two counts of 50; 258 comes from the prefix that `answer` writes.
  const finish = { cutUnits: 50, activeLogicalSegments: 50, topologyRevision: 258 }
  expect(answer(83, [50, 0, 50, 0]).decodeTopologyFinish()).toEqual(finish)
})

test('a refusal names status and opcode', () => {
  // A refusal may come without data, so decoding must succeed and only `assertOk` may throw.
  const refused = answer(85, [], 21)
  const error = {
    name: 'OrvoBleProtocolError',
    message: 'Device schedule table is full',
    status: 21,
    opcode: 85,
  }
  expect(refused.isOk).toBe(false)
  expect(() => refused.assertOk()).toThrow(expect.objectContaining(error))
  expect(orvoBleStatusMessage(10)).toBe('ORVO-BLE command failed with status 0x0a')
})

test('whoever reads the data gets a copy', () => {
  const response = answer(83, [1, 2])
  // Writes into one copy; the next read must still give the 1.
  response.data[0] = 9
  expect([...response.data]).toEqual([1, 2])
})

test('the protocol information must be 5.0 and eight bytes', () => {
  // Little-endian pairs: 0x17, 0 is 23 and 0xf4, 0 is 244.
  expect(decodeOrvoBleProtocolInfo(Uint8Array.of(5, 0, 0x17, 0, 0xf4, 0, 0, 0))).toEqual({
    major: 5,
    minor: 0,
    minimumMtu: 23,
    preferredMtu: 244,
    flags: 0,
  })
  const other = { actualMajor: 6, actualMinor: 0, expectedMajor: 5, expectedMinor: 0 }
  expect(() => decodeOrvoBleProtocolInfo(Uint8Array.of(6, 0, 0, 0, 0, 0, 0, 0))).toThrow(
    expect.objectContaining(other),
  )
  expect(() => decodeOrvoBleProtocolInfo(new Uint8Array(7))).toThrow('Protocol Info must contain eight bytes')
})

test('noise in an answer fails or gives known names', () => {
  // A fixed seed gives the same noise on each run, so a failure can be repeated.
  const random = seededRandom(4)
  for (let round = 0; round < 1000; round += 1) {
    const data = [...randomBytes(random, 20)]
    for (const decode of [
      () => answer(32, data).decodeWifiProvisioningState().phase,
      () => answer(86, data).decodeProfileBus().pixelCodec,
      () => answer(87, data).decodeProfileChannel().domain,
    ]) {
      try {
        expect(decode()).toEqual(expect.any(String))
      } catch (error) {
        // Only the decoders' own messages pass: `Unknown …` or one that opens with a label in
        // capitals. A stray TypeError would fail here.
        expect(error).toHaveProperty('message', expect.stringMatching(/^Unknown |^[A-Z_]+ /))
      }
    }
  }
})
