// What every record about multi-channel controllers is read with: each reader gives the accepted value or throws.

import { createReaders, type Demand, type Fields } from '../readers'

/** Requests and answers are refused with the same error. */
export class ControllerContractError extends Error {
  readonly code = 'bad_request'

  constructor() {
    super('Invalid controller request')
  }
}

const readers = createReaders(() => new ControllerContractError())

export const {
  asBoolean,
  asCount,
  asDateTime,
  asRecord,
  asRevision,
  asString,
  asUuid,
  checked,
  demandDistinct,
  dictionaryOf,
  distinctListOf,
  exactRecordOf,
  ifPresent,
  listOf,
  numberWithin,
  oneOf,
  orNothing,
  orNull,
  passing,
  recordOf,
  variantOf,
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

/** Meter readings and system times outgrow a double, so they travel as decimal texts. */
export const decimalInteger = (min: bigint, max: bigint) =>
  checked(asString, (text) => {
    if (text.length > 21 || !/^(0|-?[1-9]\d*)$/.test(text)) return false
    const amount = BigInt(text)
    return amount >= min && amount <= max
  })

export const asVisibleText = checked(asString, (text) => text.trim() !== '')

const asTrimmedText = (value: unknown) => asString(value).trim()

/** The name that a user gives a device or a lamp group. */
export const asName = checked(asTrimmedText, (name) => name.length >= 1 && name.length <= 100)

export const asHash = checked(asString, (text) => /^[0-9a-f]{32}$/.test(text))

export const asThingId = checked(
  asString,
  (text) => text === text.trim() && text.length >= 1 && text.length <= 200 && !hasControlCharacter(text),
)

export const canonicalControllerSerialNumber = checked(
  asTrimmedText,
  (text) => text.length >= 1 && text.length <= 128 && !hasControlCharacter(text),
)

export const asDistinctIds = distinctListOf(asUuid)

/** Who asks what of whom; the request id is the sender's and stays the same for every retry. */
export const requestIdentity = {
  yardId: asUuid,
  controllerId: asUuid,
  requestId: asUuid,
}

export type ControllerRequestIdentity = Fields<typeof requestIdentity>

function hasControlCharacter(text: string): boolean {
  return Array.from(text).some((character) => character < ' ' || character === '\x7f')
}
