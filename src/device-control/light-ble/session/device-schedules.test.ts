/*
 * Runs the schedule calls of a session against a simulated strip and compares what the strip
 * stores, what the session keeps and what was sent between them. Each test gets its own strip from
 * scheduledStrip, which adds two helpers for looking at the kept ids and at the latest request.
 * Time is faked, so an answer can be held back until the session has closed. The last test builds
 * a second session on the same transport, because it needs an id allocator with a database behind
 * it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  decodeQelBody,
  Qel,
  type QelSchedule,
  recipeTemplateForBuiltinSceneId,
} from '../../../light-protocol'
import { connectedStrip } from '../../../simulator/connected-strip.fixture'
import type { SimulatedLightStripOptions } from '../../../simulator/light-strip/light-strip'
import { openTestDatabase } from '../../../storage/database.fixture'
import { LightScheduleIdAllocator } from '../schedule-id-allocator'
import { createLightStripSession } from './light-strip-session-controller'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

/**
 * A missing recipe fails here while the file loads, and not later inside some test.
 */
const recipe = recipeTemplateForBuiltinSceneId(216)?.recipe ?? expect.unreachable()

/**
 * The transitions take the schedule's id as their group, as the scenes stored with a schedule
 * must. The changes are spread last and win over the defaults.
 */
const evening = (id: number, changes: Partial<QelSchedule> = {}): QelSchedule => ({
  id,
  name: 'Evening',
  enabled: true,
  type: 'weekly',
  weekdayMask: 127,
  transitions: [
    { timeReference: 'sunset', minuteOfDay: 0, offsetMinutes: -10, groupId: id, sceneId: 1 },
    { timeReference: 'sunset', minuteOfDay: 0, offsetMinutes: 90, groupId: id, sceneId: 2 },
  ],
  ...changes,
})
/**
 * Scene ids 1 and 2 are the ones that the transitions of evening recall. The group is a parameter,
 * so that a test can give a wrong one.
 */
const scenes = (groupId: number) => [1, 2].map((sceneId) => ({ groupId, sceneId, recipe }))

async function scheduledStrip(options?: SimulatedLightStripOptions) {
  const garden = await connectedStrip(options)
  const { session, requests } = garden
  const ids = () => session.sessionSchedules.map(({ id }) => id)
  /** The clusters of the commands in the latest request. */
  const lastClusters = () =>
    decodeQelBody(requests.at(-1)?.payload ?? expect.unreachable()).entries.map(({ path }) => path.cluster)
  return { ...garden, ids, lastClusters }
}

test('a schedule is stored after the scenes that it recalls, in one request', async () => {
  const { strip, session, lastClusters, requests } = await scheduledStrip()
  const schedule = evening(3)
  await session.addQelSchedule(schedule, scenes(3))
  // Requests made while connecting aren't in this list, so the one counted here holds both scenes
  // and the schedule.
  expect(requests).toHaveLength(1)
  expect(lastClusters()).toEqual([Qel.scenes, Qel.scenes, Qel.universalSchedule])
  expect(strip.state.schedules).toEqual([schedule])
  // The session copied the schedule before sending it, so renaming the caller's object must not
  // reach the kept one.
  schedule.name = 'Changed by its owner'
  expect(session.sessionSchedules).toEqual([evening(3)])

  // No scenes are given this time, so the batch holds the schedule alone.
  await session.updateQelSchedule(evening(3, { name: 'Night' }))
  await session.toggleQelSchedule(3, false)
  expect(strip.state.schedules).toEqual([evening(3, { name: 'Night', enabled: false })])
  expect(session.sessionSchedules).toEqual(strip.state.schedules)
  strip.runSchedule(3)
  expect((await session.readScheduleState()).lastRunStatuses).toMatchObject([{ entryId: 3, status: 0 }])
  await session.removeQelSchedule(3)
  expect(session.sessionSchedules).toEqual([])
})

test('what the strip refuses isn’t kept', async () => {
  // With 79 scenes stored, two more and a schedule are too much for the strip, which answers with
  // status 24.
  const full = Array.from({ length: 79 }, (_, index) => ({ groupId: 1, sceneId: index + 1, recipe }))
  const { session, ids } = await scheduledStrip({ state: { scenes: full } })
  const version = session.scheduleReadVersion
  await expect(session.addQelSchedule(evening(3), scenes(3))).rejects.toThrow('qel_status_error:24')
  await expect(session.addQelSchedule(evening(3), scenes(4))).rejects.toThrow(
    'qel_schedule_scene_group_mismatch',
  )
  await expect(session.removeQelSchedule(9)).rejects.toThrow('qel_status_error:20')
  // An unchanged version shows that no refusal got as far as replacing the kept schedules.
  expect([ids(), session.scheduleReadVersion]).toEqual([[], version])
})

test('a table that was read while the schedules changed is dropped', async () => {
  const { strip, session, ids } = await scheduledStrip({ state: { schedules: [evening(7), evening(2)] } })
  const version = session.scheduleReadVersion
  // Both reads start from the same version. The first to finish keeps its table and raises the
  // version by one, so the second finds a different number from the one it noted and is dropped.
  // That is why the version ends at one more, not two.
  const [first, second] = await Promise.allSettled([session.readScheduleState(), session.readScheduleState()])
  expect(first).toMatchObject({ status: 'fulfilled', value: { entries: [{ id: 7 }, { id: 2 }] } })
  expect(second).toMatchObject({ reason: new Error('qel_schedule_changed_during_read') })
  expect([ids(), session.scheduleReadVersion]).toEqual([[7, 2], version + 1])

  strip.answerAfter(100)
  // The expectation is attached before the session closes, so the rejection already has a handler
  // when it comes. Advancing by 0 lets pending work run without reaching the 100 ms after which
  // the strip answers.
  const late = expect(session.readScheduleState()).rejects.toThrow('orvoble_session_closed')
  await vi.advanceTimersByTimeAsync(0)
  await session.close()
  await late
  expect(ids()).toEqual([])
  await expect(session.removeAllQelSchedules()).rejects.toThrow('light_schedule_unsupported')
})

test('a table with one id twice is refused', async () => {
  // Two entries with id 7 become one in a map keyed by id, and the sizes 1 and 2 give the twin
  // away.
  const { session } = await scheduledStrip({ state: { schedules: [evening(7), evening(7)] } })
  await expect(session.readScheduleState()).rejects.toThrow('qel_duplicate_schedule_id')
})

test('a new id is higher than those on the strip and those given before', async () => {
  const database = await openTestDatabase()
  const { session } = await scheduledStrip()
  const scheduleIds = new LightScheduleIdAllocator(async () => database)
  // This session shares the transport but has its own state, so it must negotiate and initialise
  // before it can do schedules.
  const own = createLightStripSession(session.transport, () => 'Europe/Madrid', { scheduleIds })
  await own.negotiate()
  await own.initialize()
  expect(await own.allocateScheduleId()).toBe(1)
  await own.addQelSchedule(evening(9))
  // The highest kept id is 9, so both calls ask for at least 10. The schedules don't change in
  // between; it is the allocator that moves on to 11.
  expect([await own.allocateScheduleId(), await own.allocateScheduleId()]).toEqual([10, 11])
  await own.removeAllQelSchedules()
  // The table is empty again and the session asks for at least 1, yet ids given before aren't
  // given again.
  expect(await own.allocateScheduleId()).toBe(12)
})
