/*
 * Checks how light schedules travel in both their forms, calendar and weekly. Each test lets
 * `cloudAnswering` reply with a prepared answer, makes a call, and compares the result or the
 * error, often together with the recorded request bodies. The fixtures at the top are good
 * answers, and the tables of refused cases spread one change at a time over them. Calendar
 * schedules are held to the full domain rules, weekly ones mostly to their shape.
 */
import { expect, test } from 'vitest'
import type { LightCalendarSchedule } from '../../domain'
import { cloudAnswering } from '../cloud-answering.fixture'
import { createLightCloudApi } from './light-cloud'

const strip = { yardId: 'yard-1', deviceId: 'strip-1', requestId: 'r' }
const scheduleId = '00000000-0000-4000-8000-000000000001'
/**
 * Has to equal the domain's `lightStripCalendarRevision`, which the code under test adds to
 * calendar requests.
 */
const contractRevision = 'garden-strip-calendar-2'
const invalid = new Error('light-schedule-v1 returned an invalid response')

const evening = { id: 'on', time: { type: 'clock', hour: 20, minute: 0 }, state: { power: 'on' } } as const
const calendar: LightCalendarSchedule & { id: string } = {
  schemaVersion: 2,
  id: scheduleId,
  name: 'Evening',
  enabled: true,
  repeat: { type: 'daily' },
  transitions: [evening],
}
/**
 * Shows how little is asked of these members: a revision may be negative, and the observation
 * times are plain text, so 'yesterday' passes.
 */
const sync = {
  status: 'in_sync',
  desiredRevision: -3,
  configurationVersion: null,
  reportedScheduleTableObservedAt: 'yesterday',
  reportedConfigVersionsObservedAt: null,
}
const mutation = {
  scheduleId,
  status: 'pending',
  desiredRevision: 4,
  configurationVersion: null,
  revision: 2,
}

test('calendar schedules are listed with what the user may do with them', async () => {
  // `errorCode` is null here and missing in the outer `sync`; both are accepted.
  const schedules = [{ schedule: calendar, sync: { ...sync, errorCode: null } }]
  const capabilities = { canEdit: true, canUseSolar: false }
  const { light, requests } = await cloudAnswering({ schedules, sync, capabilities })
  // The caller's 'older' must lose: the body below carries the current contract revision.
  const request = { ...strip, contractRevision: 'older' }

  // `blockingReason` was missing in the answer and comes out as null.
  expect(await light.calendarSchedules.list(request)).toEqual({
    schedules,
    sync,
    capabilities: { ...capabilities, blockingReason: null },
  })
  expect(requests[0]).toMatchObject({ path: '/functions/v1/light-schedule-v1' })
  expect(requests[0]?.body).toEqual({ action: 'list', ...strip, contractRevision })
})

// `change` is spread last, so it replaces a good member of the answer. A single wrong schedule is
// enough to fail the whole list.
test.each([
  { capabilities: undefined },
  { capabilities: { canEdit: true, canUseSolar: true, blockingReason: '' } },
  { sync: { ...sync, status: 'failed' } },
  { sync: { ...sync, desiredRevision: 1.5 } },
  { sync: { ...sync, errorCode: '' } },
  { schedules: [{ schedule: { ...calendar, id: null }, sync }] },
  { schedules: [{ schedule: { ...calendar, owner: 'ana' }, sync }] },
])('a calendar list with %o is refused', async (change) => {
  const capabilities = { canEdit: true, canUseSolar: true }
  const { light } = await cloudAnswering({ schedules: [], sync, capabilities, ...change })
  await expect(light.calendarSchedules.list(strip)).rejects.toEqual(invalid)
})

test('calendar schedules are changed in the revision that the caller knows', async () => {
  const { light, requests } = await cloudAnswering(mutation)
  const { calendarSchedules } = light
  expect(await calendarSchedules.save({ ...strip, schedule: { ...calendar, id: null } })).toEqual(mutation)
  await calendarSchedules.setEnabled({ ...strip, scheduleId, enabled: false, expectedRevision: 2 })
  // An undefined revision counts as left out, so the expected body below has none.
  await calendarSchedules.remove({ ...strip, scheduleId, expectedRevision: undefined })
  expect(requests.map(({ body }) => body)).toEqual([
    { action: 'save', ...strip, schedule: { ...calendar, id: null }, contractRevision },
    { action: 'setEnabled', ...strip, scheduleId, enabled: false, expectedRevision: 2, contractRevision },
    { action: 'delete', ...strip, scheduleId, contractRevision },
  ])
})

test('a schedule that the strip could not run is never sent', async () => {
  const { light, requests } = await cloudAnswering(mutation)
  // Both transitions switch at 20:00 and differ in their id only, which the domain's validator
  // refuses before a request is made.
  const schedule = { ...calendar, transitions: [evening, { ...evening, id: 'same-time' }] }
  await expect(light.calendarSchedules.save({ ...strip, schedule })).rejects.toEqual(invalid)
  expect(requests).toEqual([])
})

test('a change without its table revision is refused', async () => {
  // The same answer fails as a change, where `desiredRevision` is required, and passes as a sync
  // result, where it may be null. The sync result also drops `scheduleId` and `revision`, which it
  // doesn't know.
  const { light } = await cloudAnswering({ ...mutation, desiredRevision: null })
  await expect(light.schedules.remove({ ...strip, scheduleId })).rejects.toEqual(invalid)
  expect(await light.schedules.sync(strip)).toEqual({
    status: 'pending',
    desiredRevision: null,
    configurationVersion: null,
  })
})

/**
 * Weekday 9 and hour 25 are meant to pass: the weekly reader asks for integers and sets no
 * calendar limits.
 */
const weekly = {
  id: 'weekly-1',
  name: 'Evening',
  enabled: true,
  repeat: { type: 'weekly', weekdays: [9] },
  transitions: [{ ...evening, time: { ...evening.time, hour: 25 } }],
}

test('weekly schedules travel without a contract revision', async () => {
  const { light, requests } = await cloudAnswering({
    schedules: [{ schedule: { ...weekly, owner: 'ana' }, sync }],
    sync,
  })
  // The weekly calls pick their members by name, so this `contractRevision` must not reach the
  // body.
  const request = { ...strip, contractRevision }
  // The unknown `owner` is dropped here, while in a calendar schedule it fails the list.
  expect(await light.schedules.list(request)).toEqual({ schedules: [{ schedule: weekly, sync }], sync })
  expect(requests[0]?.body).toEqual({ action: 'list', ...strip })
})

// Below the schedule itself unknown members aren't dropped but refused, as `until`, `note` and
// `second` show.
test.each([
  { repeat: { type: 'daily', weekdays: [1] } },
  { repeat: { ...weekly.repeat, until: 'May' } },
  { transitions: [{ ...evening, note: '' }] },
  { transitions: [{ ...evening, time: { ...evening.time, second: 0 } }] },
  { transitions: [{ ...evening, time: { ...evening.time, type: 'solar' } }] },
  { transitions: [{ ...evening, state: { power: 'dim' } }] },
  { name: '' },
])('a weekly schedule with %j is refused', async (change) => {
  const { light } = await cloudAnswering({ schedule: { ...weekly, ...change }, sync })
  await expect(light.schedules.get({ ...strip, scheduleId: 'weekly-1' })).rejects.toEqual(invalid)
})

// The invoker given here isn't used for schedules, so both forms end in the default that rejects.
test('without the schedule function every schedule call says so', async () => {
  const { schedules, calendarSchedules } = createLightCloudApi(async () => null)
  const notConfigured = new Error('light-schedule-v1 is not configured')
  await expect(schedules.list(strip)).rejects.toEqual(notConfigured)
  await expect(calendarSchedules.sync(strip)).rejects.toEqual(notConfigured)
})
