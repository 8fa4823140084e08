/*
 * Feeds parseYardLocationSync one valid record with single parts changed, and checks what it
 * keeps, which overall status it works out from the four fields, and which of its two errors it
 * throws.
 */
import { expect, test } from 'vitest'
import { parseYardLocationSync } from './yard-location-sync'

const delivered = { status: 'in_sync', errorCode: null }
/**
 * Each value sits at an edge that is still accepted: the largest longitude, an unset latitude, an
 * empty time zone.
 */
const fields = {
  countryCode: { value: 'CN', ...delivered },
  longitude: { value: 180, ...delivered },
  latitude: { value: null, ...delivered },
  timeZone: { value: '', ...delivered },
}
const sync = { operationId: null, status: 'in_sync', fields, errorCode: null, retryable: false }

test('keeps what it knows of the record', () => {
  // Unknown keys, here one inside a field and one beside the fields, are dropped without an error.
  const longitude = { ...fields.longitude, attempts: 3 }
  expect(parseYardLocationSync({ ...sync, fields: { ...fields, longitude }, extra: 1 })).toEqual(sync)
})

test.each([
  [['in_sync', 'in_sync', 'blocked', 'pending'], 'partial_failed'],
  [['in_sync', 'in_sync', 'in_sync', 'unknown'], 'unknown'],
  [['in_sync', 'in_sync', 'in_sync', 'pending'], 'pending'],
  [['blocked', 'blocked', 'blocked', 'blocked'], 'blocked'],
  [['blocked', 'superseded', 'retired', 'unknown'], 'retired'],
  [['blocked', 'superseded', 'in_sync', 'unknown'], 'superseded'],
])('fields that are %j come to %s', (statuses, overall) => {
  // Statuses are dealt out by position, in the order in which the fields are written above. The
  // record itself still says 'in_sync', so the result must come from the fields.
  const entries = Object.entries(fields).map(([name, field], index) => [
    name,
    { ...field, status: statuses[index] },
  ])
  expect(parseYardLocationSync({ ...sync, fields: Object.fromEntries(entries) }).status).toBe(overall)
})

test('a delivery that has ended stays so, and a missing field leaves it unknown', () => {
  const { timeZone: _, ...incomplete } = fields
  expect(parseYardLocationSync({ ...sync, status: 'retired' }).status).toBe('retired')
  // An ended delivery keeps its status even with no fields at all, whereas a delivery said to be
  // 'in_sync' turns 'unknown' when one is missing.
  expect(parseYardLocationSync({ ...sync, status: 'not_configured', fields: {} }).status).toBe(
    'not_configured',
  )
  expect(parseYardLocationSync({ ...sync, fields: incomplete }).status).toBe('unknown')
})

test.each([
  { operationId: '' },
  { errorCode: undefined },
  { status: 'failed' },
  { retryable: 0 },
  { fields: [] },
])('refuses a result with %o', (change) => {
  expect(() => parseYardLocationSync({ ...sync, ...change })).toThrow(
    new Error('Invalid installation result'),
  )
})

// 'partial_failed' is refused here because it describes a whole delivery, not a single field.
test.each([
  { countryCode: { ...fields.countryCode, value: null } },
  { longitude: { ...fields.longitude, value: 180.5 } },
  { latitude: { ...fields.latitude, value: -90.5 } },
  { timeZone: { value: 'UTC', status: 'in_sync' } },
  { timeZone: { ...fields.timeZone, status: 'partial_failed' } },
  { altitude: fields.latitude },
  { timeZone: null },
])('refuses the field %o', (change) => {
  expect(() => parseYardLocationSync({ ...sync, fields: { ...fields, ...change } })).toThrow(
    new Error('Invalid installation field'),
  )
})
