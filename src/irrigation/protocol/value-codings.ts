// How the values of the fields are written. Numbers are little-endian.

import { isOneOf, isWholeNumberWithin } from '../../domain'
import { isWeekdayMask } from '../model/programs/program'

export type ValueCoding<Value> = {
  /** Fails on a value that has no place in the field. */
  encode(value: Value): Uint8Array
  /** Null for bytes that mean nothing here. */
  decode(bytes: Uint8Array): Value | null
}

type NumberCoding = ValueCoding<number> & { byteCount: number }

/** A negative minimum makes the number a signed one. */
export function wholeNumber(
  byteCount: number,
  { min = 0, max = 256 ** byteCount - 1 }: { min?: number; max?: number } = {},
): NumberCoding {
  return {
    byteCount,
    encode(value) {
      if (!isWholeNumberWithin(value, min, max)) throw new RangeError(`tidro_value_out_of_range:${value}`)
      // The array keeps the lowest eight bits of each.
      return Uint8Array.from({ length: byteCount }, (_, index) => Math.floor(value / 256 ** index))
    },
    decode(bytes) {
      if (bytes.length !== byteCount) return null
      const unsigned = bytes.reduceRight((sum, byte) => sum * 256 + byte, 0)
      const isNegative = min < 0 && unsigned >= 256 ** byteCount / 2
      const value = isNegative ? unsigned - 256 ** byteCount : unsigned
      return isWholeNumberWithin(value, min, max) ? value : null
    },
  }
}

/** Of any length when none is given. */
export function listOf(item: NumberCoding, length?: number): ValueCoding<number[]> {
  return {
    encode(values) {
      if (values.length !== (length ?? values.length)) throw new RangeError('tidro_list_length_invalid')
      return joinBytes(values.map(item.encode))
    },
    decode(bytes) {
      const values = piecesOf(bytes, item.byteCount).map(item.decode)
      const isComplete = values.length === (length ?? values.length)
      return isComplete && values.every((value) => value !== null) ? values : null
    },
  }
}

const byte = wholeNumber(1)

export const oneOf = <const Option extends number>(...options: Option[]) =>
  coded<Option, number>(byte, {
    toCode: (option) => (isOneOf(option, options) ? option : Number.NaN),
    fromCode: (code) => (isOneOf(code, options) ? code : null),
  })

export const flag = coded<boolean, 0 | 1>(oneOf(0, 1), {
  toCode: (isOn) => (isOn ? 1 : 0),
  fromCode: Boolean,
})

/** Seven characters "0" or "1", Monday first, as one byte with Monday in its lowest bit. */
export const weekdays = coded<string, number>(wholeNumber(1, { max: 127 }), {
  toCode: (days) => (isWeekdayMask(days) ? Number.parseInt(reversed(days), 2) : Number.NaN),
  fromCode: (bits) => reversed(bits.toString(2).padStart(7, '0')),
})

export const text: ValueCoding<string> = {
  encode: (value) => Uint8Array.from(value, (character) => character.charCodeAt(0)),
  decode: (bytes) => String.fromCharCode(...bytes),
}

export const rawBytes: ValueCoding<Uint8Array> = { encode: (bytes) => bytes, decode: (bytes) => bytes }

/** A value that stands for another one on the wire. */
function coded<Value, Code>(
  coding: ValueCoding<Code>,
  { toCode, fromCode }: { toCode: (value: Value) => Code; fromCode: (code: Code) => Value | null },
): ValueCoding<Value> {
  return {
    encode: (value) => coding.encode(toCode(value)),
    decode(bytes) {
      const code = coding.decode(bytes)
      return code === null ? null : fromCode(code)
    },
  }
}

const reversed = (characters: string) => [...characters].reverse().join('')

/** The last piece may be shorter. */
export const piecesOf = (bytes: Uint8Array, length: number): Uint8Array[] =>
  Array.from({ length: Math.ceil(bytes.length / length) }, (_, index) =>
    bytes.slice(index * length, (index + 1) * length),
  )

export const joinBytes = (pieces: readonly ArrayLike<number>[]): Uint8Array =>
  Uint8Array.from(pieces.flatMap((piece) => Array.from(piece)))
