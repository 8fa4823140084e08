/*
 * Feeds encoded frames to the stream decoder in arbitrary cuts and checks that they come out once,
 * in order and unchanged. The decoder keeps state between pushes, so the tests also cover its
 * reset, the issues it collects and its recovery from noise. Cuts and noise come from seeded
 * generators, which lets a failure be repeated.
 */
import { expect, test } from 'vitest'
import { concatBytes } from '../bytes'
import { randomBytes, seededRandom } from '../random-bytes.fixture'
import { OrvoBleFrame } from './frame'
import { OrvoBleFrameStreamDecoder } from './frame-stream'

const frame = (opcode: number, payload: Uint8Array) =>
  new OrvoBleFrame({ control: 0x18, sequence: 255, opcode, payload })

test('a frame comes out once, wherever the notifications cut it', () => {
  const random = seededRandom(1)
  // The zeros inside payloads must not be mistaken for noise between frames, and the empty payload
  // makes a frame that is nothing but its header.
  const payloads = [new Uint8Array(), Uint8Array.of(0, 0, 0), randomBytes(random, 300), new Uint8Array(8192)]
  const frames = payloads.map((payload, opcode) => frame(opcode, payload))
  const stream = frames.map((one) => one.encode()).reduce(concatBytes)

  for (let round = 0; round < 12; round += 1) {
    const decoder = new OrvoBleFrameStreamDecoder()
    const received: OrvoBleFrame[] = []
    for (let offset = 0; offset < stream.length; ) {
      // The first four rounds cut small pieces that split headers too; the later ones may put
      // several frames into one push. Adding one keeps the loop moving.
      const length = 1 + random(round < 4 ? 20 : 9000)
      received.push(...decoder.push(stream.subarray(offset, offset + length)))
      offset += length
    }
    expect(received).toEqual(frames)
    expect(decoder.takeIssues()).toEqual([])
  }
})

test('a frame adds six bytes to its payload', () => {
  expect(frame(1, new Uint8Array()).encode()).toHaveLength(6)
  expect(frame(1, new Uint8Array(238)).encode()).toHaveLength(244)
})

test('bytes that start no frame are reported once and skipped', () => {
  const decoder = new OrvoBleFrameStreamDecoder()
  const good = frame(7, Uint8Array.of(1, 2, 3))
  expect(decoder.push(concatBytes(new Uint8Array(9), good.encode()))).toEqual([good])
  expect(decoder.takeIssues()).toEqual([{ reason: 'Skipped 9 bytes that start no ORVO-BLE frame' }])
  expect(decoder.takeIssues()).toEqual([])
})

test('a reset forgets a frame that had begun', () => {
  const decoder = new OrvoBleFrameStreamDecoder()
  const good = frame(7, Uint8Array.of(1, 2, 3))
  // Seven bytes are the whole header and one of three payload bytes, so the decoder is waiting for
  // the rest when it is reset.
  decoder.push(good.encode().subarray(0, 7))
  decoder.reset()
  expect(decoder.push(good.encode())).toEqual([good])
})

test('the decoder finds its way back after noise', () => {
  const random = seededRandom(2)
  const good = frame(7, new Uint8Array(200))
  // What looks like the start of a frame may take as much as the longest one with it.
  const stream = Array(50).fill(good.encode()).reduce(concatBytes)
  // Fifty frames of 206 bytes make 10300, more than the 8198 of the longest frame. Even if the
  // noise ends in a false header that swallows that much, good frames remain after it.
  for (let round = 0; round < 300; round += 1) {
    const decoder = new OrvoBleFrameStreamDecoder()
    decoder.push(randomBytes(random, 1000))
    expect(decoder.push(stream).at(-1)).toEqual(good)
  }
})
