// Readers for values that nobody has checked yet. Each gives the accepted value or throws the refusal of its room.
// A record is described once, by the readers of its members: its type is what they give.
//
//   const asLamp = recordOf({ name: asText, areaId: orNull(asText) })
//   type Lamp = ReturnType<typeof asLamp>

import { isNumberWithin, isOneOf, isPlainRecord, isWholeNumberWithin, type PlainRecord } from './plain-values'
import { isDateTimeText, isUuidText } from './text-forms'

export type Demand = (claim: boolean) => asserts claim

export type Reader<Value> = (value: unknown) => Value

export type Shape = Record<string, Reader<unknown>>

/** What the readers of a shape give. Members read with `ifPresent` are optional. */
export type Fields<Given extends Shape> = {
  [Name in keyof Given as undefined extends ReturnType<Given[Name]> ? never : Name]: ReturnType<Given[Name]>
} & {
  [Name in keyof Given as undefined extends ReturnType<Given[Name]> ? Name : never]?: ReturnType<Given[Name]>
} extends infer Both
  ? { [Name in keyof Both]: Both[Name] }
  : never

/** Records of several kinds; the member `Name` tells which one it is. */
type Variants<Name extends string, Kinds extends Record<string, Shape>> = {
  [Kind in keyof Kinds]: Fields<{ [Key in Name]: Reader<Kind> } & Kinds[Kind]>
}[keyof Kinds] extends infer Each
  ? Each
  : never

/** `refusal` is told which member of a record was wrong, such as "items.macAddress". */
export function createReaders(refusal: (member?: string) => Error) {
  /** The refusals of these readers, with the way to the member. */
  const members = new WeakMap<object, string>()

  const demand: Demand = (claim) => {
    if (!claim) throw refusedAt()
  }

  function refusedAt(member?: string) {
    const error = refusal(member)
    members.set(error, member ?? '')
    return error
  }

  function inMember(name: string, failure: unknown) {
    const member = typeof failure === 'object' && failure !== null ? members.get(failure) : undefined
    if (member === undefined) return failure
    return refusedAt(member ? `${name}.${member}` : name)
  }

  function demandDistinct(values: readonly unknown[]): void {
    demand(areDistinct(values))
  }

  function asRecord(value: unknown): PlainRecord {
    demand(isPlainRecord(value))
    return value
  }

  /** Gives the members of the shape and drops all others. */
  function recordOf<Given extends Shape>(shape: Given): Reader<Fields<Given>> {
    const readers = Object.entries(shape).map(([name, read]) => ({ name, read }))
    return (value) => {
      const record = asRecord(value)
      // Made for a thousand devices at once: a copy of the shape has room for every member from the start.
      const fields: PlainRecord = { ...shape }
      readers.forEach(({ name, read }) => {
        try {
          fields[name] = read(record[name])
        } catch (failure) {
          throw inMember(name, failure)
        }
        if (fields[name] === undefined) delete fields[name]
      })
      return fields as Fields<Given>
    }
  }

  /** Refuses a record with any member beyond those of the shape. */
  function exactRecordOf<Given extends Shape>(shape: Given): Reader<Fields<Given>> {
    const read = recordOf(shape)
    return (value) => {
      const members = Object.entries(asRecord(value))
      demand(members.every(([name, member]) => Object.hasOwn(shape, name) && member !== undefined))
      return read(value)
    }
  }

  /** Exact records of several kinds, each with the members of its own shape beside the one that names the kind. */
  function variantOf<Name extends string, Kinds extends Record<string, Shape>>(
    name: Name,
    kinds: Kinds,
  ): Reader<Variants<Name, Kinds>> {
    const variants = new Map<unknown, Reader<unknown>>(
      Object.entries(kinds).map(([kind, shape]) => [kind, exactRecordOf({ [name]: oneOf(kind), ...shape })]),
    )
    return (value) => {
      const read = variants.get(asRecord(value)[name])
      demand(read !== undefined)
      return read(value) as Variants<Name, Kinds>
    }
  }

  function listOf<Item>(readItem: Reader<Item>): Reader<Item[]> {
    return (value) => {
      demand(Array.isArray(value))
      return value.map((item) => readItem(item))
    }
  }

  /** No two items may have the same identity. */
  function distinctListOf<Item>(
    readItem: Reader<Item>,
    identityOf: (item: Item) => unknown = (item) => item,
  ): Reader<Item[]> {
    return checked(listOf(readItem), (items) => areDistinct(items.map(identityOf)))
  }

  /** A record whose members have names that only the sender knows. */
  function dictionaryOf<Name extends string, Value>(
    readName: Reader<Name>,
    read: Reader<Value>,
  ): Reader<Record<Name, Value>> {
    return (value) => {
      const members = Object.entries(asRecord(value)).map(([name, member]) => [readName(name), read(member)])
      return Object.fromEntries(members)
    }
  }

  /** Null stays null; a missing member doesn't pass. */
  function orNull<Value>(read: Reader<Value>): Reader<Value | null> {
    return (value) => (value === null ? null : read(value))
  }

  /** A missing member counts as null. */
  function orNothing<Value>(read: Reader<Value>): Reader<Value | null> {
    return (value) => (value === null || value === undefined ? null : read(value))
  }

  /** A member that the record has only where it was given. */
  function ifPresent<Value>(read: Reader<Value>): Reader<Value | undefined> {
    return (value) => (value === undefined ? undefined : read(value))
  }

  function oneOf<const Option extends string | boolean | null>(
    ...options: readonly Option[]
  ): Reader<Option> {
    return (value) => {
      demand(isOneOf(value, options))
      return value
    }
  }

  /** Accepts what `read` accepts and the rule allows. */
  function checked<Value>(read: Reader<Value>, isAllowed: (value: Value) => boolean): Reader<Value> {
    return (value) => {
      const accepted = read(value)
      demand(isAllowed(accepted))
      return accepted
    }
  }

  /** Accepts what the guard tells apart. */
  function passing<Value>(guard: (value: unknown) => value is Value): Reader<Value> {
    return (value) => {
      demand(guard(value))
      return value
    }
  }

  function asBoolean(value: unknown): boolean {
    demand(typeof value === 'boolean')
    return value
  }

  function numberWithin(min: number, max: number): Reader<number> {
    return (value) => {
      demand(isNumberWithin(value, min, max))
      return value
    }
  }

  function wholeNumber(min: number, max = Number.MAX_SAFE_INTEGER): Reader<number> {
    return (value) => {
      demand(isWholeNumberWithin(value, min, max))
      return value
    }
  }

  function asString(value: unknown): string {
    demand(typeof value === 'string')
    return value
  }

  /** At least one character, if only a blank. */
  function asText(value: unknown): string {
    demand(typeof value === 'string' && value !== '')
    return value
  }

  return {
    demand,
    demandDistinct,
    asRecord,
    recordOf,
    exactRecordOf,
    variantOf,
    listOf,
    distinctListOf,
    dictionaryOf,
    orNull,
    orNothing,
    ifPresent,
    oneOf,
    checked,
    passing,
    asBoolean,
    numberWithin,
    wholeNumber,
    asCount: wholeNumber(0),
    asRevision: wholeNumber(1),
    asString,
    asUuid: passing(isUuidText),
    asDateTime: passing(isDateTimeText),
    asText,
  }
}

const areDistinct = (values: readonly unknown[]) => new Set(values).size === values.length
