// Readers for values that nobody has checked yet. Each gives the accepted value or throws the refusal of its room.

import { isNumberWithin, isOneOf, isPlainRecord, isWholeNumberWithin, type PlainRecord } from './plain-values'

export type Demand = (claim: boolean) => asserts claim

export function createReaders(refusal: () => Error) {
  const demand: Demand = (claim) => {
    if (!claim) throw refusal()
  }

  function demandDistinct(values: readonly unknown[]): void {
    demand(new Set(values).size === values.length)
  }

  function readRecord(value: unknown): PlainRecord {
    demand(isPlainRecord(value))
    return value
  }

  function readList<Item>(value: unknown, readItem: (item: unknown, index: number) => Item): Item[] {
    demand(Array.isArray(value))
    return Array.from(value, readItem)
  }

  /** Null stays null; a missing member doesn't pass. */
  function readNullable<Value>(value: unknown, read: (value: unknown) => Value): Value | null {
    return value === null ? null : read(value)
  }

  function readOneOf<const Option extends string | boolean>(
    value: unknown,
    options: readonly Option[],
  ): Option {
    demand(isOneOf(value, options))
    return value
  }

  function readBoolean(value: unknown): boolean {
    demand(typeof value === 'boolean')
    return value
  }

  function readNumber(value: unknown, min: number, max: number): number {
    demand(isNumberWithin(value, min, max))
    return value
  }

  /** Makes a reader for whole numbers of this range. */
  function wholeNumber(min: number, max = Number.MAX_SAFE_INTEGER) {
    return (value: unknown): number => {
      demand(isWholeNumberWithin(value, min, max))
      return value
    }
  }

  function readText(value: unknown): string {
    demand(typeof value === 'string')
    return value
  }

  /** Text with at least one character, if only a blank. */
  function readFilledText(value: unknown): string {
    const text = readText(value)
    demand(text !== '')
    return text
  }

  return {
    demand,
    demandDistinct,
    readRecord,
    readList,
    readNullable,
    readOneOf,
    readBoolean,
    readNumber,
    wholeNumber,
    readCount: wholeNumber(0),
    readRevision: wholeNumber(1),
    readText,
    readFilledText,
  }
}
