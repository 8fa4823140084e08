/*
 * Drives a multi-channel controller with its outputs, lamps, groups and schedules through the
 * clients that `signIn` returns. Every test starts a garden of its own, so a first group save can
 * always expect revision 0. Where a test needs slow, failing or unreachable devices, it sets
 * `switches`. A delivery copies its delay and outcome from them when it starts, so they have to be
 * set before the call they are meant for, and `passTime` then lets it settle. Within a test the
 * revisions carry over from one accepted change to the next, so the order of the calls matters.
 */
import { expect, test } from 'vitest'
import { createRequestId } from '../../../src/cloud/requests/request-id'
import { ask, passTime, startGarden } from '../garden.fixture'
import { seeded } from '../seed'

const { controllerId, lampIds, yardId, shelf } = seeded
/**
 * The fields are spread last, so a call can name another controller than the seeded one, as the
 * import under the wrong box does.
 */
const askBox = <Fields extends object>(fields: Fields) => ask({ controllerId, ...fields })

const kind = 'rgbtw-light' as const
const group = { id: createRequestId(), name: 'Pair', kind, memberIds: [...lampIds] }
const glow = { mode: 'cct', brightness: 50, kelvin: 4_000, speed: 60 } as const

test('a controller is found and bound, and a lamp imported', async () => {
  const { signIn } = await startGarden()
  const { controllers, controllerOnboarding } = await signIn()
  const { thingId, serialNumber } = shelf.controller
  expect(await controllers.lookup(ask({ thingId }))).toMatchObject({ kind: 'multi-channel-controller' })
  expect(await controllers.lookupBySerialNumber(ask({ serialNumber }))).toMatchObject({ thingId })
  const place = { name: 'Box', areaId: null }
  const box = await controllerOnboarding.bind(ask({ thingId, ...place }))
  expect(box.installationSync?.status).toBe('in_sync')

  const { items: lamps } = await controllers.discover(askBox({}))
  expect(lamps).toMatchObject([{ kind: 'tw-light', thingId: shelf.lamp.thingId }])
  // The lamp is wired to the seeded controller, so an import under the newly bound box has to be
  // refused. The refused attempt must also leave the lamp free, or the right import after it would
  // fail.
  const wrong = askBox({ thingId: shelf.lamp.thingId, ...place, controllerId: box.deviceId })
  await expect(controllerOnboarding.importChild(wrong)).rejects.toMatchObject({ code: 'not_found' })
  await controllerOnboarding.importChild(askBox({ thingId: shelf.lamp.thingId, ...place }))
  const { items } = await controllers.list(ask({ cursor: null }))
  // The two seeded lamps and the imported one: 2 + 1 = 3.
  expect(items.filter(({ parentDeviceId }) => parentDeviceId === controllerId)).toHaveLength(3)
})

test('outputs, lamps and groups are commanded, and their operations followed', async () => {
  const { switches, signIn } = await startGarden()
  const { controllerControl, controllerGroups, controllers } = await signIn('member')
  await controllerGroups.save(askBox({ expectedRevision: 0, group }))
  // Set only after the group is saved, so that the delay holds back the commands and not the
  // group's own delivery. A group that is still being delivered is blocked with
  // `membership_pending`.
  switches.delayMs = 1_000

  const all = await controllerControl.master(askBox({ on: false }))
  expect(all.items.map(({ terminal }) => terminal)).toEqual([false, false, false])
  const target = { kind: 'group', groupId: group.id, expectedRevision: 1 } as const
  const action = { kind: 'color', hue: 120, saturation: 100 } as const
  const { operationId } = await controllerControl.control(askBox({ target, action }))
  // A command settles at its start plus 1,000 and is pending only while the clock is below that,
  // so passing exactly 1,000 is enough.
  passTime(1_000)
  expect(await controllerControl.status(askBox({ operationId }))).toMatchObject({
    confirmationStatus: 'confirmed',
    memberConfirmations: [{ confirmed: true }, { confirmed: true }],
  })
  // The master command made one operation for each of the three outputs. The colour made a single
  // one for the group, however many lamps it has: 3 + 1 = 4.
  expect(await controllerControl.recent(askBox({}))).toHaveLength(4)

  const { items } = await controllers.list(ask({ cursor: null }))
  expect(items[0]?.reported?.outputs.map(({ on }) => on.value)).toEqual([false, false, false])
  // Hue is kept from 0 to 254 instead of in degrees: 120 / 360 × 254 = 84.67, which rounds to 85.
  expect(items[1]?.reported?.light).toMatchObject({ hue: { value: 85 }, colorMode: { value: 'rgb' } })
  const last = await controllerControl.lastLighting(askBox({ target: { kind: 'group', groupId: group.id } }))
  expect(last.records).toMatchObject([{ operationId }])
})

test('an unclear end is final for an output, and for a lamp once somebody closes the operation', async () => {
  const { switches, signIn } = await startGarden()
  const { controllerControl } = await signIn()
  switches.outcome = 'ambiguous'
  const action = { kind: 'power', on: true } as const
  const lamp = { kind: 'child', childDeviceId: lampIds[0] } as const
  const { operationId, terminal } = await controllerControl.control(askBox({ target: lamp, action }))
  // `carryOutDueCommands` changes a device's state only for a command that succeeded. An ambiguous
  // one therefore leaves the lamp as it was, and its operation stays open until somebody closes
  // it.
  expect(terminal).toBe(false)
  expect(await controllerControl.closeObservation(askBox({ operationId }))).toMatchObject({ terminal: true })

  const output = { kind: 'output', outputId: '1' } as const
  expect(await controllerControl.control(askBox({ target: output, action }))).toMatchObject({
    executionStatus: 'ambiguous',
    confirmationStatus: 'not_confirmed',
    terminal: true,
  })
})

test('behind an offline controller nothing is reached', async () => {
  const { switches, signIn } = await startGarden()
  const { controllerControl, controllerGroups, controllerSchedules, controllers, devices } = await signIn()
  // Only the controller is named here. `isOnline` also asks for the controller that a lamp hangs
  // on, so both lamps count as offline with it.
  switches.offlineDeviceIds.add(controllerId)
  const { items } = await controllers.list(ask({ cursor: null }))
  expect(items.map(({ online }) => online)).toEqual(['offline', 'offline', 'offline'])

  const action = { kind: 'power', on: true } as const
  const target = { kind: 'child', childDeviceId: lampIds[0] } as const
  expect(await controllerControl.control(askBox({ target, action }))).toMatchObject({
    executionStatus: 'failed',
  })
  // The save itself is accepted and the group is kept; only its delivery to the lamps fails.
  const { groups } = await controllerGroups.save(askBox({ expectedRevision: 0, group }))
  expect(groups).toMatchObject([{ configuration: { status: 'failed' } }])
  expect(await controllerSchedules.sync(askBox({}))).toMatchObject({ sync: { status: 'failed' } })
  const sync = await devices.settings.applyYardLocation(ask({ deviceId: controllerId }))
  // A failed delivery reads `blocked` here and not `failed`, because `syncStatus` gives that word
  // to whatever has settled without success.
  expect(sync.status).toBe('blocked')
})

test('a group does nothing as long as one of its lamps is offline', async () => {
  const { switches, signIn } = await startGarden()
  const { controllerControl, controllerGroups, controllers } = await signIn()
  await controllerGroups.save(askBox({ expectedRevision: 0, group }))
  // `startDelivery` wants every device online, so one lamp out of reach fails the command for the
  // whole pair.
  switches.offlineDeviceIds.add(lampIds[1])
  const target = { kind: 'group', groupId: group.id, expectedRevision: 1 } as const
  const action = { kind: 'power', on: true } as const
  expect(await controllerControl.control(askBox({ target, action }))).toMatchObject({
    executionStatus: 'failed',
    confirmationStatus: 'not_confirmed',
  })
  const { items } = await controllers.list(ask({ cursor: null }))
  // The controller has no light, hence undefined. The first lamp could be reached and is still
  // off, which shows that the command was not carried out by half.
  expect(items.map(({ reported }) => reported?.light?.on?.value)).toEqual([undefined, false, false])
})

test('the lighting of lamps and groups is tried and saved', async () => {
  const { signIn } = await startGarden()
  const { controllerControl, controllerGroups, controllers } = await signIn()
  await controllerGroups.save(askBox({ expectedRevision: 0, group }))

  const lamp = { target: { kind: 'child', childDeviceId: lampIds[0] }, settings: glow } as const
  await controllerControl.lighting(askBox({ ...lamp, operation: 'lighting-preview' }))
  const { items } = await controllers.list(ask({ cursor: null }))
  // 4,000 K are 1,000,000 / 4,000 = 250 mireds. The settings say nothing about power, yet the
  // preview also switches the lamp on.
  expect(items[1]?.reported?.light).toMatchObject({ on: { value: true }, temperatureMireds: { value: 250 } })

  const target = { kind: 'group', groupId: group.id } as const
  const read = () => controllerControl.lighting(askBox({ operation: 'lighting-read', target }))
  // Lighting is kept by the id of its target, so the preview on a lamp leaves the group without
  // any.
  expect(await read()).toMatchObject({ revision: 0, settings: null, syncStatus: 'empty' })
  // Two counters go along: `groupRevision` is that of the group, 1 since its save, while
  // `expectedRevision` counts the saved lighting and starts at 0.
  const save = { operation: 'lighting-save', target, settings: glow, groupRevision: 1 } as const
  await controllerControl.lighting(askBox({ ...save, expectedRevision: 0 }))
  expect(await read()).toMatchObject({ revision: 1, settings: glow, syncStatus: 'in_sync' })
  // The saved lighting is at revision 1 by now, so a save that still names 0 is refused instead of
  // replacing it.
  await expect(controllerControl.lighting(askBox({ ...save, expectedRevision: 0 }))).rejects.toMatchObject({
    code: 'conflict',
  })
})

test('lamp groups reach their lamps, fail to, and are sent again', async () => {
  const { switches, signIn } = await startGarden()
  const { controllerGroups } = await signIn()
  switches.delayMs = 1_000
  // The save below copies this outcome into its delivery, so the failure is settled in advance and
  // only shows once the time has passed.
  switches.outcome = 'failed'
  const saved = await controllerGroups.save(askBox({ expectedRevision: 0, group }))
  expect(saved.groups[0]?.blockedReason).toBe('membership_pending')
  passTime(1_000)
  const failed = await controllerGroups.list(askBox({}))
  expect(failed.groups[0]?.configuration.status).toBe('failed')

  // Counts only for what is sent from here on. The failed delivery keeps its outcome, so the group
  // has to be sent again.
  switches.outcome = 'succeeded'
  const expectedTargetHash = failed.groups[0]?.configurationSync?.targetHash ?? ''
  await controllerGroups.resync(askBox({ expectedRevision: 1, groupId: group.id, expectedTargetHash }))
  const memberships = { replaceExistingMemberships: false, membershipDeviceIds: [...lampIds] }
  // The save made revision 1 and the resync 2, although the group itself stayed the same. This
  // sync makes it 3.
  await controllerGroups.sync(askBox({ expectedRevision: 2, ...memberships }))
  passTime(1_000)
  expect((await controllerGroups.list(askBox({}))).groups[0]?.configuration.status).toBe('ready')

  const second = { ...group, id: createRequestId() }
  // Revision 3 is current, as the removal below proves, so it is the second group itself that is
  // refused: it has the same lamps and name under another id. The refused save must not raise the
  // revision either.
  await expect(controllerGroups.save(askBox({ expectedRevision: 3, group: second }))).rejects.toMatchObject({
    code: 'conflict',
  })
  expect((await controllerGroups.remove(askBox({ expectedRevision: 3, groupId: group.id }))).groups).toEqual(
    [],
  )
})

test('schedules of outputs are saved, switched off, sent again and removed', async () => {
  const { signIn } = await startGarden()
  const { controllerSchedules } = await signIn()
  const schedule = {
    id: null,
    revision: null,
    name: 'Evening',
    enabled: true,
    weekdays: [1, 2],
    transitions: [{ id: 'on', time: { hour: 20, minute: 0 }, outputIds: ['1' as const], on: true }],
  }
  // Without an id and a revision the schedule is a new one. It starts at revision 1, which the
  // next call has to name.
  const { schedules } = await controllerSchedules.save(askBox({ schedule }))
  const scheduleId = schedules[0]?.id ?? ''
  await controllerSchedules.setEnabled(askBox({ scheduleId, revision: 1, enabled: false }))
  expect(await controllerSchedules.list(askBox({}))).toMatchObject({
    yardId,
    schedules: [{ enabled: false, revision: 2 }],
  })
  // Switching the schedule off raised its revision from 1 to 2, so a removal that still names 1 is
  // refused and the schedule stays for the next call.
  await expect(controllerSchedules.remove(askBox({ scheduleId, revision: 1 }))).rejects.toMatchObject({
    code: 'conflict',
  })
  await controllerSchedules.remove(askBox({ scheduleId, revision: 2 }))
  // With no schedule left, a sync still has to end as `in_sync`.
  await controllerSchedules.sync(askBox({}))
  expect(await controllerSchedules.getStatus(askBox({}))).toMatchObject({
    schedules: [],
    sync: { status: 'in_sync' },
  })
})
