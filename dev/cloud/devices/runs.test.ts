/*
 * Plays light groups and scenes through the signed-in client against a freshly started garden.
 * Each test saves what it needs, runs it, and reads back how every device fared. The `switches`
 * decide delay, outcome and which devices are offline, and `passTime` moves the clock, so the
 * order of these calls determines the expected statuses.
 */
import { expect, test } from 'vitest'
import { createRequestId } from '../../../src/cloud/requests/request-id'
import { ask, passTime, startGarden } from '../garden.fixture'
import { seeded } from '../seed'

const { stripIds, controllerId } = seeded

const fence = {
  id: createRequestId(),
  name: 'Fence',
  areaId: null,
  memberIds: [...stripIds],
  homeVisible: true,
}

test('a light group passes a command on to its members', async () => {
  const { switches, signIn } = await startGarden()
  const { lightGroups } = await signIn('member')
  // A new id matches no area of the garden, so the save is refused. The list further down then
  // holds only the group that was saved properly.
  const elsewhere = { ...fence, areaId: createRequestId() }
  await expect(lightGroups.save(ask({ expectedRevision: null, group: elsewhere }))).rejects.toMatchObject({
    code: 'not_found',
  })
  const saved = await lightGroups.save(ask({ expectedRevision: null, group: fence }))
  expect(await lightGroups.list(ask({}))).toEqual([saved])

  // Both switches must be set before the command goes out: one strip is then unreachable, and the
  // other needs 750 ms.
  switches.delayMs = 750
  switches.offlineDeviceIds.add(stripIds[0])
  const group = { groupId: fence.id, expectedRevision: 1 }
  const run = await lightGroups.control(ask({ ...group, intent: { operation: 'setPower', on: true } }))
  expect(run.items.map(({ status }) => status)).toEqual(['not_sent', 'pending'])
  // Once the full delay has passed the pending item is executed. The offline strip was never sent
  // a command, so time doesn't change its item.
  passTime(750)
  const after = await lightGroups.status(ask({ groupId: fence.id, runRequestId: run.requestId }))
  expect(after?.items.map(({ status }) => status)).toEqual(['not_sent', 'executed'])

  await lightGroups.remove(ask(group))
  expect(await lightGroups.list(ask({}))).toEqual([])
})

test('a scene switches devices and groups, and is replaced only by whoever saw it last', async () => {
  const { switches, signIn } = await startGarden()
  const { appScenes, lightGroups, devices } = await signIn()
  await lightGroups.save(ask({ expectedRevision: null, group: fence }))
  const scene = {
    id: createRequestId(),
    name: 'Night',
    icon: '☾',
    actions: [
      { deviceId: controllerId, targetKind: 'device', on: false },
      { deviceId: fence.id, targetKind: 'light-group', on: true },
    ],
  } as const
  // `as const` makes the actions a readonly tuple; the copy gives the request a mutable array.
  const request = { scene: { ...scene, actions: [...scene.actions] } }
  await appScenes.save(ask({ ...request, expectedRevision: null }))
  // A null revision claims that the scene is new, so saving the same id again is a conflict, and
  // the scene stays at revision 1.
  await expect(appScenes.save(ask({ ...request, expectedRevision: null }))).rejects.toMatchObject({
    code: 'conflict',
    serverCode: 'revision_conflict',
  })
  expect(await appScenes.list(ask({}))).toMatchObject([{ name: 'Night', revision: 1 }])

  const run = await appScenes.execute(ask({ sceneId: scene.id, expectedRevision: 1 }))
  // Items are counted per device, not per action: action 0 reaches the controller, and action 1
  // gives one item for each of the two strips in the group.
  expect(run.items.map(({ actionIndex, on, status }) => [actionIndex, on, status])).toEqual([
    [0, false, 'executed'],
    [1, true, 'executed'],
    [1, true, 'executed'],
  ])
  const { items } = await devices.listByYard(ask({}))
  // Both strips have one output, now on. The controller lists three, all switched off by its
  // single action.
  expect(items.map(({ onOff }) => onOff.map(({ on }) => on))).toEqual([[true], [true], [false, false, false]])

  switches.outcome = 'ambiguous'
  await appScenes.execute(ask({ sceneId: scene.id, expectedRevision: 1 }))
  const group = { groupId: fence.id, expectedRevision: 1 }
  await lightGroups.control(ask({ ...group, intent: { operation: 'stopColorShow' } }))
  // With both ids null, the latest scene run is asked for, whichever scene it belongs to.
  const latest = await appScenes.status(ask({ sceneId: null, runRequestId: null }))
  expect(latest?.items[0]?.status).toBe('ambiguous')

  // A group can't be removed while a scene still uses it. Once the scene is gone, the same request
  // goes through.
  await expect(lightGroups.remove(ask(group))).rejects.toMatchObject({ code: 'conflict' })
  await appScenes.remove(ask({ sceneId: scene.id, expectedRevision: 1 }))
  await lightGroups.remove(ask(group))
})
