/*
 * Checks the words, the pending flag and the suggested action that groupUpdate derives from a set
 * of facts. Small builders make groups and controllers with just the fields that are read, and
 * `facts` is a settled starting point that each case changes. Further tests cover the cases
 * without any update and the full message of an offline controller.
 */
import { beforeAll, expect, test } from 'vitest'
import type { ControllerSnapshotGroup } from '../../../domain'
import { initI18nForTests, tx } from '../../../i18n'
import { type GroupUpdateFacts, groupUpdate, isGroupApplied } from './group-update'

// The expected texts below are the English ones, so the language has to be set before the first
// test.
beforeAll(() => initI18nForTests('en'))

type LampStatus = 'in_sync' | 'pending' | 'blocked'

/**
 * Null leaves the sync record out altogether, which isn't the same as a record without devices.
 * The lamps are numbered by position, and `change` comes last so that it can replace the blocked
 * reason.
 */
const group = (statuses: LampStatus[] | null, change: Partial<ControllerSnapshotGroup> = {}) =>
  ({
    id: 'trees',
    name: 'Trees',
    blockedReason: null,
    ...(statuses && {
      configurationSync: {
        devices: statuses.map((status, index) => ({ deviceId: `lamp-${index}`, status, errorCode: null })),
      },
    }),
    ...change,
  }) as ControllerSnapshotGroup

/**
 * Only lamp-0 has an endpoint, so lamp-1 always stands for a member that the controller no longer
 * lists. Null leaves out the snapshot, as before the first read.
 */
const controller = (groups: ControllerSnapshotGroup[] | null, online = 'online') =>
  ({
    online,
    endpoints: [{ id: 'lamp-0', name: 'Willow' }],
    ...(groups && { groupSnapshot: { revision: 1, groups } }),
  }) as GroupUpdateFacts['controller']

/**
 * Taken as it is, this gives null: both lamps are in sync and nothing blocks the group.
 */
const facts: GroupUpdateFacts = {
  controller: controller([group(['in_sync', 'in_sync'])]),
  role: 'owner',
  allowSync: true,
  isUnconfirmed: false,
  isTimedOut: false,
  isReadFailed: false,
  isSubmitting: false,
}
const waiting = controller([group(['pending', 'in_sync'])])
const blocked = controller([group(['blocked', 'in_sync'])])
/**
 * Here the group itself is blocked while its lamp is in sync, unlike `blocked`, where a lamp is.
 */
const unowned = controller([group(['in_sync'], { blockedReason: 'membership_ownership_required' })])
const moved = controller([group(['in_sync'], { blockedReason: 'membership_binding_changed' })])

// The columns are the name, the changed facts, the status, the pending flag and the action. A
// change that is being sent reads 'Updating' and still isn't pending, because it is unconfirmed.
// The 'nothing read' case needs a group id: without one a missing snapshot gives no update.
test.each<[string, Partial<GroupUpdateFacts>, string, boolean, string]>([
  ['waiting', { controller: waiting }, 'Updating', true, 'refresh'],
  ['waited long enough', { controller: waiting, isTimedOut: true }, 'Unconfirmed', false, 'resync'],
  ['blocked', { controller: blocked }, 'Update incomplete', false, 'resync'],
  ['blocked, for a guest', { controller: blocked, role: 'guest' }, 'Update incomplete', false, 'refresh'],
  [
    'blocked, in the editor',
    { controller: blocked, allowSync: false },
    'Update incomplete',
    false,
    'refresh',
  ],
  ['never set up', { controller: unowned }, 'Setup needed', false, 'setup'],
  ['never set up, for a member', { controller: unowned, role: 'user' }, 'Setup needed', false, 'refresh'],
  ['other lamps', { controller: moved }, 'Check members', false, 'refresh'],
  ['an open change', { isUnconfirmed: true, allowSync: false }, 'Unconfirmed', false, 'retry'],
  ['an open change being sent', { isUnconfirmed: true, isSubmitting: true }, 'Updating', false, 'retry'],
  ['unreadable', { controller: blocked, isReadFailed: true }, 'Unable to read', false, 'refresh'],
  ['no record', { controller: controller([group(null)]) }, 'Updating', true, 'refresh'],
  ['nothing read', { controller: controller(null), groupId: 'trees' }, 'Unable to read', true, 'refresh'],
])('%s', (_, change, status, pending, action) => {
  expect(groupUpdate({ ...facts, ...change }, tx)).toMatchObject({ status, pending, action })
})

test('confirmed groups need no words', () => {
  expect(groupUpdate(facts, tx)).toBeNull()
  // No group is named here, so the missing snapshot isn't reported.
  expect(groupUpdate({ ...facts, controller: controller(null) }, tx)).toBeNull()
  // The blocked lamp belongs to 'trees', which is out of view when 'others' is asked for.
  expect(groupUpdate({ ...facts, controller: blocked, groupId: 'others' }, tx)).toBeNull()
  expect([group(['in_sync']), group(['pending']), group(null)].map(isGroupApplied)).toEqual([
    true,
    false,
    false,
  ])
})

test('a controller that is away says so, and which lamps are missing', () => {
  const away = controller([group(['pending', 'blocked'])], 'offline')
  const update = groupUpdate({ ...facts, controller: away }, tx)
  expect(update).toMatchObject({ status: 'Device offline', pending: false })
  // The first two lines are the reason and the note on being offline. The hint to retry is there
  // even offline, since one lamp is blocked and an owner may sync.
  expect(update?.message.split('\n').slice(2)).toEqual([
    'Trees: 0/2 confirmed',
    'Willow: Synchronizing',
    expect.stringContaining('Previous group member: '),
    expect.stringContaining('Retry saved configuration'),
  ])
})
