// Checked whole numbers and little-endian fields: what every message of a light strip is made of.

export function assertIntegerInRange(name: string, value: number, minimum: number, maximum: number): void {
  // Number.isInteger turns away NaN, the infinities and fractions, so the comparisons only ever
  // judge whole numbers. Both bounds are allowed values.
  if (!Number.isInteger(value) || value < minimum || value > maximum) {
    throw new RangeError(`${name} must be an integer between ${minimum} and ${maximum}`)
  }
}

export const assertByte = (name: string, value: number) => assertIntegerInRange(name, value, 0, 0xff)
export const assertPercent = (name: string, value: number) => assertIntegerInRange(name, value, 0, 100)
export const assertUint16 = (name: string, value: number) => assertIntegerInRange(name, value, 0, 0xffff)
export const assertUint32 = (name: string, value: number) => assertIntegerInRange(name, value, 0, 0xffffffff)

export function copyBytes(bytes: Uint8Array): Uint8Array {
  return new Uint8Array(bytes)
}

export function concatBytes(first: Uint8Array, second: Uint8Array): Uint8Array {
  const joined = new Uint8Array(first.length + second.length)
  joined.set(first)
  joined.set(second, first.length)
  return joined
}

/**
 * Shifting up by 16 puts bit 15 where a 32-bit integer keeps its sign, and the signed shift back
 * copies it downwards: the bytes ff ff read as 65535 and come out as -1.
 */
export const readInt16LE = (bytes: Uint8Array, offset: number) => (readUint16LE(bytes, offset) << 16) >> 16

export function readUint16LE(bytes: Uint8Array, offset: number): number {
  // Checked first because byteAt turns a missing byte into 0, which would pass for data.
  assertInside(bytes, offset, 2)
  return byteAt(bytes, offset) | (byteAt(bytes, offset + 1) << 8)
}

/**
 * Joining the halves gives a signed number once bit 31 is set. The final `>>> 0` makes it
 * unsigned, so four ff bytes give 4294967295 and not -1.
 */
export const readUint32LE = (bytes: Uint8Array, offset: number) =>
  (readUint16LE(bytes, offset) | (readUint16LE(bytes, offset + 2) << 16)) >>> 0

export function writeInt16LE(bytes: Uint8Array, offset: number, value: number): void {
  assertIntegerInRange('value', value, -0x8000, 0x7fff)
  writeBytes(bytes, offset, 2, value)
}

export function writeUint16LE(bytes: Uint8Array, offset: number, value: number): void {
  assertUint16('value', value)
  writeBytes(bytes, offset, 2, value)
}

export function writeUint32LE(bytes: Uint8Array, offset: number, value: number): void {
  assertUint32('value', value)
  writeBytes(bytes, offset, 4, value)
}

/** The bytes of a field, for messages that are put together piece by piece. */
export const packUint16LE = (value: number) => [value & 0xff, (value >> 8) & 0xff]

/**
 * Neither pack function checks its range; bits above the field are masked away. 0x12345678 becomes
 * 78 56 34 12.
 */
export const packUint32LE = (value: number) => [...packUint16LE(value), ...packUint16LE(value >>> 16)]

const byteAt = (bytes: Uint8Array, offset: number) => bytes[offset] ?? 0

function writeBytes(bytes: Uint8Array, offset: number, width: number, value: number): void {
  assertInside(bytes, offset, width)
  // The array keeps only the low eight bits of each shifted value, which also serves negative
  // numbers: -2 in two bytes is stored as fe ff.
  for (let index = 0; index < width; index++) bytes[offset + index] = value >>> (8 * index)
}

function assertInside(bytes: Uint8Array, offset: number, width: number): void {
  if (!Number.isInteger(offset) || offset < 0 || offset + width > bytes.length) {
    throw new RangeError('Byte range is outside the supplied buffer')
  }
}
