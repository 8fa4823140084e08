/*
 * Checks the check sum, the splitting of a logical frame into physical ones and their joining,
 * mostly as a round trip. Frames are split, each piece goes through a stream decoder as if it had
 * arrived by itself, and the decoded pieces are fed to a reassembler in order. Hand-built
 * fragments then break the rules of a transaction one at a time, and after each failure the same
 * reassembler must still join a good pair. Random damage from a fixed seed rounds this off.
 */
import { expect, test } from 'vitest'
import { damaged, randomBytes, seededRandom } from '../random-bytes.fixture'
import { calculateOrvoBleCrc8 } from './crc8'
import { OrvoBleFrameReassembler, splitOrvoBleFrame } from './fragments'
import { OrvoBleFrame, OrvoBleFrameFormatError } from './frame'
import { OrvoBleFrameStreamDecoder } from './frame-stream'

/**
 * Values wrap at 256, and since 7 shares no factor with 256, they repeat only after 256 bytes.
 * Swapped or shifted pieces therefore show up in the comparison.
 */
const logicalFrame = (length: number) =>
  new OrvoBleFrame({
    control: 0x18,
    sequence: 9,
    opcode: 2,
    payload: Uint8Array.from({ length }, (_, index) => index * 7),
  })

const physicalFrames = (frame: OrvoBleFrame, limit: number) =>
  splitOrvoBleFrame(frame, limit).flatMap((bytes) => new OrvoBleFrameStreamDecoder().push(bytes))

/**
 * The two lowest bits of 0x18 are clear, so the kind can simply be added there: 0 complete, 1
 * FIRST, 2 CONTINUE, 3 LAST.
 */
const fragment = (kind: number, payload: number[], sequence = 9) =>
  new OrvoBleFrame({ control: 0x18 | kind, sequence, opcode: 2, payload: Uint8Array.from(payload) })

test.each([
  ['', 0],
  ['123456789', 0xf4],
  ['abc', 0x5f],
])('the check sum of "%s"', (text, crc) => {
  expect(calculateOrvoBleCrc8(new TextEncoder().encode(text))).toBe(crc)
})

// A limit of 244 leaves 238 bytes of payload: 233 of data in FIRST and 234 in each later fragment.
// For 8192 bytes, FIRST and 34 full fragments carry 8189, and the last 3 travel in a frame of 3 +
// 4 + 6 = 13.
test.each([
  { limit: 244, length: 238, sizes: [244] },
  { limit: 244, length: 239, sizes: [244, 16] },
  { limit: 244, length: 8192, sizes: [...Array(35).fill(244), 13] },
  { limit: 12, length: 7, sizes: [12, 12, 12, 12] },
])('$length bytes under a limit of $limit travel and arrive', ({ limit, length, sizes }) => {
  const frame = logicalFrame(length)
  expect(splitOrvoBleFrame(frame, limit).map((bytes) => bytes.length)).toEqual(sizes)
  const reassembler = new OrvoBleFrameReassembler()
  const received = physicalFrames(frame, limit).map((piece) => reassembler.add(piece))
  // Taking the joined frame off the end leaves only the earlier answers for the next check, so
  // these two lines can't change places.
  expect(received.pop()).toEqual(frame)
  expect(received.every((piece) => piece === null)).toBe(true)
})

test('the first fragment tells length and check sum, the others their offset', () => {
  const frames = physicalFrames(logicalFrame(7), 12)
  expect(frames.map(({ control }) => control & 3)).toEqual([1, 2, 2, 3])
  // At the smallest limit a payload has six bytes: FIRST has room for one data byte after its five
  // of metadata, the others for two after their offset.
  expect(frames.map(({ payload }) => [...payload])).toEqual([
    [7, 0, 0, 0, calculateOrvoBleCrc8(logicalFrame(7).payload), 0],
    [1, 0, 0, 0, 7, 14],
    [3, 0, 0, 0, 21, 28],
    [5, 0, 0, 0, 35, 42],
  ])
})

test.each([11, 12.5])('a limit of %s is refused', (limit) => {
  const message = 'physicalFrameLimit must be an integer of at least 12'
  expect(() => splitOrvoBleFrame(logicalFrame(1), limit)).toThrow(new RangeError(message))
})

const first = fragment(1, [4, 0, 0, 0, calculateOrvoBleCrc8(Uint8Array.of(1, 2, 3, 4)), 1, 2])
const last = fragment(3, [2, 0, 0, 0, 3, 4])

// The last frame of each list is the one that must fail; those before it have to be accepted. The
// total that is too long reads 1 + 32 * 256 = 8193, one more than the longest payload allowed.
test.each([
  [
    'a complete frame in between',
    [first, fragment(0, [])],
    'Complete ORVO-BLE frame interrupted a fragmented transaction',
  ],
  [
    'a FIRST without data',
    [fragment(1, [9, 0, 0, 0, 0])],
    'ORVO-BLE FIRST fragment is missing metadata or data',
  ],
  [
    'a FIRST that holds everything',
    [fragment(1, [1, 0, 0, 0, 0, 5])],
    'ORVO-BLE FIRST fragment has an invalid total length',
  ],
  [
    'a total that is too long',
    [fragment(1, [1, 32, 0, 0, 0, 5])],
    'ORVO-BLE FIRST fragment has an invalid total length',
  ],
  [
    'a CONTINUE without a FIRST',
    [fragment(2, [0, 0, 0, 0, 1])],
    'ORVO-BLE fragment does not belong to the active logical frame',
  ],
  [
    'another sequence',
    [first, fragment(3, [2, 0, 0, 0, 3, 4], 8)],
    'ORVO-BLE fragment does not belong to the active logical frame',
  ],
  ['a gap', [first, fragment(3, [3, 0, 0, 0, 4])], 'ORVO-BLE fragment offset is not contiguous'],
  [
    'a CONTINUE that ends it',
    [first, fragment(2, [2, 0, 0, 0, 3, 4])],
    'ORVO-BLE CONTINUE fragment reached the logical payload length',
  ],
  [
    'a LAST that overruns',
    [first, fragment(3, [2, 0, 0, 0, 3, 4, 5])],
    'ORVO-BLE logical payload length or CRC does not match',
  ],
  [
    'a changed bit',
    [first, fragment(3, [2, 0, 0, 0, 3, 5])],
    'ORVO-BLE logical payload length or CRC does not match',
  ],
])('%s fails, and the next frame is heard again', (_, frames, message) => {
  const reassembler = new OrvoBleFrameReassembler()
  const failing = frames.at(-1) ?? first
  for (const frame of frames.slice(0, -1)) reassembler.add(frame)
  expect(() => reassembler.add(failing)).toThrow(new OrvoBleFrameFormatError(message))
  // The same reassembler is used on purpose: anything left over from the failure would spoil this
  // pair.
  reassembler.add(first)
  expect([...(reassembler.add(last)?.payload ?? [])]).toEqual([1, 2, 3, 4])
})

test('a second FIRST starts anew without a word', () => {
  const reassembler = new OrvoBleFrameReassembler()
  // This transaction is left unfinished. Had its two bytes survived, the offset 2 of the last
  // fragment would not expose them, but the total length and the check sum would.
  reassembler.add(fragment(1, [9, 0, 0, 0, 0, 7, 7]))
  reassembler.add(first)
  expect(reassembler.add(last)?.control).toBe(0x18)
})

test('damaged fragments fail or give a payload that is whole', () => {
  const random = seededRandom(3)
  const reassembler = new OrvoBleFrameReassembler()
  for (let round = 0; round < 500; round += 1) {
    for (const piece of physicalFrames(logicalFrame(random(60)), 20)) {
      const payload = random(2) === 0 ? damaged(random, piece.payload) : randomBytes(random, 14)
      try {
        // Only the payload is replaced, so kind, sequence and opcode stay plausible and the damage
        // reaches the checks on metadata, offset and check sum. An error of another type, such as
        // one from reading past the end, fails the test.
        const joined = reassembler.add(new OrvoBleFrame({ ...piece, payload }))
        if (joined) expect(joined.control & 3).toBe(0)
      } catch (error) {
        expect(error).toBeInstanceOf(OrvoBleFrameFormatError)
      }
    }
  }
})
