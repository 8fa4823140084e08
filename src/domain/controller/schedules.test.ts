/*
 * Checks the schedule parsers from both sides: what the app sends and what the cloud answers. One
 * new and one stored schedule are the bases, and the tables replace single keys in them. Requests
 * are strict about unknown keys, while the outer levels of a snapshot drop them. Each side has one
 * error message, whatever was wrong, and the last test feeds spoiled values to both parsers to
 * hold them to it.
 */
import { expect, test } from 'vitest'
import { refusalsOfSpoiled } from '../spoiled.fixture'
import {
  parseControllerSchedule,
  parseControllerScheduleRequest,
  parseControllerScheduleSnapshot,
} from './schedules'

const id = (digit: string) => `${digit.repeat(8)}-0000-4000-8000-000000000000`
const morning = { id: 'on', time: { hour: 7, minute: 0 }, outputIds: ['1'], on: true }
/**
 * Both transitions share time and output and differ in id and direction. That is valid, as only
 * the ids have to be distinct. The id and revision are null together, which marks a schedule that
 * isn't stored yet.
 */
const schedule = {
  id: null,
  revision: null,
  name: 'Pond',
  enabled: true,
  weekdays: [1, 7],
  transitions: [morning, { ...morning, id: 'off', on: false }],
}
const stored = { ...schedule, id: id('1'), revision: 3 }

test('a schedule is stored trimmed and sorted', () => {
  const outputIds = ['3', '1']
  // The days and outputs arrive out of order and the name has spaces around it, so each kind of
  // tidying shows in the result.
  const given = { ...schedule, name: ' Pond ', weekdays: [7, 1, 3], transitions: [{ ...morning, outputIds }] }
  expect(parseControllerSchedule(given)).toEqual({
    ...schedule,
    weekdays: [1, 3, 7],
    transitions: [{ ...morning, outputIds: ['1', '3'] }],
  })
  // Sorting must work on copies. A form that passes its own arrays would otherwise see them
  // reordered.
  expect(given.weekdays).toEqual([7, 1, 3])
  expect(outputIds).toEqual(['3', '1'])
  // The leaf takes two UTF-16 units, so 32 of them give a length of 64. The table below refuses
  // 33, which make 66.
  expect(parseControllerSchedule({ ...schedule, name: '🌿'.repeat(32) }).name).toHaveLength(64)
})

/**
 * Replaces the whole list with one changed transition, so the refusal can't come from the other
 * one.
 */
const withTransition = (change: object) => ({ transitions: [{ ...morning, ...change }] })

// The first three rows break the pairing of id and revision: one set without the other, then a
// stored schedule with revision 0. Numbers and texts aren't converted either, so the weekday '1'
// and the output 1 both fail.
test.each([
  { id: id('1') },
  { revision: 1 },
  { id: id('1'), revision: 0 },
  { name: '  ' },
  { name: '🌿'.repeat(33) },
  { weekdays: [] },
  { weekdays: [1, 1] },
  { weekdays: [0] },
  { weekdays: [8] },
  { weekdays: [2.5] },
  { weekdays: ['1'] },
  { transitions: [] },
  { transitions: [morning, morning] },
  withTransition({ outputIds: [1] }),
  withTransition({ outputIds: ['4'] }),
  withTransition({ outputIds: ['1', '1'] }),
  withTransition({ outputIds: [] }),
  withTransition({ time: { hour: 24, minute: 0 } }),
  withTransition({ time: { hour: 7, minute: 60 } }),
  withTransition({ time: { hour: 7, minute: 0.5 } }),
  withTransition({ time: { hour: 7, minute: 0, second: 0 } }),
  withTransition({ id: 'a b' }),
  { note: null },
])('refuses a schedule with %j', (change) => {
  expect(() => parseControllerSchedule({ ...schedule, ...change })).toThrow(
    new Error('controller_schedule.invalid_request'),
  )
})

const ids = { yardId: id('a'), controllerId: id('b'), requestId: id('c') }
const setEnabled = { ...ids, operation: 'setEnabled', scheduleId: id('1'), revision: 3, enabled: false }

// Save takes a new schedule as well as a stored one. The other operations on a schedule name it by
// id and revision.
test.each([
  { ...ids, operation: 'list' },
  { ...ids, operation: 'getStatus' },
  { ...ids, operation: 'sync' },
  { ...ids, operation: 'save', schedule },
  { ...ids, operation: 'save', schedule: stored },
  setEnabled,
  { ...ids, operation: 'remove', scheduleId: id('1'), revision: 3 },
])('accepts the request %j', (request) => {
  expect(parseControllerScheduleRequest(request)).toEqual(request)
})

// The name toString exists on every plain object, so a careless lookup of the operation would find
// it. Turning setEnabled into remove leaves the key enabled behind, which remove doesn't know.
test.each([
  { ...ids, operation: 'list', schedule },
  { ...ids, operation: 'save' },
  { ...ids, operation: 'toString' },
  { ...ids, operation: 'list', requestId: 'again' },
  { ...setEnabled, enabled: undefined },
  { ...setEnabled, operation: 'remove' },
  null,
])('refuses the request %j', (request) => {
  expect(() => parseControllerScheduleRequest(request)).toThrow(
    new Error('controller_schedule.invalid_request'),
  )
})

/**
 * The version has 20 digits, more than a number can hold exactly, and must come back as the same
 * text.
 */
const sync = {
  status: 'failed',
  configurationVersion: '12345678901234567890',
  fields: { schedules: 'failed' },
  errorCode: null,
}
const snapshot = { yardId: id('a'), controllerId: id('b'), schedules: [stored], sync }

// One extra key sits in the snapshot and one in its sync part. Neither causes a refusal, so the
// cloud can add such keys without breaking the app.
test('a snapshot loses keys that nobody reads', () => {
  const answer = { ...snapshot, sync: { ...sync, attempts: 2 }, generatedAt: 1 }
  expect(parseControllerScheduleSnapshot(answer)).toEqual(snapshot)
})

// A snapshot holds stored schedules only, each id once. A version has no leading zero and isn't
// zero, and errorCode may be null but not undefined.
test.each([
  { schedules: [schedule] },
  { schedules: [stored, stored] },
  { schedules: [{ ...stored, name: '' }] },
  { sync: { ...sync, configurationVersion: '0' } },
  { sync: { ...sync, configurationVersion: '01' } },
  { sync: { ...sync, status: 'blocked' } },
  { sync: { ...sync, fields: { schedules: 'blocked' } } },
  { sync: { ...sync, errorCode: undefined } },
  { yardId: null },
])('refuses a snapshot with %j', (change) => {
  expect(() => parseControllerScheduleSnapshot({ ...snapshot, ...change })).toThrow(
    new Error('controller_schedule.invalid_response'),
  )
})

// A list with a single message means that no other error, such as a TypeError from reading a
// broken value, got through.
test('whatever a request or an answer holds, it is refused in one way', () => {
  const save = { ...ids, operation: 'save', schedule }
  expect(refusalsOfSpoiled(parseControllerScheduleRequest, save)).toEqual([
    'controller_schedule.invalid_request',
  ])
  expect(refusalsOfSpoiled(parseControllerScheduleSnapshot, snapshot)).toEqual([
    'controller_schedule.invalid_response',
  ])
})
