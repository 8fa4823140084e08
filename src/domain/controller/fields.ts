// What every record about multi-channel controllers is read with: each reader gives the accepted value or throws.

import { hasExactKeys, type PlainRecord } from '../plain-values'
import { createReaders, type Demand } from '../readers'
import { isDateTimeText, isUuidText } from '../text-forms'

/** Requests and answers are refused with the same error. */
export class ControllerContractError extends Error {
  readonly code = 'bad_request'

  constructor() {
    super('Invalid controller request')
  }
}

const readers = createReaders(() => new ControllerContractError())

export const {
  demandDistinct,
  readBoolean,
  readCount,
  readList,
  readNullable,
  readNumber,
  readOneOf,
  readRecord,
  readRevision,
  readText,
  wholeNumber,
} = readers

export const demand: Demand = readers.demand

/** Runs a check whose refusal is known to callers as another error. */
export function refusingWith<Result>(refusal: () => Error, check: () => Result): Result {
  try {
    return check()
  } catch (error) {
    throw error instanceof ControllerContractError ? refusal() : error
  }
}

export function readExactRecord<Key extends string>(
  value: unknown,
  keys: readonly Key[],
): Record<Key, unknown> {
  const record = readRecord(value)
  demand(hasExactKeys(record, keys))
  return record as Record<Key, unknown>
}

/** Meter readings and system times outgrow a double, so they travel as decimal texts. */
export function readDecimalInteger(value: unknown, min: bigint, max: bigint): string {
  const text = readText(value)
  demand(text.length <= 21 && /^(0|-?[1-9]\d*)$/.test(text))
  const amount = BigInt(text)
  demand(amount >= min && amount <= max)
  return text
}

export function readVisibleText(value: unknown): string {
  const text = readText(value)
  demand(text.trim() !== '')
  return text
}

/** The name that a user gives a device or a lamp group. */
export function readName(value: unknown): string {
  const name = readText(value).trim()
  demand(name.length >= 1 && name.length <= 100)
  return name
}

export function readDateTime(value: unknown): string {
  demand(isDateTimeText(value))
  return value
}

export function readHash(value: unknown): string {
  const text = readText(value)
  demand(/^[0-9a-f]{32}$/.test(text))
  return text
}

export function readThingId(value: unknown): string {
  const text = readText(value)
  demand(text === text.trim() && text.length >= 1 && text.length <= 200 && !hasControlCharacter(text))
  return text
}

export function canonicalControllerSerialNumber(value: unknown): string {
  const text = readText(value).trim()
  demand(text.length >= 1 && text.length <= 128 && !hasControlCharacter(text))
  return text
}

export function controllerBusinessId(value: unknown): string {
  demand(isUuidText(value))
  return value
}

/** Who asks what of whom; the request id is the sender's and stays the same for every retry. */
export type ControllerRequestIdentity = { yardId: string; controllerId: string; requestId: string }

export function readRequestIdentity({
  yardId,
  controllerId,
  requestId,
}: PlainRecord): ControllerRequestIdentity {
  return {
    yardId: controllerBusinessId(yardId),
    controllerId: controllerBusinessId(controllerId),
    requestId: controllerBusinessId(requestId),
  }
}

export function readDistinctIds(value: unknown): string[] {
  const ids = readList(value, controllerBusinessId)
  demandDistinct(ids)
  return ids
}

function hasControlCharacter(text: string): boolean {
  return Array.from(text).some((character) => character < ' ' || character === '\x7f')
}
