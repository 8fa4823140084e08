// The strip's own table of schedules, which recall recipes stored on it. The session keeps a copy that changes only
// when the strip has confirmed a change or told the whole table.

import {
  type BuiltInRecipe,
  decodeQelScheduleRunStatus,
  decodeQelScheduleTable,
  Qel,
  type QelRequest,
  QelSceneCommand,
  type QelSchedule,
  type QelScheduleRunStatus,
  qelAddSchedule,
  qelRemoveAllSchedules,
  qelRemoveSchedule,
  qelScene,
  qelToggleSchedule,
  qelUpdateSchedule,
  requireQelScheduleSuccess,
  validateRecipeForActiveSegments,
} from '../../../light-protocol'
import { requireScheduleCapability, requireSnapshot } from './capability-guards'
import type { LightStripSession } from './light-strip-session'
import { invokeQel, invokeQelBatch, readQelAttributes } from './qel-requests'
import { requireSceneAdded } from './recipe-scenes'

/** Stored together with the schedule that recalls it, under the schedule's id as group. */
export type QelScheduleScene = { groupId: number; sceneId: number; recipe: BuiltInRecipe }

/**
 * The entries are the decoded objects themselves, while the session keeps copies, so a caller may
 * change them without touching what is kept.
 */
export type LightScheduleState = { entries: QelSchedule[]; lastRunStatuses: QelScheduleRunStatus[] }

/**
 * Once the transport is no longer current the list is empty, whatever the map still holds.
 * Otherwise the caller gets copies and can't alter the kept schedules through them.
 */
export const sessionSchedules = ({ transport, schedules }: LightStripSession): QelSchedule[] =>
  transport.isCurrent() ? [...schedules.values()].map(copyOf) : []

/**
 * Notes the epoch and the cache version before asking the strip, and compares both afterwards. A
 * table that passes replaces the kept one whole. Since that raises the version too, a read that
 * overlaps with another successful read fails as well, and the caller has to read again.
 */
export async function readScheduleState(session: LightStripSession): Promise<LightScheduleState> {
  requireScheduleCapability(session)
  const { epoch, scheduleCacheVersion } = session
  const { scheduleTable, lastRunStatus } = Qel
  const values = await readQelAttributes(session, Qel.universalSchedule, [scheduleTable, lastRunStatus])
  const entries = decodeQelScheduleTable(values[scheduleTable])
  const lastRunStatuses = decodeQelScheduleRunStatus(values[lastRunStatus])
  const schedules = new Map(entries.map((schedule) => [schedule.id, copyOf(schedule)]))
  // The map would silently drop a twin: entries with ids 7 and 7 leave a size of 1 against a
  // length of 2.
  if (schedules.size !== entries.length) throw new Error('qel_duplicate_schedule_id')
  session.assertCurrent(epoch)
  if (session.scheduleCacheVersion !== scheduleCacheVersion) {
    throw new Error('qel_schedule_changed_during_read')
  }
  keepSchedules(session, schedules)
  return { entries, lastRunStatuses }
}

/** An id that no other strip of this phone has. */
export async function allocateScheduleId(session: LightStripSession): Promise<number> {
  requireScheduleCapability(session)
  const { epoch, schedules, scheduleIds } = session
  // The 0 covers an empty table, where the spread gives no numbers and Math.max would return
  // -Infinity. Kept ids 7 and 2 ask for at least 8, an empty table for at least 1. Nothing is
  // reserved in the session, so two calls in a row may ask for the same minimum and rely on the
  // allocator to tell them apart.
  const id = await scheduleIds.allocate(Math.max(0, ...schedules.keys()) + 1)
  session.assertCurrent(epoch)
  return id
}

export const addQelSchedule = (
  session: LightStripSession,
  schedule: QelSchedule,
  scenes: readonly QelScheduleScene[] = [],
) => writeQelSchedule(session, schedule, scenes, qelAddSchedule)

export const updateQelSchedule = (
  session: LightStripSession,
  schedule: QelSchedule,
  scenes: readonly QelScheduleScene[] = [],
) => writeQelSchedule(session, schedule, scenes, qelUpdateSchedule)

/**
 * Adding and updating differ just in requestFor. Whatever can be checked here is checked before
 * sending, so a bad scene stops the whole batch.
 */
async function writeQelSchedule(
  session: LightStripSession,
  given: QelSchedule,
  scenes: readonly QelScheduleScene[],
  requestFor: (schedule: QelSchedule) => QelRequest,
): Promise<void> {
  requireScheduleCapability(session)
  const { epoch } = session
  // Copied before the first wait, so that what is sent and what is kept stay the same even if the
  // caller changes the given object meanwhile.
  const schedule = copyOf(given)
  const request = requestFor(schedule)
  const { activeLogicalSegments } = requireSnapshot(session)
  const sceneRequests = scenes.map((scene) => {
    // A schedule with id 3 can't bring a scene of group 4.
    if (scene.groupId !== schedule.id) throw new Error('qel_schedule_scene_group_mismatch')
    validateRecipeForActiveSegments(scene.recipe, activeLogicalSegments)
    return qelScene({ command: QelSceneCommand.add, ...scene })
  })

  // The scenes first, so that the schedule never recalls one that isn't there.
  const responses = await invokeQelBatch(session, [...sceneRequests, request])
  // This counts on one answer for each request, in the order sent. With two scenes, indexes 0 and
  // 1 find their scene, and index 2 finds none and is the schedule's answer. Any refusal throws
  // before the session keeps anything.
  for (const [index, response] of responses.entries()) {
    const scene = scenes[index]
    if (scene) requireSceneAdded(scene, response)
    else requireQelScheduleSuccess(request, response)
  }
  session.assertCurrent(epoch)
  // The map is read after the wait, so changes kept in the meantime aren't lost. A known id is
  // replaced in its place, a new one goes to the end.
  keepSchedules(session, new Map(session.schedules).set(schedule.id, schedule))
}

/**
 * An id that the strip doesn't know is refused there and throws before the kept schedules are
 * touched.
 */
export async function removeQelSchedule(session: LightStripSession, id: number): Promise<void> {
  await mutateQelSchedule(session, qelRemoveSchedule(id))
  const schedules = new Map(session.schedules)
  schedules.delete(id)
  keepSchedules(session, schedules)
}

export async function toggleQelSchedule(
  session: LightStripSession,
  id: number,
  enabled: boolean,
): Promise<void> {
  await mutateQelSchedule(session, qelToggleSchedule(id, enabled))
  const schedules = new Map(session.schedules)
  const schedule = schedules.get(id)
  // The strip may hold a schedule that this session has not read yet. It is switched there all the
  // same, and the copy simply goes on lacking it until the table is read.
  if (schedule) schedules.set(id, { ...schedule, enabled })
  keepSchedules(session, schedules)
}

export async function removeAllQelSchedules(session: LightStripSession): Promise<void> {
  await mutateQelSchedule(session, qelRemoveAllSchedules())
  keepSchedules(session, new Map())
}

/**
 * Returns once the strip has accepted the request and the session is still current. Callers change
 * their copy after this, never before.
 */
async function mutateQelSchedule(session: LightStripSession, request: QelRequest): Promise<void> {
  requireScheduleCapability(session)
  const { epoch } = session
  requireQelScheduleSuccess(request, await invokeQel(session, request))
  session.assertCurrent(epoch)
}

/**
 * Every change in this module goes through here. The raised version makes a read that began
 * earlier fail, where it would otherwise put an older table over a newer one.
 */
function keepSchedules(session: LightStripSession, schedules: Map<number, QelSchedule>): void {
  session.schedules = schedules
  session.scheduleCacheVersion += 1
}

/** The caller may go on changing the given one. */
const copyOf = (schedule: QelSchedule): QelSchedule => ({
  ...schedule,
  transitions: schedule.transitions.map((transition) => ({ ...transition })),
})
