// What every answer of the backend passes on its way in. A strict reader gives the value back or ends the call.

import { isOneOf, isPlainRecord, isWholeNumber, type PlainRecord } from '../domain/plain-values'
import { CorvaneError, mapError } from './errors'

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

export function asRecord(value: unknown): PlainRecord {
  if (isPlainRecord(value)) return value
  throw unexpectedAnswer()
}

export function asList(value: unknown): unknown[] {
  if (Array.isArray(value)) return value
  throw unexpectedAnswer()
}

export function asString(value: unknown): string {
  if (typeof value === 'string') return value
  throw unexpectedAnswer()
}

/** Text with at least one character. */
export function asText(value: unknown): string {
  if (typeof value === 'string' && value) return value
  throw unexpectedAnswer()
}

export function asBoolean(value: unknown): boolean {
  if (typeof value === 'boolean') return value
  throw unexpectedAnswer()
}

/** A whole number from 0 up. */
export function asCount(value: unknown): number {
  if (isWholeNumber(value) && value >= 0) return value
  throw unexpectedAnswer()
}

export function asChoice<Choice extends string>(value: unknown, choices: readonly Choice[]): Choice {
  if (isOneOf(value, choices)) return value
  throw unexpectedAnswer()
}

/** Null stays null; a missing member doesn't pass. */
export function orNull<Value>(value: unknown, read: (value: unknown) => Value): Value | null {
  return value === null ? null : read(value)
}
