/*
 * Runs the application service with a real router and repository over a test database; only the
 * adapter that stands for the strips is made up. The tests check who may send what, that a refused
 * command doesn't reach the adapter, and that reported state is stored. Batches are judged by a
 * log of begins and ends, where the brightness doubles as the duration. Each test builds its own
 * `garden`, so commands, log and stored devices aren't shared.
 */
import { expect, test } from 'vitest'
import type { DeviceObservation } from '../../domain'
import { lightStrip, openTestDatabase } from '../../storage/database.fixture'
import { LocalDeviceRepository } from '../../storage/local-device-repository'
import type { ControlAdapter } from './control-adapter'
import { ControlRouter } from './control-router'
import { DeviceApplicationService, type ObservationSink } from './device-application-service'
import type { DeviceCommand } from './device-command'
import type { WorkspaceScope } from './workspace-scope'

/**
 * Tests spread this scope with another role or yard to be turned away.
 */
const owner: WorkspaceScope = {
  accountId: 'account',
  yardId: 'yard',
  role: 'owner',
  key: 'account:yard',
  generation: 1,
}

/** Three strips that take the longer for a command the brighter they get, and then report their state. */
async function garden(observationSink?: ObservationSink) {
  const database = await openTestDatabase()
  const devices = new LocalDeviceRepository(async () => database)
  for (const id of ['hedge', 'pond', 'gate']) {
    await devices.save(
      lightStrip({ id, hardwareId: null, identityQuality: 'provisional', peripheralLocator: id }),
    )
  }

  // Filled by the adapter alone, so an empty list proves that a command was stopped before it.
  const commands: DeviceCommand[] = []
  const log: string[] = []
  const strips: ControlAdapter = {
    route: 'ble',
    probe: async () => ({ available: true, readiness: 'ready', observedAt: 0 }),
    async execute(command) {
      const { operationId, target } = command
      const brightness = brightnessOf(command)
      commands.push(command)
      log.push(`${target.deviceId} ${brightness} begins`)
      // Waits as many turns of the event loop as the brightness says. A command without brightness
      // gives NaN, `0 < NaN` is false, and it ends at once.
      for (let moment = 0; moment < brightness; moment++) await new Promise(setImmediate)
      log.push(`${target.deviceId} ${brightness} ends`)
      return { operationId, route: 'ble', status: 'confirmed', observation: reportOf(command) }
    },
  }
  const router = new ControlRouter()
  router.register(strips)
  const service = new DeviceApplicationService(router, devices, observationSink)
  return { service, devices, commands, log }
}

/** Not a number for a command that dims nothing. */
const brightnessOf = ({ parameters }: DeviceCommand) =>
  'brightness' in parameters ? Number(parameters.brightness) : Number.NaN

/**
 * Echoes the brightness asked for, so a stored or returned report can be traced to its command.
 */
const reportOf = (command: DeviceCommand): DeviceObservation => ({
  deviceId: command.target.deviceId,
  source: 'ble',
  sessionId: 'peripheral:1',
  observedAt: 1,
  quality: 'reported',
  state: { kind: 'light-strip', power: true, brightness: brightnessOf(command) },
})

/**
 * The action keeps its literal type, which ties it to its parameters; widened to a string it
 * wouldn't fit a command.
 */
const dim = (deviceId: string, brightness: number) => ({
  target: { deviceId },
  action: 'light.brightness.set' as const,
  parameters: { brightness },
})

test('a command reaches the device, and what it reports is stored', async () => {
  const { service, devices, commands } = await garden()
  const receipt = await service.execute(owner, { deviceId: 'hedge' }, 'light.brightness.set', {
    brightness: 40,
  })
  // The operation id is made during the call, so it is taken from the receipt.
  expect(commands).toEqual([
    {
      ...dim('hedge', 40),
      operationId: receipt.operationId,
      routePreference: 'auto',
      requestedAt: expect.any(Number),
    },
  ])
  expect(receipt.status).toBe('confirmed')
  expect((await devices.getObservation('hedge'))?.observation).toEqual(receipt.observation)
})

test('a report that nobody can take in leaves the receipt as it is', async () => {
  // The strip has carried out the command by the time the sink fails, so a failed receipt would
  // invite a needless repeat.
  const { service } = await garden(() => Promise.reject(new Error('database_closed')))
  const receipt = await service.execute(owner, { deviceId: 'hedge' }, 'light.brightness.set', {
    brightness: 40,
  })
  expect(receipt.status).toBe('confirmed')
})

// One thing is off in each row, and the defaults fill in the rest: an owner and a brightness of
// 10.
test.each([
  { who: 'a guest', scope: { ...owner, role: 'guest' as const }, errorCode: 'forbidden' },
  { who: 'another yard', scope: { ...owner, yardId: 'next-door' }, errorCode: 'device_not_found' },
  { who: 'a slip', brightness: -1, errorCode: 'unsafe_command' },
])('$who can not dim a strip', async ({ scope = owner, brightness = 10, errorCode }) => {
  const { service, commands } = await garden()
  const receipt = await service.execute(
    scope,
    { deviceId: 'hedge' },
    'light.brightness.set',
    { brightness },
    { operationId: 'mine', routePreference: 'cloud' },
  )
  expect(receipt).toMatchObject({ status: 'failed', errorCode })
  // The caller's operation id and "cloud" come back only with "unsafe_command". A refusal over
  // role or yard bears another id and names "ble".
  expect(receipt.operationId === 'mine').toBe(errorCode === 'unsafe_command')
  expect(receipt.route).toBe(errorCode === 'unsafe_command' ? 'cloud' : 'ble')
  expect(commands).toEqual([])
})

test('a guest may look', async () => {
  const { service } = await garden()
  const guest = { ...owner, role: 'guest' as const }
  // The counterpart of the guest above: reading is allowed where dimming is "forbidden".
  const receipt = await service.execute(guest, { deviceId: 'hedge' }, 'light.wifi.provisioning.read', {})
  expect(receipt.status).toBe('confirmed')
})

test('a yard left during the look-up stops the command', async () => {
  const { service, commands } = await garden()
  let checks = 0
  const assertCurrent = () => {
    // The first check passes and the second fails. The call then rejects instead of giving a
    // failed receipt, and the adapter has seen nothing.
    if (++checks === 2) throw new Error('workspace_scope_changed')
  }
  const { target, action, parameters } = dim('hedge', 40)
  await expect(service.execute(owner, target, action, parameters, { assertCurrent })).rejects.toThrow(
    'workspace_scope_changed',
  )
  expect(commands).toEqual([])
})

/**
 * The hedge comes twice, so the order within one device can be told from the order between
 * devices.
 */
const batch = [dim('hedge', 1), dim('pond', 2), dim('hedge', 3), dim('gate', 9)]
/**
 * The lower number goes first.
 */
const pondFirst = ({ target }: { target: { deviceId: string } }) => (target.deviceId === 'pond' ? 0 : 1)

// A concurrency of 1.9 runs one at a time in the order given, and the priority doesn't count. With
// 2 the pond goes first and alone, as the only one with priority 0. Then hedge and gate overlap,
// while hedge 3 waits for hedge 1 because they share a device. The hedge needs 1 + 3 turns in all,
// fewer than the gate's 9, so the gate ends last.
test.each([
  {
    options: { priority: pondFirst, concurrency: 1.9 },
    order: ['hedge 1', 'pond 2', 'hedge 3', 'gate 9'].flatMap((each) => [`${each} begins`, `${each} ends`]),
  },
  {
    options: { priority: pondFirst, concurrency: 2 },
    order: [
      'pond 2 begins',
      'pond 2 ends',
      'hedge 1 begins',
      'gate 9 begins',
      'hedge 1 ends',
      'hedge 3 begins',
      'hedge 3 ends',
      'gate 9 ends',
    ],
  },
])('a batch with $options.concurrency at once', async ({ options, order }) => {
  const { service, log } = await garden(async () => {})
  const results = await service.executeBestEffort(owner, batch, options)
  expect(log).toEqual(order)
  // Results keep the order of the batch, whatever order the commands ran in.
  expect(results.map(({ command }) => command)).toEqual(batch)
  expect(results.map(({ receipt }) => receipt.observation?.deviceId)).toEqual([
    'hedge',
    'pond',
    'hedge',
    'gate',
  ])
})

test.each([1, 3])('a batch goes on after a failure (%i at once)', async (concurrency) => {
  const { service, commands } = await garden()
  // Refused in a batch before it reaches the adapter, so `commands` is still empty when the next
  // command starts.
  const openValve = {
    target: { deviceId: 'hedge', endpointId: 'zone:1' },
    action: 'irrigation.zone.open' as const,
    parameters: { zone: 1, durationSeconds: 60 },
  }
  const assertCurrent = () => {
    // Fails once the first dimming has reached the adapter. In a batch this becomes a
    // "scene_action_failed" receipt, where a single `execute` rejects. All three commands are for
    // the hedge, so they run one after another even with 3 at once.
    if (commands.length === 1) throw new Error('workspace_scope_changed')
  }
  const results = await service.executeBestEffort(owner, [openValve, dim('hedge', 2), dim('hedge', 3)], {
    concurrency,
    assertCurrent,
  })
  expect(results.map(({ receipt }) => [receipt.status, receipt.errorCode, receipt.errorMessage])).toEqual([
    ['failed', 'irrigation_confirmation_required', '场景中的阀门启动需要再次确认'],
    ['confirmed', undefined, undefined],
    ['failed', 'scene_action_failed', 'workspace_scope_changed'],
  ])
})

test('only devices of the yard are disconnected', async () => {
  const { service } = await garden()
  await expect(service.disconnectDevice({ ...owner, yardId: 'next-door' }, 'hedge')).rejects.toThrow(
    'local_device_not_found',
  )
  // The adapter has no `disconnect`, which the router passes over, so it is enough that this
  // resolves.
  await service.disconnectDevice(owner, 'hedge')
})
