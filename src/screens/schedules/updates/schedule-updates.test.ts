/*
 * Tests the two parts that work without React: which entries arise from a set of facts, and how
 * actions on them run. The first test changes one or two facts at a time and compares the entries
 * in short form, order included. The second drives the run store with fake dependencies that write
 * to a log, so it can check what ran, in which order, and what was left out. Visits matter there:
 * nothing runs before one begins, and failures go unreported after it ends.
 */
import { expect, test } from 'vitest'
import type { MultiChannelController } from '../../../cloud-control'
import type {
  ControllerScheduleSnapshot,
  ControllerScheduleSyncStatus,
  ScheduleDefinition,
} from '../../../domain'
import { scheduleOf, scheduleOfController, stripNamed } from '../../../state/schedules/schedules.fixture'
import { scheduleUpdateEntries, type UpdateFacts } from './update-entries'
import { createUpdateRuns } from './update-runs'

/**
 * The id doubles as the strip's and as the cloud schedule's, so one strip can have several copies
 * that differ in kind and status.
 */
const synced = (
  id: string,
  syncStatus: 'pending' | 'in_sync' | 'blocked',
  kind: ScheduleDefinition['kind'],
) =>
  scheduleOf(id, `${id} ${syncStatus}`, {
    kind,
    deliveryBinding: { route: 'cloud', scheduleId: id, syncStatus },
  })

const controller = (id: string, online: 'online' | 'offline' = 'online') =>
  ({ id, name: id, online }) as MultiChannelController

/**
 * Just the part that the entries read. Empty fields mean that no single field has failed, so the
 * status alone decides.
 */
const snapshot = (status: ControllerScheduleSyncStatus) =>
  ({ sync: { status, fields: {} } }) as unknown as ControllerScheduleSnapshot

/**
 * Each device stands for one case: 'pool' failed, 'gate' is offline, 'barn' and 'hedge' are in
 * sync and must not appear, 'patio' has one pending and one confirmed schedule, 'fence' is
 * blocked, and 'steps' has no schedule but can't be read.
 */
const facts: UpdateFacts = {
  kind: 'fixed-time',
  canEdit: true,
  observationExpired: false,
  schedules: [
    scheduleOfController('pool', 'pump'),
    synced('patio', 'pending', 'fixed-time'),
    synced('patio', 'in_sync', 'solar'),
    synced('fence', 'blocked', 'solar'),
    synced('hedge', 'in_sync', 'fixed-time'),
  ],
  busyKeys: new Set(),
  controllers: [controller('pool'), controller('gate', 'offline'), controller('barn')],
  controllerSchedules: {
    snapshots: new Map([
      ['pool', snapshot('failed')],
      ['gate', snapshot('pending')],
      ['barn', snapshot('in_sync')],
    ]),
    unreadIds: new Set(),
    loadingIds: new Set(),
    uncertainIds: new Set(),
    undoneIds: new Set(),
  },
  devices: ['patio', 'fence', 'hedge', 'steps'].map(stripNamed),
  cloudPresence: { patio: 'online', fence: 'online' },
  lightTables: {},
  lightReadErrors: { steps: 'unreadable' },
}

/**
 * 'patio null' means an entry that is listed but offers no action.
 */
const told = (change: Partial<UpdateFacts>) =>
  scheduleUpdateEntries({ ...facts, ...change }).map(({ deviceId, state }) => `${deviceId} ${state.action}`)

// 'patio' comes last while it is pending. It is listed by the sun too, although its solar schedule
// is in sync, because its status covers all its schedules. Once observation has expired it counts
// as needing the user and moves up to its place before 'steps'. A guest gets 'refresh' where
// others get 'sync'.
test.each<[string, Partial<UpdateFacts>, string[]]>([
  ['by time', {}, ['pool sync', 'gate refresh', 'steps refresh', 'patio null']],
  ['by the sun', { kind: 'solar' }, ['fence sync', 'steps refresh', 'patio null']],
  ['of state changes', { kind: 'state-change' }, []],
  ['of one strip', { target: { kind: 'device', id: 'patio' } }, ['patio null']],
  [
    'of one output',
    { target: { kind: 'endpoint', id: '1', parentDeviceId: 'pool' } as UpdateFacts['target'] },
    ['pool sync'],
  ],
  [
    'that nobody watches any more',
    { observationExpired: true },
    ['pool sync', 'gate refresh', 'patio refresh', 'steps refresh'],
  ],
  [
    'that were deleted, and that a strip still has',
    { schedules: [], lightTables: { fence: { syncStatus: 'blocked', kinds: ['fixed-time'] } } },
    ['pool sync', 'gate refresh', 'fence sync', 'steps refresh'],
  ],
  ['for a guest', { kind: 'solar', canEdit: false }, ['fence refresh', 'steps refresh', 'patio null']],
])('unconfirmed schedules %s', (_, change, entries) => {
  expect(told(change)).toEqual(entries)
})

// All three controllers have failed, but 'gate' is offline and so isn't part of the batch.
test('failed devices are retried all at once, and nothing else meanwhile', async () => {
  const entries = scheduleUpdateEntries({
    ...facts,
    controllers: [controller('pool'), controller('barn'), controller('gate', 'offline')],
    controllerSchedules: {
      ...facts.controllerSchedules,
      snapshots: new Map(['pool', 'barn', 'gate'].map((id) => [id, snapshot('failed')])),
    },
  })
  const log: string[] = []
  const reached: string[] = []
  const runs = createUpdateRuns({
    // The failure comes after a tick, so both devices are under way at once.
    async perform({ deviceId }, action) {
      log.push(`${deviceId} ${action}`)
      await Promise.resolve()
      if (deviceId === 'barn') throw new Error('offline')
    },
    readReach: async ({ deviceId }) => void reached.push(deviceId),
    watchAgain: () => void log.push('watched'),
    reportError: () => void log.push('reported'),
  })
  const { retryFailed, refreshAll } = runs.getState()

  // No visit has begun, so this must end without a single call.
  await retryFailed(entries)
  expect(log).toEqual([])

  const end = runs.beginVisit()
  // Not awaited on purpose: the batch marks itself as running before its first await, so the
  // refreshAll that follows finds every entry refused.
  const retried = retryFailed(entries)
  await refreshAll(entries)
  await retried
  // The devices are watched anew before each sync. There is no 'refresh' from refreshAll and no
  // 'reported' for 'barn', whose failure goes into the batch's result.
  expect(log).toEqual(['watched', 'pool sync', 'watched', 'barn sync'])
  // Reach is read after failure as well as success; sorting keeps the test free of which one
  // finishes first.
  expect(reached.sort()).toEqual(['barn', 'pool'])
  expect(runs.getState()).toMatchObject({ isRetryingAll: false, result: { submitted: 1, failed: 1 } })

  // One by one, a failure is told, but not to somebody who has left.
  const barn = entries.find(({ deviceId }) => deviceId === 'barn')
  if (!barn) throw new Error('the barn is in sync')
  await runs.getState().run(barn, 'sync')
  // Started but not awaited, so its key is busy at once and the visit can end while it runs.
  const unheard = runs.getState().run(barn, 'sync')
  expect(runs.getState().busyKeys).toEqual(new Set(['controller:barn']))
  end()
  await unheard
  // The first four lines belong to the batch. Of the two single runs the first is reported, the
  // second isn't, as its visit was over when it failed.
  expect(log.slice(4)).toEqual(['watched', 'barn sync', 'reported', 'watched', 'barn sync'])

  // A run that outlives its visit doesn't clear its own key, so it is the new visit that has to
  // empty busyKeys.
  runs.beginVisit()
  expect(runs.getState()).toMatchObject({ busyKeys: new Set(), result: null, sheet: { isOpen: false } })
})
