// Reads the bodies of requests, with the readers that the app's own contract with the cloud is made of.

import type { Fields, PlainRecord, Reader, Shape } from '../../src/domain'
import { asVisibleText, listOf } from '../../src/domain/controller/fields'
import { Refusal } from './refusal'

export type { Shape } from '../../src/domain'
export {
  asBoolean,
  asCount,
  asDistinctIds,
  asName,
  asRecord,
  asRevision,
  asString,
  asUuid,
  asVisibleText,
  ifPresent,
  oneOf,
  orNull,
  wholeNumber,
} from '../../src/domain/controller/fields'

/** Takes the fields of the shape and no others. */
export function readFields<Given extends Shape>(body: PlainRecord, shape: Given): Fields<Given> {
  const surplus = Object.keys(body).filter((name) => !Object.hasOwn(shape, name))
  if (surplus.length > 0) throw new Refusal(400, 'bad_request', `Unexpected: ${surplus.join(', ')}`)
  const fields = Object.entries(shape).map(([name, read]) => [name, readField(name, read, body[name])])
  return Object.fromEntries(fields) as Fields<Given>
}

export const asTextList = listOf(asVisibleText)

export const anything: Reader<unknown> = (value) => value

/** Runs one of the app's own checks; what it throws is told to the caller. */
export function check<Result>(read: () => Result): Result {
  try {
    return read()
  } catch (error) {
    if (error instanceof Refusal) throw error
    throw new Refusal(400, 'bad_request', error instanceof Error ? error.message : String(error))
  }
}

/** For the app's checks that answer with a problem instead of throwing it. */
export function refuse(problem: string | null) {
  if (problem !== null) throw new Refusal(400, problem)
}

function readField(name: string, read: Reader<unknown>, value: unknown) {
  try {
    return read(value)
  } catch (error) {
    if (error instanceof Refusal) throw error
    throw new Refusal(400, 'bad_request', `"${name}" is missing or wrong`)
  }
}
