// How far a yard's location and time zone have reached one of its devices.

import { isNumberWithin, isOneOf, isPlainRecord, type PlainRecord } from './plain-values'

/**
 * These lists serve twice: the types are derived from them, and the parser checks incoming
 * statuses against them.
 */
const fieldStatuses = ['pending', 'in_sync', 'blocked', 'unknown', 'superseded', 'retired'] as const
const overallStatuses = [...fieldStatuses, 'not_configured', 'partial_failed'] as const

type YardLocationFieldStatus = (typeof fieldStatuses)[number]
export type YardLocationSyncStatus = (typeof overallStatuses)[number]

export type YardLocationField<Value> = {
  value: Value
  status: YardLocationFieldStatus
  errorCode: string | null
}

export type YardLocationSync = {
  operationId: string | null
  status: YardLocationSyncStatus
  fields: {
    countryCode?: YardLocationField<'CN'>
    longitude?: YardLocationField<number | null>
    latitude?: YardLocationField<number | null>
    timeZone?: YardLocationField<string>
  }
  errorCode: string | null
  /** Whether delivering again may help. */
  retryable: boolean
}

type YardLocationFieldName = keyof YardLocationSync['fields']

/**
 * A name added here also needs a rule in acceptsValue, and every delivery without that field then
 * counts as 'unknown'.
 */
export const yardLocationFields: readonly YardLocationFieldName[] = Object.freeze([
  'countryCode',
  'longitude',
  'latitude',
  'timeZone',
] as const)

const acceptsValue: Record<YardLocationFieldName, (value: unknown) => boolean> = {
  countryCode: (value) => value === 'CN',
  longitude: (value) => value === null || isNumberWithin(value, -180, 180),
  latitude: (value) => value === null || isNumberWithin(value, -90, 90),
  timeZone: (value) => typeof value === 'string',
}

/**
 * Throws on a malformed record. The status is worked out anew from the fields, so a record that
 * says 'in_sync' while its time zone is 'pending' comes back as 'pending'.
 */
export function parseYardLocationSync(value: unknown): YardLocationSync {
  if (!isSyncRecord(value)) throw new Error('Invalid installation result')
  const { operationId, status, errorCode, retryable } = value
  // One bad field throws and so refuses the whole record; a missing field passes and shows in the
  // status.
  const fields: YardLocationSync['fields'] = Object.fromEntries(Object.entries(value.fields).map(readField))
  return {
    operationId,
    status: yardLocationSyncStatus({ status, fields }),
    fields,
    errorCode,
    retryable,
  }
}

/** The state of the whole delivery: what the four fields say, unless the delivery itself has come to an end. */
export function yardLocationSyncStatus({
  status,
  fields,
}: Pick<YardLocationSync, 'status' | 'fields'>): YardLocationSyncStatus {
  // Comes before the look at the fields, as an ended delivery may arrive without them.
  if (status === 'not_configured' || status === 'retired' || status === 'superseded') return status

  const statuses = yardLocationFields.map((name) => fields[name]?.status)
  // A missing field outweighs the statuses of the others, even a retired one.
  if (statuses.includes(undefined)) return 'unknown'
  if (statuses.includes('retired')) return 'retired'
  if (statuses.includes('superseded')) return 'superseded'
  if (statuses.every((each) => each === 'in_sync')) return 'in_sync'
  if (statuses.every((each) => each === 'blocked')) return 'blocked'
  // All four blocked has been answered above, so at least one field fared differently: two in
  // sync, one blocked and one pending give 'partial_failed'.
  if (statuses.includes('blocked')) return 'partial_failed'
  // What is left is a mix of 'in_sync', 'pending' and 'unknown' with at least one field not in
  // sync.
  return statuses.includes('unknown') ? 'unknown' : 'pending'
}

function isSyncRecord(value: unknown): value is Omit<YardLocationSync, 'fields'> & { fields: PlainRecord } {
  return (
    isPlainRecord(value) &&
    isNullableText(value.operationId) &&
    value.operationId !== '' &&
    isOneOf(value.status, overallStatuses) &&
    typeof value.retryable === 'boolean' &&
    isNullableText(value.errorCode) &&
    isPlainRecord(value.fields)
  )
}

/**
 * The name is checked first because acceptsValue has no rule for a strange one. The result is
 * built from three named parts, which drops whatever else the field carried.
 */
function readField([name, field]: [string, unknown]): [string, YardLocationField<unknown>] {
  if (
    !isOneOf(name, yardLocationFields) ||
    !isPlainRecord(field) ||
    !isOneOf(field.status, fieldStatuses) ||
    !isNullableText(field.errorCode) ||
    !acceptsValue[name](field.value)
  ) {
    throw new Error('Invalid installation field')
  }
  return [name, { value: field.value, status: field.status, errorCode: field.errorCode }]
}

function isNullableText(value: unknown): value is string | null {
  return value === null || typeof value === 'string'
}
