// Readers for answers in which members may be missing, or must agree with each other or with the request.

import { isWholeNumberWithin, type PlainRecord } from '../domain/plain-values'
import { asList, unexpectedAnswer } from './answer'

export function demand(claim: boolean): asserts claim {
  if (!claim) throw unexpectedAnswer()
}

export function demandDistinct(values: readonly unknown[]): void {
  demand(new Set(values).size === values.length)
}

/** Makes a reader for whole numbers of this range. */
export function wholeNumber(min: number, max = Number.MAX_SAFE_INTEGER) {
  return (value: unknown): number => {
    demand(isWholeNumberWithin(value, min, max))
    return value
  }
}

export const asRevision = wholeNumber(1)

/** A missing member counts as null. */
export function orNothing<Value>(value: unknown, read: (value: unknown) => Value): Value | null {
  return value === undefined || value === null ? null : read(value)
}

/** A member that the result has only where the answer has it. */
export function ifPresent<Name extends string, Value>(
  answer: PlainRecord,
  name: Name,
  read: (value: unknown) => Value,
): { [Key in Name]?: Value } {
  const value = answer[name]
  return value === undefined ? {} : ({ [name]: read(value) } as { [Key in Name]: Value })
}

/** Records of this yard only, and each of them once. */
export function asYardRecords<Item extends { id: string; yardId: string }>(
  answer: unknown,
  yardId: string,
  read: (item: unknown) => Item,
): Item[] {
  const items = asList(answer).map((item) => read(item))
  demand(items.every((item) => item.yardId === yardId))
  demandDistinct(items.map(({ id }) => id))
  return items
}
