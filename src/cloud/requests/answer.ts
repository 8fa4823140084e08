// What every answer of the backend passes on its way in. A strict reader gives the value back or ends the call.

import type { PlainRecord } from '../../domain/plain-values'
import { createReaders, type Demand } from '../../domain/readers'
import { CorvaneError, mapError } from '../errors/errors'

type LibraryAnswer = { data: unknown; error: unknown; status?: number }

/** The data of an authentication, table or procedure call. */
export async function answerOf<Answer extends LibraryAnswer>(
  request: PromiseLike<Answer>,
): Promise<Answer['data']> {
  let answer: Answer
  try {
    answer = await request
  } catch (failure) {
    throw mapError(failure)
  }
  if (answer.error) throw mapError(answer.error, answer.status)
  return answer.data
}

/** Gives what `read` makes of an answer. Where it fails, the call ends with this family's own text. */
export function readAnswer<Result>(invalidText: string, read: () => Result): Result {
  try {
    return read()
  } catch (cause) {
    throw new CorvaneError('internal_error', invalidText, { cause })
  }
}

export function unexpectedAnswer(): CorvaneError {
  return new CorvaneError('internal_error', '服务端未返回预期数据')
}

const readers = createReaders(unexpectedAnswer)

export const {
  demandDistinct,
  readBoolean: asBoolean,
  readCount: asCount,
  readFilledText: asText,
  readNullable: orNull,
  readOneOf: asChoice,
  readRecord: asRecord,
  readRevision: asRevision,
  readText: asString,
  wholeNumber,
} = readers

export const demand: Demand = readers.demand

export const asList = (value: unknown): unknown[] => readers.readList(value, (item) => item)

/** A missing member counts as null. */
export function orNothing<Value>(value: unknown, read: (value: unknown) => Value): Value | null {
  return value === undefined ? null : orNull(value, read)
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
