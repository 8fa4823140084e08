/*
 * Pins down the exact bytes of the requests and the errors for bad arguments. Each builder runs
 * with fixed input, and its payload is compared as hex text, two digits to a byte.
 */
import { expect, test } from 'vitest'
import { type MusicFeatureFrame, OrvoBleCommands } from './commands'

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')
/**
 * The two sequences need both bytes and the levels all differ, so a swapped byte or field shows up
 * in the payload.
 */
const music: MusicFeatureFrame = {
  frameSequence: 258,
  gateOpen: true,
  volume: 1,
  bass: 2,
  mid: 3,
  high: 4,
  visualConfidence: 5,
  visualSequence: 259,
}
const preview = { expectedTopologyRevision: 1, stripProfileId: 257, activeCutUnits: 50 }
const finish = { expectedTopologyRevision: 258, pendingToken: 1 }

// Numbers of several bytes are little-endian: in the hello, f400 is the frame limit 244. The
// preview ends in 01 and 1e, the default mode 1 and 30 seconds. The credentials start with not
// hidden, six bytes of name and no password.
test.each([
  { name: 'hello', frame: OrvoBleCommands.hello(7), opcode: 1, payload: '0500f4000000000a' },
  {
    name: 'credentials',
    frame: OrvoBleCommands.setWifiCredentials(7, { ssid: 'Garden', password: '', hidden: false }),
    opcode: 33,
    payload: '00060047617264656e',
  },
  {
    name: 'preview',
    frame: OrvoBleCommands.previewTopology(7, preview),
    opcode: 82,
    payload: '010001013200011e',
  },
  { name: 'commit', frame: OrvoBleCommands.commitTopology(7, finish), opcode: 83, payload: '02010100' },
  { name: 'cancel', frame: OrvoBleCommands.cancelTopology(7, finish), opcode: 84, payload: '02010100' },
  { name: 'bus', frame: OrvoBleCommands.getProfileBus(7, 3), opcode: 86, payload: '03' },
  { name: 'firmware update', frame: OrvoBleCommands.enterBleOta(7), opcode: 119, payload: '' },
])('$name asks for an answer with its payload', ({ frame, opcode, payload }) => {
  expect(frame).toMatchObject({ control: 8, sequence: 7, opcode })
  expect(hex(frame.payload)).toBe(payload)
})

test('a frame of music wants no answer', () => {
  const frame = OrvoBleCommands.pushMusicFeatures(7, music)
  expect(frame).toMatchObject({ control: 0, sequence: 7, opcode: 55 })
  // Schema 01, sequence 0201 for 258, open gate 01, five levels 01 to 05, then 0301 for 259.
  expect(hex(frame.payload)).toBe('0102010101020304050301')
})

// Each call is wrapped in a function so that it throws inside `expect`. In the music row both
// volume and sequence are 256, and the volume must be the one reported.
test.each([
  [
    'a frame limit',
    () => OrvoBleCommands.hello(0, { clientMaxRxFrame: 65536 }),
    'clientMaxRxFrame must be an integer between 0 and 65535',
  ],
  [
    'a version',
    () => OrvoBleCommands.hello(0, { protocolVersion: { major: 5, minor: 256 } }),
    'protocolVersion.minor must be an integer between 0 and 255',
  ],
  [
    'a password',
    () => OrvoBleCommands.setWifiCredentials(0, { ssid: 'Garden', password: '1234567', hidden: false }),
    '密码需为 8–63 个 UTF-8 字节，开放网络可留空',
  ],
  [
    'a time that is too short',
    () => OrvoBleCommands.previewTopology(0, { ...preview, timeoutSeconds: 9 }),
    'timeoutSeconds must be an integer between 10 and 60',
  ],
  [
    'a level before the sequence',
    () => OrvoBleCommands.pushMusicFeatures(256, { ...music, volume: 256 }),
    'volume must be an integer between 0 and 255',
  ],
  ['a sequence', () => OrvoBleCommands.getTopology(256), 'sequence must be an integer between 0 and 255'],
])('%s out of range fails before any frame exists', (_, build, message) => {
  expect(build).toThrow(new RangeError(message))
})
