/*
 * Runs the group store against small hand-made neighbours and, in the last three tests, against
 * the garden fixture's local backend. A test names only the calls it expects; those it leaves out
 * reject through `neverAsked`, so a command that strays to the wrong kind of group shows up as a
 * failure. Each test presses a group, perhaps refreshes, and then reads `issues`, which stand for
 * what is still open.
 */
import { beforeAll, expect, test } from 'vitest'
import { createStore } from 'zustand'
import { ask, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { createRequestId } from '../../cloud'
import type { CloudRunItemStatus } from '../../domain'
import { initI18nForTests } from '../../i18n'
import { later, signedIn } from '../active-workspace.fixture'
import type { AppLightGroupRun } from '../unified-groups'
import { createGroupExecutionsStore, type GroupExecutionsDependencies } from './group-executions-store'
import { groupExecutionFeedback } from './group-run-result'
import { neverAsked, openLampGroup } from './lamp-group.fixture'
import { silentStrips } from './silent-strips.fixture'

beforeAll(() => initI18nForTests('en'))

const { yardId, stripIds, controllerId, lampIds } = seeded
const fence = { id: 'fence', name: 'Fence', yardId }

type Neighbours = {
  [Name in 'devices' | 'unifiedGroups' | 'controllers']: Partial<
    ReturnType<GroupExecutionsDependencies[Name]['getState']>
  >
}

/**
 * What a test passes in comes last in each spread and so wins over the defaults. The actions are
 * lifted out of the state for short calls. The issues have to be read through `groups.getState()`
 * each time, because the copy spread in here stays as it was at the start.
 */
function openGroups({ devices, unifiedGroups, controllers }: Partial<Neighbours>, account = signedIn()) {
  const groups = createGroupExecutionsStore({
    account,
    devices: createStore(() => ({
      ...silentStrips,
      executeLightGroupPower: neverAsked,
      getLightGroupStatus: neverAsked,
      ...devices,
    })),
    unifiedGroups: createStore(() => ({ control: neverAsked, refreshRun: neverAsked, ...unifiedGroups })),
    controllers: createStore(() => ({
      find: () => null,
      isMutating: () => false,
      refreshDetail: neverAsked,
      setGroup: neverAsked,
      ...controllers,
    })),
  })
  groups.start()
  return { groups, account, ...groups.getState() }
}

/**
 * Strip ids follow the position, so the second status belongs to `strip-1`. With a `runRequestId`
 * on each member, the store takes the run for one that the cloud knows and can be asked about.
 */
const members = (...statuses: CloudRunItemStatus[]) =>
  statuses.map((status, index) => ({
    deviceId: `strip-${index}`,
    name: `Strip ${index}`,
    status,
    errorCode: null,
    route: 'cloud' as const,
    runRequestId: 'run',
  }))

// The refresh finds nobody to ask, as `getLightGroupStatus` rejects here, so an open run counts as
// unchanged while a finished one counts for nothing. In the row with `pending` and `not_sent`, the
// second strip's failure comes first, since issues that may still settle by themselves are sorted
// to the end. An empty answer has no strip to blame, so the group itself is listed under its run's
// key.
test.each<{ statuses: CloudRunItemStatus[]; variant: string; issues: object[] }>([
  { statuses: ['executed', 'executed'], variant: 'success', issues: [] },
  { statuses: ['accepted', 'executed'], variant: 'info', issues: [{ key: 'device:strip-0', pending: true }] },
  {
    statuses: ['executed', 'ambiguous'],
    variant: 'warning',
    issues: [{ status: 'ambiguous', pending: false }],
  },
  {
    statuses: ['pending', 'not_sent'],
    variant: 'error',
    issues: [{ status: 'failed' }, { status: 'pending' }],
  },
  { statuses: [], variant: 'warning', issues: [{ key: 'strip:fence', kind: 'group', status: 'ambiguous' }] },
])('strips that answer $statuses are told as $variant', async ({ statuses, variant, issues }) => {
  const { groups, strip, refresh } = openGroups({
    devices: { executeLightGroupPower: async () => members(...statuses) },
  })
  expect(groupExecutionFeedback(await strip(fence, true)).variant).toBe(variant)
  await refresh()
  expect(groups.getState()).toMatchObject({ issues, refreshUnchanged: issues.length > 0 ? 1 : 0 })
})

// Expiry changes only what was still open: `executed` stays as it is, whereas `accepted` becomes
// `ambiguous`, since the cloud won't tell any more what came of it. The issue then no longer
// counts as pending.
test('nobody waits for strips of a run that the cloud has given up', async () => {
  const { groups, strip, refresh } = openGroups({
    devices: {
      executeLightGroupPower: async () => members('executed', 'accepted'),
      getLightGroupStatus: async () =>
        members('executed', 'accepted').map((member) => ({ ...member, isExpired: true })),
    },
  })
  await strip(fence, true)
  expect(groups.getState().issues).toMatchObject([{ key: 'device:strip-1', pending: true }])
  await refresh()
  expect(groups.getState().issues).toMatchObject([{ status: 'ambiguous', pending: false }])
})

test('a group runs once at a time, and one that never began leaves nothing behind', async () => {
  const first = later<ReturnType<typeof members>>()
  // Two answers for three presses: the first goes to the press that fails, the second to the one
  // after it. The press in between must be turned down before it reaches the devices, or it would
  // use up the second answer.
  const answers = [first.answer, async () => members('executed')]
  const { groups, strip } = openGroups({
    devices: { executeLightGroupPower: () => answers.shift()?.() ?? neverAsked() },
  })
  const running = strip(fence, true)
  await expect(strip(fence, false)).rejects.toThrow('group_mutation_in_progress')
  expect(groups.getState().runningIds).toEqual(new Set(['strip:fence']))
  first.fail(new Error('somewhere'))
  await expect(running).rejects.toThrow('somewhere')
  expect(groups.getState()).toMatchObject({ runningIds: new Set(), issues: [] })
  await strip(fence, false)
  // The account's active yard is another one, so the group of `yard-2` is turned down although the
  // role would do.
  await expect(strip({ ...fence, yardId: 'yard-2' }, true)).rejects.toThrow('forbidden')
  // The role is looked at before the command is made, so the rejection is `forbidden` and not the
  // one from `neverAsked`.
  const guest = openGroups({}, signedIn({ role: 'guest' }))
  await expect(guest.controller({ id: controllerId }, fence, true)).rejects.toThrow('forbidden')
})

test('a group of lamps is read back by its own run only', async () => {
  const run = (status: CloudRunItemStatus, changes: Partial<AppLightGroupRun> = {}): AppLightGroupRun => ({
    yardId,
    groupId: 'fence',
    requestId: 'run-1',
    dispatchComplete: true,
    items: [{ controllerId, childDeviceId: lampIds[0], name: 'Lamp', status }],
    ...changes,
  })
  // One reading for each refresh below. `run-2` is somebody else's run, so even its `executed`
  // settles nothing and the refresh counts as unchanged. `pending` of `run-1` is a proper answer
  // that leaves the issue open, and `executed` closes it.
  const readings = [run('executed', { requestId: 'run-2' }), run('pending'), run('executed')]
  const { groups, app, refresh } = openGroups({
    unifiedGroups: {
      control: async (groupId) => run('pending', { groupId }),
      refreshRun: async () => readings.shift() ?? null,
    },
  })
  await app(fence, true)
  for (const { issues, refreshUnchanged } of [
    { issues: 1, refreshUnchanged: 1 },
    { issues: 1, refreshUnchanged: 0 },
    { issues: 0, refreshUnchanged: 0 },
  ]) {
    await refresh()
    expect(groups.getState()).toMatchObject({ issues: { length: issues }, refreshUnchanged })
  }

  // The answer speaks of `fence` while `patio` was pressed, so it's refused and not booked under
  // the wrong group.
  const mixedUp = openGroups({ unifiedGroups: { control: async () => run('executed') } })
  await expect(mixedUp.app({ ...fence, id: 'patio' }, true)).rejects.toThrow('group_result_scope_mismatch')
})

test('strips of the local backend that were switched for certain leave nothing open', async () => {
  const { switches, signIn } = await startGarden()
  const { lightGroups } = await signIn()
  const draft = {
    id: createRequestId(),
    name: 'Fence',
    areaId: null,
    memberIds: [...stripIds],
    homeVisible: true,
  }
  const group = await lightGroups.save(ask({ expectedRevision: null, group: draft }))
  const { groups, strip } = openGroups({
    devices: {
      async executeLightGroupPower(groupId, on) {
        const intent = { operation: 'setPower', on } as const
        // The group was saved just once, so its revision is still 1.
        const { items } = await lightGroups.control(ask({ groupId, expectedRevision: 1, intent }))
        return items.map((item) => ({ ...item, route: 'cloud' }))
      },
    },
  })
  // One strip offline gives exactly one issue: `not_sent` is told as `failed`, and the other strip
  // has nothing open. The second press runs under the same key, so its result takes the place of
  // the first and no old issue is left over.
  switches.offlineDeviceIds.add(stripIds[0])
  await strip(group, true)
  expect(groups.getState().issues).toMatchObject([{ status: 'failed', related: [{ status: 'not_sent' }] }])
  switches.offlineDeviceIds.clear()
  await strip(group, true)
  expect(groups.getState().issues).toEqual([])
})

test('a command to lamps whose answer gets lost has succeeded, and one that never arrived says why', async () => {
  const { befallNextCommand, groups, switchOn } = await openLampGroup()
  // The two faults look alike to whoever sends, yet end differently. A dropped command never got
  // to the controller, so the press itself rejects. With `answer-lost` the lamps were switched,
  // and the press has to find that out before it ends.
  befallNextCommand('dropped')
  await expect(switchOn()).rejects.toMatchObject({ code: 'runtime_unavailable' })
  befallNextCommand('answer-lost')
  expect(groupExecutionFeedback(await switchOn()).variant).toBe('success')
  expect(groups.getState().issues).toEqual([])
})

test('a command to lamps that fails stays until they obey', async () => {
  const { groups, switchOn, switches, store } = await openLampGroup()
  switches.outcome = 'failed'
  expect(groupExecutionFeedback(await switchOn()).variant).toBe('error')
  const undone = [{ kind: 'group', status: 'failed' }]
  expect(groups.getState().issues).toMatchObject(undone)

  // What is asked of them again isn't done yet, though buttons show it at once.
  await Promise.all(lampIds.map((lampId) => store.getState().setChild(controllerId, lampId, true)))
  expect(groups.getState().issues).toMatchObject(undone)
  switches.outcome = 'succeeded'
  // Neither another press of the group nor a refresh is needed. The store listens to the
  // controllers, and once the group's power reads `on` with nothing under way, `hasObeyed` turns
  // the failed item into `executed`.
  for (const lampId of lampIds) await store.getState().setChild(controllerId, lampId, true)
  expect(groups.getState().issues).toEqual([])
})
