// Checked whole numbers and little-endian fields: what every message of a light strip is made of.

export function assertIntegerInRange(name: string, value: number, minimum: number, maximum: number): void {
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

export const readInt16LE = (bytes: Uint8Array, offset: number) => field(bytes, offset, 2).getInt16(0, true)
export const readUint16LE = (bytes: Uint8Array, offset: number) => field(bytes, offset, 2).getUint16(0, true)
export const readUint32LE = (bytes: Uint8Array, offset: number) => field(bytes, offset, 4).getUint32(0, true)

export function writeInt16LE(bytes: Uint8Array, offset: number, value: number): void {
  assertIntegerInRange('value', value, -0x8000, 0x7fff)
  field(bytes, offset, 2).setInt16(0, value, true)
}

export function writeUint16LE(bytes: Uint8Array, offset: number, value: number): void {
  assertUint16('value', value)
  field(bytes, offset, 2).setUint16(0, value, true)
}

export function writeUint32LE(bytes: Uint8Array, offset: number, value: number): void {
  assertUint32('value', value)
  field(bytes, offset, 4).setUint32(0, value, true)
}

/** The bytes of a field, for messages that are put together piece by piece. */
export const packUint16LE = (value: number) => [value & 0xff, (value >> 8) & 0xff]

export const packUint32LE = (value: number) => [...packUint16LE(value), ...packUint16LE(value >>> 16)]

function field(bytes: Uint8Array, offset: number, width: number): DataView {
  if (!Number.isInteger(offset) || offset < 0 || offset + width > bytes.length) {
    throw new RangeError('Byte range is outside the supplied buffer')
  }
  return new DataView(bytes.buffer, bytes.byteOffset + offset, width)
}
