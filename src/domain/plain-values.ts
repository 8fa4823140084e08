// Small readers for values decoded from JSON that nobody has checked yet.

export type PlainRecord = Record<string, unknown>

export function isPlainRecord(value: unknown): value is PlainRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** A present null or undefined counts as present; an inherited member doesn't. */
export function hasOwnKey<Key extends PropertyKey>(record: object, key: Key): record is Record<Key, unknown> {
  return Object.hasOwn(record, key)
}

/** All required keys, perhaps some of the optional ones, and nothing else. */
export function hasExactKeys(
  record: object,
  required: readonly string[],
  optional: readonly string[] = [],
): boolean {
  return (
    required.every((key) => Object.hasOwn(record, key)) &&
    Object.keys(record).every((key) => required.includes(key) || optional.includes(key))
  )
}

/** Perhaps some of the allowed keys, and nothing else. */
export function hasOnlyKeys(record: object, allowed: readonly string[]): boolean {
  return Object.keys(record).every((key) => allowed.includes(key))
}

/** Whole and exact: beyond 2^53 - 1 neighbouring integers can't be told apart. */
export function isWholeNumber(value: unknown): value is number {
  return Number.isSafeInteger(value)
}

export function isWholeNumberWithin(value: unknown, min: number, max: number): value is number {
  return isWholeNumber(value) && value >= min && value <= max
}

export function isNumberWithin(value: unknown, min: number, max: number): value is number {
  return typeof value === 'number' && value >= min && value <= max
}

export function isOneOf<const Option>(value: unknown, options: readonly Option[]): value is Option {
  return (options as readonly unknown[]).includes(value)
}
