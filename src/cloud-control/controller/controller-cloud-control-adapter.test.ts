/*
 * Drives controller commands through the cloud adapter against a simulated garden backend, and
 * compares the receipt or error that comes back with what the backend recorded. startPool gives
 * each test a fresh garden, an adapter and a router in front of it. Tests go through the router to
 * see the final receipt, and call the adapter directly where the error's code and delivery phase
 * matter. Backend switches and a shifted clock stand for slow, failing or lost answers, so they
 * must be set before the command is sent.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { carryOutDueCommands } from '../../../dev/cloud/devices/deliveries'
import { passTime, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import type { Outcome } from '../../../dev/cloud/switches'
import { createRequestId } from '../../cloud'
import { ControlRouter, type DeviceCommand } from '../../device-control'
import type { PlainRecord } from '../../domain'
import { createCloudMultiChannelPort } from './cloud-multi-channel-port'
import { controllerControlBlocker } from './control-gate'
import { ControllerCloudControlAdapter } from './controller-cloud-control-adapter'
import { createControllerObservation } from './controller-observation'

const { yardId, controllerId, lampIds } = seeded
const [lampId] = lampIds
/**
 * No group has this id until a test calls saveGroup.
 */
const groupId = '00000000-0000-4000-8000-0000000000aa'
/**
 * The local id differs from the cloud id, so a receipt that names controllerId shows that the
 * binding was applied.
 */
const binding = { localDeviceId: 'pool', cloudDeviceId: controllerId, yardId }

/**
 * Each call makes a new operationId. To repeat a command, a test must therefore send the same
 * object twice rather than build it again. The endpointId key is left out when it is undefined, as
 * a master command needs, and the cast lets tests pass actions and parameters that the types would
 * refuse.
 */
const command = (action: string, endpointId?: string, parameters: PlainRecord = { on: true }) =>
  ({
    operationId: createRequestId(),
    target: { deviceId: 'pool', ...(endpointId !== undefined && { endpointId }) },
    action: `controller.${action}`,
    parameters,
    routePreference: 'auto',
    requestedAt: 0,
  }) as DeviceCommand

/**
 * The adapter asks for cloud.controllerControl at every command, so a later sign-in on the same
 * cloud object also changes who the adapter acts for.
 */
async function startPool(who: 'owner' | 'guest' = 'owner') {
  const { backend, switches, signIn } = await startGarden()
  const cloud = await signIn(who)
  const adapter = new ControllerCloudControlAdapter(
    { resolve: async (deviceId) => (deviceId === 'pool' ? binding : null) },
    () => cloud.controllerControl,
  )
  const router = new ControlRouter()
  router.register(adapter)

  // Commands that are due by now are carried out first; otherwise the state read here could be
  // older than a command that was already accepted. The result is undefined when no device is
  // bound to the id.
  function stateOf(deviceId: string) {
    carryOutDueCommands(backend.world, Date.now())
    return backend.world.devices.find((device) => device.binding?.deviceId === deviceId)?.state
  }
  const group = { id: groupId, name: 'Both', kind: 'rgbtw-light' as const, memberIds: [...lampIds] }
  // Revision 0 is sent for a group that does not exist yet. Commands to the saved group then name
  // revision 1.
  const saveGroup = () =>
    cloud.controllerGroups.save({
      ...{ yardId, controllerId, requestId: createRequestId() },
      ...{ expectedRevision: 0, group },
    })
  return { adapter, backend, cloud, router, saveGroup, signIn, stateOf, switches }
}

test('outputs, lamps and groups do as they are told', async () => {
  const { router, saveGroup, stateOf } = await startPool()
  await saveGroup()
  const run = async (...request: Parameters<typeof command>) => {
    const receipt = await router.execute(command(...request))
    expect(receipt).toMatchObject({ route: 'cloud', status: 'confirmed', result: { controllerId } })
    return receipt
  }

  // Output 1 is on and output 2 off before this, so switching on output 3 must leave both as they
  // were.
  await run('output.power.set', 'output:3')
  expect(stateOf(controllerId)).toEqual({ '1': true, '2': false, '3': true })
  const { result } = await run('power.set', undefined, { on: false })
  // One master command yields an operation for each of the three outputs.
  expect(result?.operationIds).toHaveLength(3)
  expect(stateOf(controllerId)).toEqual({ '1': false, '2': false, '3': false })

  // Brightness 100 becomes level 254, and 4000 kelvin becomes 1,000,000 / 4000 = 250 mireds.
  const settings = { mode: 'cct', brightness: 100, speed: 50, kelvin: 4000 }
  await run('child.preview.set', `child:${lampId}`, { settings })
  expect(stateOf(lampId)).toMatchObject({ on: true, level: 254, mireds: 250 })
  await run('child.power.set', `child:${lampId}`, { on: false })
  expect(stateOf(lampId)).toMatchObject({ on: false })

  const inGroup = { expectedRevision: 1 }
  // Hue 360 is expected as 254, the top of the device scale, and brightness 50 as 254 / 2 = 127.
  const recipe = { mode: 'pulse', speed: 0, brightness: 50, colors: [{ hue: 360, saturation: 100 }] }
  await run('group.power.set', `group:${groupId}`, { ...inGroup, on: true })
  await run('group.effect.set', `group:${groupId}`, { ...inGroup, recipe })
  expect(lampIds.map(stateOf)).toMatchObject([
    { on: true, hue: 254, level: 127 },
    { on: true, hue: 254, level: 127 },
  ])
  await run('group.preview.set', `group:${groupId}`, { ...inGroup, settings })
  // One percent of 254 is 2.54, which must arrive as level 3. The preview just before asked for
  // full brightness, so the low level can only come from this command.
  await run('group.brightness.set', `group:${groupId}`, { ...inGroup, percent: 1 })
  expect(lampIds.map(stateOf)).toMatchObject([{ level: 3 }, { level: 3 }])
})

/**
 * The revision is valid here, so a refusal must come from the recipe. The table uses it for a
 * cycle with 1 colour and with 13, both of which are refused.
 */
const effect = (mode: string, count: number) => ({
  expectedRevision: 1,
  recipe: { mode, speed: 1, brightness: 1, colors: Array(count).fill({ hue: 1, saturation: 1 }) },
})

// The constructor row holds because actions are looked up among own keys only; an inherited name
// must not count as an action. The output:01 row shows that endpoints are compared as whole text,
// not as numbers, and the revision '3' that text is not converted.
test.each<[code: string, ...Parameters<typeof command>]>([
  ['controller_cloud_action_unsupported', 'rename'],
  ['controller_cloud_action_unsupported', 'constructor'],
  ['controller_master_target_invalid', 'power.set', 'output:1'],
  ['controller_power_invalid', 'power.set', undefined, { on: 1 }],
  ['controller_output_target_invalid', 'output.power.set', 'output:4'],
  ['controller_output_target_invalid', 'output.power.set', 'output:01'],
  ['controller_output_target_invalid', 'output.power.set'],
  ['controller_child_target_invalid', 'child.power.set', 'child:'],
  ['controller_preview_invalid', 'child.preview.set', 'child:a', { settings: { mode: 'cct' } }],
  ['controller_group_target_invalid', 'group.power.set', 'child:a'],
  ['controller_group_revision_invalid', 'group.power.set', 'group:a', { expectedRevision: 0 }],
  ['controller_group_revision_invalid', 'group.power.set', 'group:a', { expectedRevision: '3' }],
  ['controller_brightness_invalid', 'group.brightness.set', 'group:a', { expectedRevision: 1, percent: 0 }],
  ['controller_effect_invalid', 'group.effect.set', 'group:a', effect('cycle', 1)],
  ['controller_effect_invalid', 'group.effect.set', 'group:a', effect('cycle', 13)],
])('%s: nothing is sent for %s', async (code, ...request) => {
  // By the time the parameters are read, the adapter's own phase is already written. The refusal
  // carries not-started itself and is passed on unchanged, which is what this expectation pins
  // down.
  const { adapter, backend } = await startPool()
  const failure = { code, message: code, route: 'cloud', deliveryPhase: 'not-started' }
  await expect(adapter.execute(command(...request))).rejects.toMatchObject(failure)
  expect(backend.world.commands).toEqual([])
})

// The column one is for a single output and all for the master command. With a delay of 1000 the
// receipt comes before the outcome, so even a success is only accepted. Failed and cancelled stay
// distinct for one output but share a code for the master.
test.each<{ outcome: Outcome; delayMs?: number; one: string; all: string }>([
  { outcome: 'succeeded', delayMs: 1000, one: 'accepted', all: 'accepted' },
  { outcome: 'failed', one: 'controller_failed', all: 'controller_master_failed' },
  { outcome: 'cancelled', one: 'controller_cancelled', all: 'controller_master_failed' },
  { outcome: 'ambiguous', one: 'ambiguous', all: 'ambiguous' },
])('a command whose outcome is $outcome is $one', async ({ outcome, delayMs = 0, one, all }) => {
  const { router, switches } = await startPool()
  Object.assign(switches, { outcome, delayMs })
  const output = await router.execute(command('output.power.set', 'output:1'))
  const master = await router.execute(command('power.set'))
  // An accepted or ambiguous receipt has no error code, so its status is compared instead.
  expect([output.errorCode ?? output.status, master.errorCode ?? master.status]).toEqual([one, all])
  // Without an error code the right side is that missing value itself, so the message must be
  // missing too.
  expect(output.errorMessage).toBe(output.errorCode && '控制器命令执行失败')
  expect(master.errorMessage).toBe(master.errorCode && '控制器总控执行失败')
})

test('a lost answer leaves the outcome open, and the repeated command switches nothing twice', async () => {
  const { backend, router, switches, stateOf } = await startPool()
  const switchOn = command('output.power.set', 'output:2')
  // The command reaches the backend and is carried out, as output 2 shows below; only the answer
  // is lost.
  switches.faults.set('controller-command-v1', 'answer-lost')
  expect(await router.execute(switchOn)).toMatchObject({ status: 'ambiguous', route: 'cloud' })
  expect(stateOf(controllerId)).toMatchObject({ '2': true })

  switches.faults.clear()
  // This is the same object with the same operationId, which the adapter also sends as the request
  // id. The cloud recognises it, confirms it and records no second command.
  expect(await router.execute(switchOn)).toMatchObject({ status: 'confirmed' })
  expect(backend.world.commands).toHaveLength(1)
})

test('what the cloud refuses has failed, and what it left undecided is open', async () => {
  const { router, cloud, adapter, saveGroup } = await startPool('guest')
  // A refusal by the cloud is certain, so it becomes a failed receipt instead of an error.
  expect(await router.execute(command('power.set'))).toMatchObject({
    status: 'failed',
    errorCode: 'forbidden',
  })

  // The adapter was built on this cloud object, so from here on it acts as the owner.
  await cloud.auth.signOut()
  await cloud.auth.signInWithPassword({ email: seeded.owner.email, password: 'garden-2026' })
  await saveGroup()
  // The group was saved at revision 1. Revision 7 passes the local check, which only asks for a
  // whole number from 1, so the conflict is found after sending and the phase is written.
  const outdated = command('group.power.set', `group:${groupId}`, { expectedRevision: 7, on: true })
  await expect(adapter.execute(outdated)).rejects.toMatchObject({
    code: 'revision_conflict',
    deliveryPhase: 'written',
  })
  // Any text after the prefix passes the local check. The failure that follows is no CorvaneError,
  // so it gets the general code, and the phase stays written because the outcome is unknown.
  const unreadable = command('child.power.set', 'child:lamp')
  await expect(adapter.execute(unreadable)).rejects.toMatchObject({
    code: 'controller_cloud_control_error',
    deliveryPhase: 'written',
  })
})

test('a command that an expired sign-in has held back has failed', async () => {
  const { router, backend } = await startPool()
  passTime(2 * 3_600_000)
  const network = globalThis.fetch
  // Only requests for a new token fail; everything else still reaches the simulated backend.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    if (!String(address).includes('/auth/v1/token')) return network(address, init)
    // The library goes on trying for half a minute.
    passTime(30_000)
    throw new TypeError('no network')
  })
  onTestFinished(() => void vi.restoreAllMocks())
  // The status is failed and not ambiguous, since no command ever reached the backend.
  expect(await router.execute(command('power.set'))).toMatchObject({ status: 'failed' })
  expect(backend.world.commands).toEqual([])
})

test('a command of a garden that was left is not sent', async () => {
  const { adapter, backend, router } = await startPool()
  const left = () => {
    throw new Error('workspace_changed')
  }
  await expect(router.execute(command('power.set'), left)).rejects.toThrow('workspace_changed')
  // The adapter calls onDeliveryPhase with writing before it sets its phase to written, so an
  // error thrown there still counts as not-started.
  const whileWriting = adapter.execute(command('power.set'), { onDeliveryPhase: left })
  await expect(whileWriting).rejects.toMatchObject({
    message: 'workspace_changed',
    deliveryPhase: 'not-started',
  })
  expect(backend.world.commands).toEqual([])
})

test('a probe tells what is missing', async () => {
  const { adapter } = await startPool()
  const known = command('power.set')
  const unknown = { ...known, target: { deviceId: 'strip' } }
  const now = () => 5
  const probe = async (adapterToAsk: ControllerCloudControlAdapter, asked: DeviceCommand) => {
    const { readiness, reason } = await adapterToAsk.probe(asked)
    return reason ?? readiness
  }
  // This adapter lacks both the commands and the binding. The answer is unconfigured because that
  // is checked before the binding is looked up.
  const without = new ControllerCloudControlAdapter({ resolve: async () => null }, () => null, { now })
  const unbuilt = new ControllerCloudControlAdapter(
    { resolve: async () => binding },
    () => {
      // A probe must not get this far: configured returns false, and the commands are then not
      // asked for.
      throw new Error('no backend')
    },
    { configured: () => false },
  )
  expect(await probe(adapter, known)).toBe('ready')
  expect(await probe(adapter, unknown)).toBe('controller_cloud_binding_missing')
  expect(await probe(adapter, command('unknown'))).toBe('controller_cloud_action_unsupported')
  expect(await probe(without, known)).toBe('controller_cloud_unconfigured')
  expect(await probe(unbuilt, known)).toBe('controller_cloud_unconfigured')
  expect(await without.probe(known)).toMatchObject({ available: false, observedAt: 5 })
})

test('an app that was restarted in the middle still tells the truth and frees the lamp', async () => {
  const { router, signIn, switches } = await startPool()
  // The lamp's command stays pending for three seconds and then ends without a known result.
  Object.assign(switches, { outcome: 'ambiguous', delayMs: 3000 })
  const lamp = { kind: 'child', childDeviceId: lampId } as const
  await router.execute(command('child.power.set', `child:${lampId}`))

  // A second session stands for the restarted app: it shares nothing with the first and learns of
  // the command only by reading.
  const port = createCloudMultiChannelPort(await signIn('member'), createRequestId)
  let [pool] = await port.read(yardId)
  const observation = createControllerObservation({
    read: () => port.readDetail(yardId, controllerId),
    onRead: ([controller]) => {
      pool = controller
    },
    onError: (failure) => expect.unreachable(String(failure)),
    onTimeouts: () => {},
  })
  // Reads pool anew at each call, so it follows every read that onRead has stored. Null means that
  // the lamp is free.
  const blocker = () => pool && controllerControlBlocker(pool, 'user', lamp, 'power')
  const pending = { reason: 'operation_in_progress', operation: { executionStatus: 'pending' } }
  expect(blocker()).toMatchObject(pending)

  passTime(3000)
  await observation.refresh()
  expect(blocker()).toMatchObject({ ...pending, operation: { executionStatus: 'ambiguous' } })

  const operationId = pool?.operations?.[0]?.operationId ?? ''
  // Closing does not change pool by itself; the refresh after it brings the news.
  await port.closeObservation?.({ yardId, controllerId, operationId, requestId: createRequestId() })
  await observation.refresh()
  expect(blocker()).toBeNull()
  observation.dispose()
})
