// What every answer of the backend passes on its way in. A strict reader gives the value back or ends the call.

import { createReaders, type Demand, type Reader } from '../../domain'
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
    const details = cause instanceof CorvaneError ? cause.details : undefined
    throw new CorvaneError('internal_error', invalidText, { cause, details })
  }
}

/** With the member that was wrong, where one is known: the diagnostics tell it. */
export function unexpectedAnswer(details?: string): CorvaneError {
  return new CorvaneError('internal_error', '服务端未返回预期数据', { details })
}

const readers = createReaders(unexpectedAnswer)

export const {
  asBoolean,
  asCount,
  asDateTime,
  asRecord,
  asRevision,
  asString,
  asText,
  checked,
  demandDistinct,
  distinctListOf,
  exactRecordOf,
  ifPresent,
  listOf,
  oneOf,
  orNothing,
  orNull,
  passing,
  recordOf,
  wholeNumber,
} = readers

export const demand: Demand = readers.demand

/** Members that the app doesn't know stay in the record. */
export const withAllMembers =
  <Fields extends object>(read: Reader<Fields>): Reader<Fields> =>
  (answer) => ({ ...asRecord(answer), ...read(answer) })

/** Records of this yard only, and each of them once. */
export function asYardRecords<Item extends { id: string; yardId: string }>(
  answer: unknown,
  yardId: string,
  read: Reader<Item>,
): Item[] {
  const items = distinctListOf(read, ({ id }) => id)(answer)
  demand(items.every((item) => item.yardId === yardId))
  return items
}
