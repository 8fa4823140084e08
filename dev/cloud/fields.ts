// Reads the bodies of requests, with the readers that the app's own contract with the cloud is made of.

import { readList, readNullable, readOneOf, readVisibleText } from '../../src/domain/controller/fields'
import type { PlainRecord } from '../../src/domain/plain-values'
import { Refusal } from './refusal'

export {
  controllerBusinessId as uuid,
  readBoolean as flag,
  readCount as count,
  readDistinctIds as distinctIds,
  readName as name,
  readRecord as record,
  readRevision as revision,
  readText as anyText,
  readVisibleText as text,
  wholeNumber,
} from '../../src/domain/controller/fields'

type Reader<Value> = (value: unknown) => Value
export type Shape = Record<string, Reader<unknown>>
type Fields<Given extends Shape> = { [Name in keyof Given]: ReturnType<Given[Name]> }

/** Takes the fields of the shape and no others. */
export function readFields<Given extends Shape>(body: PlainRecord, shape: Given): Fields<Given> {
  const surplus = Object.keys(body).filter((name) => !Object.hasOwn(shape, name))
  if (surplus.length > 0) throw new Refusal(400, 'bad_request', `Unexpected: ${surplus.join(', ')}`)
  const fields = Object.entries(shape).map(([name, read]) => [name, readField(name, read, body[name])])
  return Object.fromEntries(fields)
}

export const optional =
  <Value>(read: Reader<Value>) =>
  (value: unknown) =>
    value === undefined ? undefined : read(value)

export const nullable =
  <Value>(read: Reader<Value>) =>
  (value: unknown) =>
    readNullable(value, read)

export const textList = (value: unknown) => readList(value, readVisibleText)

export const anything: Reader<unknown> = (value) => value

export const oneOf =
  <const Option extends string | boolean>(...options: Option[]): Reader<Option> =>
  (value) =>
    readOneOf(value, options)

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
