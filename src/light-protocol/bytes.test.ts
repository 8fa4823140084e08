/*
 * Pins down what callers of the byte helpers rely on: refused values and ranges throw with a fixed
 * wording, fields are little-endian, offsets count from the view, and joining copies. Each test
 * builds its own arrays.
 */
import { expect, test } from 'vitest'
import * as bytes from './bytes'

test.each([
  ['a byte', () => bytes.assertByte('sequence', 256), 'sequence must be an integer between 0 and 255'],
  ['a percentage', () => bytes.assertPercent('speed', 50.5), 'speed must be an integer between 0 and 100'],
  ['16 bits', () => bytes.assertUint16('index', -1), 'index must be an integer between 0 and 65535'],
  ['32 bits', () => bytes.assertUint32('bits', 2 ** 32), 'bits must be an integer between 0 and 4294967295'],
  ['no number', () => bytes.assertByte('x', Number.NaN), 'x must be an integer between 0 and 255'],
])('%s out of range names the argument and its bounds', (_, check, message) => {
  expect(check).toThrow(new RangeError(message))
})

test('fields are little-endian and a view counts from its own start', () => {
  const buffer = new Uint8Array(8)
  // Starts two bytes in, so the two leading zeros below show that offset 0 of the view is index 2
  // of the buffer.
  const view = buffer.subarray(2, 8)
  bytes.writeUint32LE(view, 0, 0x80010203)
  bytes.writeInt16LE(view, 4, -2)
  expect([...buffer]).toEqual([0, 0, 3, 2, 1, 0x80, 0xfe, 0xff])
  // The top bit is set, so a result left as a signed 32-bit number would come out negative.
  expect(bytes.readUint32LE(view, 0)).toBe(0x80010203)
  expect(bytes.readInt16LE(view, 4)).toBe(-2)
  expect(bytes.readUint16LE(view, 4)).toBe(0xfffe)
})

// Four bytes from offset 1 end one past the array; the one-byte view has more buffer behind it,
// which must stay out of reach.
test.each([
  [() => bytes.readUint32LE(new Uint8Array(4), 1)],
  [() => bytes.readUint16LE(new Uint8Array(4).subarray(0, 1), 0)],
  [() => bytes.readUint16LE(new Uint8Array(4), 0.5)],
])('a read never leaves its array', (read) => {
  expect(read).toThrow(new RangeError('Byte range is outside the supplied buffer'))
})

test('a refused write leaves the array as it was, and the value is checked before the range', () => {
  const target = new Uint8Array(3)
  const message = 'value must be an integer between -32768 and 32767'
  // Both arguments are wrong, offset 9 and a value one above the maximum, so the message tells
  // which check ran first.
  expect(() => bytes.writeInt16LE(target, 9, 32768)).toThrow(new RangeError(message))
  expect(() => bytes.writeUint32LE(target, 0, 1)).toThrow('Byte range is outside the supplied buffer')
  expect([...target]).toEqual([0, 0, 0])
})

test('joined bytes are a copy even when one side is empty', () => {
  const first = Uint8Array.of(1, 2)
  const joined = bytes.concatBytes(first, new Uint8Array())
  joined[0] = 9
  expect([...first]).toEqual([1, 2])
  expect([...bytes.concatBytes(first, Uint8Array.of(3))]).toEqual([1, 2, 3])
})
