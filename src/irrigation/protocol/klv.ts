// A frame carries fields: a key, a key id, the length of the value, the value. This is every field that the app
// knows, with the numbers and the writing of the wire. Nothing else depends on them.

import type { TidroProgram, TidroProgramParameters } from '../model/programs/program'
import type { TidroSettings } from '../model/settings'
import { flag, listOf, oneOf, rawBytes, text, type ValueCoding, weekdays, wholeNumber } from './value-codings'

/** What tells one kind of field from another. */
export type KlvIdentity = { key: number; keyId: number }

export type KlvField = KlvIdentity & { value: Uint8Array }

type KlvEntry<Value> = KlvIdentity & ValueCoding<Value>

/** A record that travels as one field for each member. */
type KlvTable<Row> = { readonly [Name in keyof Row]: KlvEntry<Row[Name]> }

const field = <Value>(key: number, keyId: number, coding: ValueCoding<Value>): KlvEntry<Value> => ({
  key,
  keyId,
  ...coding,
})

const percent = wholeNumber(1, { min: -99, max: 100 })
const seconds = wholeNumber(2)

export const KLV = {
  /** Only in answers. Without it, or with 0, all went well. */
  result: field(0x01, 0x01, wholeNumber(1)),

  siteState: field(0x02, 0x01, wholeNumber(1)),
  /** The site number, then 1 for open or 0 for closed. */
  siteOnOff: field(0x02, 0x02, listOf(wholeNumber(1), 2)),
  remainingTime: field(0x02, 0x03, listOf(seconds)),
  totalTime: field(0x02, 0x04, listOf(seconds)),
  battery: field(0x02, 0x05, wholeNumber(1)),
  soilState: field(0x02, 0x06, wholeNumber(1)),
  rainState: field(0x02, 0x07, flag),
  /** The first byte says what is wrong: 1 for a low battery, 2 for a critical one. */
  alert: field(0x02, 0x08, rawBytes),

  /** Only in answers: the day on which the controller took its program, counted from 1970. Intervals begin there. */
  programTakenOnDay: field(0x04, 0x0d, wholeNumber(2)),

  /** Any number of records. An empty field in a write deletes them all. */
  records: field(0x05, 0x01, rawBytes),
  /** Empty while none is set. */
  password: field(0x06, 0x01, text),
}

export const SETTINGS_KLV: KlvTable<TidroSettings> = {
  disabledSiteMask: field(0x03, 0x01, wholeNumber(1)),
  manualDurationsSeconds: field(0x03, 0x02, listOf(seconds)),
  standby: field(0x03, 0x03, flag),
  site1Mode: field(0x03, 0x04, oneOf(1, 2)),
  wiredRainSensorEnabled: field(0x03, 0x05, flag),
  soilSensorThreshold: field(0x03, 0x06, wholeNumber(1, { min: -1, max: 99 })),
  seasonAdjustmentMode: field(0x03, 0x07, oneOf(0, 1)),
  seasonAdjustmentAll: field(0x03, 0x08, percent),
  seasonAdjustmentMonths: field(0x03, 0x09, listOf(percent, 12)),
  ecOpenSeconds: field(0x03, 0x0a, seconds),
  ecCloseSeconds: field(0x03, 0x0b, seconds),
  deviceTimeSeconds: field(0x03, 0x0c, wholeNumber(4)),
  timezoneOffsetSeconds: field(0x03, 0x0d, wholeNumber(4, { min: -86_400, max: 86_400 })),
}

export type ProgramFields = Pick<TidroProgram, 'slot' | 'startTimesSeconds'> &
  TidroProgramParameters & {
    /** The participating sites, and in the same order how long each one waters. */
    siteNumbers: number[]
    siteSeconds: number[]
    /** Site 1 follows the other sites, whatever time it is given. */
    site1IsMaster: boolean
  }

export const PROGRAM_KLV: KlvTable<ProgramFields> = {
  slot: field(0x04, 0x01, oneOf(1, 2, 3, 4)),
  repeatMode: field(0x04, 0x02, oneOf(1, 2, 3)),
  weekdays: field(0x04, 0x03, weekdays),
  intervalDays: field(0x04, 0x04, wholeNumber(1)),
  evenOdd: field(0x04, 0x05, oneOf(1, 2)),
  skipDays: field(0x04, 0x06, weekdays),
  ecEnabled: field(0x04, 0x07, flag),
  seasonalAdjustmentEnabled: field(0x04, 0x08, flag),
  startTimesSeconds: field(0x04, 0x09, listOf(wholeNumber(3, { max: 86_399 }))),
  siteNumbers: field(0x04, 0x0a, listOf(wholeNumber(1, { min: 1 }))),
  siteSeconds: field(0x04, 0x0b, listOf(seconds)),
  site1IsMaster: field(0x04, 0x0c, flag),
}

export const fieldOf = <Value>({ key, keyId, encode }: KlvEntry<Value>, value: Value): KlvField => ({
  key,
  keyId,
  value: encode(value),
})

/** One field for each member that the row has. */
export const fieldsOf = <Row extends object>(table: KlvTable<Row>, row: Partial<Row>): KlvField[] =>
  namesOf(row as Row).map((name) => fieldOf(table[name], row[name] as Row[typeof name]))

type WithFields = { fields: readonly KlvField[] }

export const isSameField = (first: KlvIdentity, second: KlvIdentity) =>
  first.key === second.key && first.keyId === second.keyId

export const getKlvValues = ({ fields }: WithFields, wanted: KlvIdentity): Uint8Array[] =>
  fields.filter((field) => isSameField(field, wanted)).map(({ value }) => value)

/** Null when the field is missing or unreadable. */
export function readField<Value>(frame: WithFields, entry: KlvEntry<Value>): Value | null {
  const [value] = getKlvValues(frame, entry)
  return value ? entry.decode(value) : null
}

/** The members whose fields are there and readable. */
export function readFields<Row extends object>(frame: WithFields, table: KlvTable<Row>): Partial<Row> {
  const row: Partial<Row> = {}
  for (const name of namesOf(table)) {
    const value = readField(frame, table[name])
    if (value !== null) row[name] = value
  }
  return row
}

export const namesOf = <Row extends object>(row: Row) => Object.keys(row) as (keyof Row)[]
