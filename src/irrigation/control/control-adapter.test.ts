/*
 * Drives the Bluetooth control adapter against a simulated irrigation controller, radio and test
 * database, on a fake clock. wholeGarden wires them together: execute sends a command through
 * router and adapter to a session from the registry, and what the session observes is stored in
 * the repository. The tests compare the receipt with the state of the controller, and where it
 * matters with the stored rows. Faults are set before a command; a test that goes on afterwards
 * clears them first. Refusals are tested on the adapter itself, because the router turns errors
 * into receipts.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type ControlAdapterError, ControlRouter, type DeviceCommand } from '../../device-control/core'
import type { PlainRecord } from '../../domain'
import type {
  ControllerCommand,
  ControllerFault,
  SimulatedIrrigationControllerOptions,
} from '../../simulator/irrigation-controller/irrigation-controller'
import {
  findController,
  finished,
  irrigatedGarden,
  localDeviceId,
} from '../../simulator/irrigation-controller/irrigation-controller.fixture'
import type { RadioStep } from '../../simulator/radio/radio'
import { lightStrip, openTestDatabase } from '../../storage/database.fixture'
import { LocalDeviceRepository } from '../../storage/local-device-repository'
import { DEVICE_CAPABILITIES, type TidroModel } from '../model/controller-model'
import { wateringProgram } from '../model/programs/program.fixture'
import { TidroRepository } from '../repository/tidro-repository'
import type { TidroSessionController } from '../session/session-controller'
import type { TidroSessionEvent } from '../session/session-events'
import { TidroBleControlAdapter } from './control-adapter'
import { observationFromSession } from './session-observation'
import { TidroSessionRegistry } from './session-registry'

// Valve runs and timeouts last seconds to minutes, so the tests move the clock themselves; real
// timers return after each test.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Text rather than a number, which would lose the leading zero.
 */
const pin = '0417'

/** Everything from the router down to the valves, and the phone's records beside it. */
async function wholeGarden(options: SimulatedIrrigationControllerOptions = {}) {
  // The same PIN is set in the controller and offered by the phone, so unlocking succeeds. A state
  // passed by a test is spread last and can replace it.
  const garden = irrigatedGarden({ ...options, state: { pin, ...options.state } }, [pin])
  const { central, controller, keptPins, openSession } = garden
  const target = await finished(findController(central))
  const database = await openTestDatabase()
  const devices = new LocalDeviceRepository(async () => database)
  await devices.save(lightStrip({ id: localDeviceId, hardwareId: 'VALVES', kind: 'irrigation-controller' }))
  const repository = new TidroRepository(async () => database)

  // Observations arrive without waiting for the database. Chaining the writes keeps them in the
  // order of the events and gives storedRecords one promise to wait for.
  let saved: Promise<unknown> = Promise.resolve()
  const save = (event: TidroSessionEvent) => {
    if (event.type !== 'observation') return
    const { observation } = event
    const { category, observedAt } = observation
    saved = saved.then(async () => {
      if (category === 'settings')
        await repository.saveSettings(localDeviceId, observation.settings, observedAt)
      // A controller without a program reports null, which is not stored.
      if (category === 'program' && observation.program) {
        await repository.saveProgramConfirmed(localDeviceId, observation.program, observedAt)
      }
      if (category === 'records') await repository.importRecords(localDeviceId, observation.records)
    })
  }
  // The registry calls this when it needs a new session, so a session that replaces a closed one
  // is stored from as well.
  const sessions = new TidroSessionRegistry(() => {
    const { session } = openSession()
    session.subscribe(save)
    return session
  })
  const adapter = new TidroBleControlAdapter(
    { resolve: async (deviceId) => (deviceId === localDeviceId ? target : null) },
    sessions,
    { resolve: async (alias) => keptPins.get(alias) ?? null },
    central,
  )
  const router = new ControlRouter()
  router.register(adapter)
  // The router answers a failure with a receipt and its status. Tests that need the error itself
  // call the adapter.
  const execute = (action: string, parameters?: PlainRecord) =>
    finished(router.execute(command(action, parameters)))
  // Waits for pending writes first, then drops id and deviceId, which the controller's own records
  // don't have, so that both sides can be compared directly.
  const storedRecords = async () => {
    await saved
    const records = await repository.listRecords(localDeviceId)
    return records.map(({ id: _, deviceId: __, ...record }) => record)
  }
  const protectedActivities = () => central.getSessionSnapshot(controller.id)?.protectedActivities
  return { ...garden, repository, sessions, adapter, execute, storedRecords, protectedActivities }
}

/**
 * The cast lets tests send unknown actions and malformed parameters, which the command type would
 * not allow.
 */
const command = (action: string, parameters: PlainRecord = {}, endpointId?: string) =>
  ({
    operationId: 'operation',
    target: { deviceId: localDeviceId, endpointId },
    action: `irrigation.${action}`,
    parameters,
    routePreference: 'ble',
    requestedAt: 0,
  }) as DeviceCommand

/**
 * Slot and tag have to agree: the command names slot "B", the parser makes slot 2 of it, and the
 * result is compared with this object.
 */
const program = wateringProgram({ slot: 2, tag: 'B', siteDurationsSeconds: { 1: 60 } })

describe('a controller is unlocked, read, programmed and watered with', () => {
  test.each(Object.keys(DEVICE_CAPABILITIES) as TidroModel[])('%s', async (model) => {
    const { channelCount, supportsProgramReadback } = DEVICE_CAPABILITIES[model]
    const { controller, keptPins, repository, execute, storedRecords } = await wholeGarden({ model })
    expect(await execute('settings.read')).toMatchObject({
      status: 'confirmed',
      result: { settings: { manualDurationsSeconds: Array(channelCount).fill(300) } },
    })
    // Connecting has unlocked the controller with the kept PIN and stored no other.
    expect([...keptPins.values()]).toEqual([pin])
    await execute('settings.write', { patch: { ecOpenSeconds: 90 } })

    await execute('program.write', { slot: 'B', program })
    expect(controller.state.program).toEqual(program)
    // A model without readback still confirms the command, but says supported: false and gives no
    // program.
    expect(await execute('program.read')).toMatchObject({
      status: 'confirmed',
      result: { supported: supportsProgramReadback, program: supportsProgramReadback ? program : null },
    })

    // The last zone is the upper limit of the range check. With four channels it is zone 4, at
    // index 3 of the observed zones.
    const opened = await execute('zone.open', { zone: channelCount, durationSeconds: 60 })
    expect(opened).toMatchObject({ status: 'confirmed', observation: { quality: 'reported' } })
    expect(opened.observation?.state).toMatchObject({
      zones: Array.from({ length: channelCount }, (_, index) => ({ open: index === channelCount - 1 })),
    })
    // The run was set to 60 seconds, so the controller closes the valve without a command.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(controller.openSiteMask).toBe(0)
    // The controller has told of the run already.
    expect(await execute('records.read')).toMatchObject({
      result: { records: [{ siteNumber: channelCount }] },
    })

    // The record was both announced and read, yet it must be stored once.
    expect(await storedRecords()).toEqual(controller.state.records)
    expect(await repository.getSettings(localDeviceId)).toMatchObject({ ecOpenSeconds: 90 })
    // Storing program "B" as confirmed has also selected slot 2.
    expect(await repository.selectedProgramSlot(localDeviceId)).toBe(2)
  })
})

describe('with the link lost on the way, a second attempt completes the work and the records', () => {
  // The order matters: zone 2 runs and is closed early, then zone 1 starts. Counting only the
  // 20-second pauses, its 30 seconds end 10 seconds after records.read, so that record has to
  // arrive by another way than this answer.
  const work: [string, PlainRecord?][] = [
    ['settings.read'],
    ['program.write', { slot: 'B', program }],
    ['zone.open', { zone: 2, durationSeconds: 60 }],
    ['zone.close', { zone: 2 }],
    ['zone.open', { zone: 1, durationSeconds: 30 }],
    ['records.read'],
  ]

  // Runs the whole list and repeats a command that was not confirmed, once and without the fault.
  // The returned list names each first failure, so a test can demand exactly one and at the
  // expected action.
  async function workWithOneFault({
    controller,
    radio,
    execute,
    storedRecords,
  }: Awaited<ReturnType<typeof wholeGarden>>) {
    const statuses: string[] = []
    for (const [action, parameters] of work) {
      const { status } = await execute(action, parameters)
      if (status !== 'confirmed') {
        statuses.push(`${action} ${status}`)
        // Both sources of faults are cleared, because the second attempt has to succeed.
        controller.recover()
        radio.faults = []
        expect(await execute(action, parameters)).toMatchObject({ status: 'confirmed' })
      }
      await vi.advanceTimersByTimeAsync(20_000)
    }
    expect(controller.state.program).toEqual(program)
    const { records } = controller.state
    // One record each for zones 2 and 1; a repeated opening may add more.
    expect(records.length).toBeGreaterThanOrEqual(2)
    const stored = await storedRecords()
    // Equal length together with containment means the same records in any order, with no
    // duplicate and none missing.
    expect(stored).toHaveLength(records.length)
    expect(stored).toEqual(expect.arrayContaining(records))
    return statuses
  }

  // The first command opens the link. A loss at one of these steps happens before the mark, so the
  // status is "failed" and not "ambiguous".
  test.each<RadioStep>(['connect', 'discover', 'services', 'characteristics', 'monitor'])(
    'while connecting: %s',
    async (at) => {
      const garden = await wholeGarden()
      garden.radio.faults = [{ at, effect: 'lose-link' }]
      expect(await workWithOneFault(garden)).toEqual(['settings.read failed'])
    },
  )

  // Pairs the request during which the link is lost with the command that suffers. PIN, settings
  // and valves are read while connecting, hence "failed". Later requests follow the mark, hence
  // "ambiguous". "write settings" hits zone.open, because an opening writes the manual durations
  // first.
  test.each<[ControllerCommand, string]>([
    ['read pin', 'settings.read failed'],
    ['read settings', 'settings.read failed'],
    ['read valves', 'settings.read failed'],
    ['write program', 'program.write ambiguous'],
    ['read program', 'program.write ambiguous'],
    ['write settings', 'zone.open ambiguous'],
    ['write valves', 'zone.open ambiguous'],
    ['read records', 'records.read ambiguous'],
  ])('%s', async (concerned, status) => {
    // The phone can't tell whether the controller acted before the link went, so both moments must
    // lead to the same status.
    for (const fault of ['lose-link-before-effect', 'lose-link-after-effect'] as const) {
      const garden = await wholeGarden()
      garden.controller.faults.set(concerned, fault)
      expect(await workWithOneFault(garden)).toEqual([status])
    }
  })
})

describe('what is refused before anything was written', () => {
  // The messages show which check refuses: parser, validation, or trial encoding as for 101.
  // 36,000 seconds are ten hours, longer than a manual run may last.
  test.each<[string, PlainRecord, string]>([
    ['zone.open', { zone: 5, durationSeconds: 60 }, 'invalid_zone'],
    ['zone.open', { zone: 1, durationSeconds: 36_000 }, 'invalid_manual_duration'],
    ['settings.write', { patch: { standby: null } }, 'no_settings_to_save'],
    ['settings.write', { patch: { colour: null } }, 'unsupported_tidro_setting:colour'],
    ['settings.write', { patch: { standby: 'true' } }, 'invalid_setting:standby'],
    ['settings.write', { patch: { site1Mode: 3 } }, 'invalid_site1_mode'],
    ['settings.write', { patch: { soilSensorThreshold: 101 } }, 'tidro_value_out_of_range:101'],
    ['program.write', { slot: 'B' }, 'program_parameters_required'],
    ['program.write', { slot: 'E', program }, 'program_slot_invalid'],
    ['program.write', { slot: 'B', program: { ...program, startTimesSeconds: [] } }, 'last_start'],
    [
      'program.write',
      { slot: 'B', program: { ...program, siteDurationsSeconds: { lawn: 60 } } },
      'program_site_durations_invalid',
    ],
    [
      'program.write',
      { slot: 'B', program: { ...program, siteDurationsSeconds: { 5: 60 } } },
      'invalid_program_site:5',
    ],
    [
      'program.write',
      { slot: 'B', program: { ...program, parameters: { ...program.parameters, weekdays: '111111' } } },
      'program_weekdays_invalid',
    ],
    ['password.update', { credentialAlias: ' ' }, 'credential_alias_required'],
    ['password.update', { credentialAlias: 'unknown' }, 'tidro_pin_update_secret_missing'],
    ['garden.flood', {}, 'tidro_action_unsupported:irrigation.garden.flood'],
  ])('%s %j: %s', async (action, parameters, message) => {
    const { adapter } = await wholeGarden()
    const phases: string[] = []
    // Called without the router, so that the adapter's error with its code and delivery phase can
    // be inspected.
    const refused = adapter.execute(command(action, parameters), {
      assertCurrent: () => {},
      onDeliveryPhase: (phase) => void phases.push(phase),
    })
    await expect(finished(refused)).rejects.toMatchObject({
      message,
      code: 'tidro_command_not_sent',
      deliveryPhase: 'not-started',
    } satisfies Partial<ControlAdapterError>)
    // An empty list shows that the writing mark was not reached.
    expect(phases).toEqual([])
  })

  test('a zone that is not the one that was chosen', async () => {
    const { adapter } = await wholeGarden()
    // Zone 3 and endpoint zone:2 both exist on this controller; only their disagreement is wrong.
    const mixedUp = command('zone.open', { zone: 3, durationSeconds: 60 }, 'zone:2')
    const options = { assertCurrent: () => {}, onDeliveryPhase: () => {} }
    await expect(finished(adapter.execute(mixedUp, options))).rejects.toThrow(
      'irrigation_endpoint_zone_mismatch',
    )
  })

  // The caller can still stop a command at the moment of the mark by throwing from
  // onDeliveryPhase. The valve stays shut, and the protection of the link must not be left behind.
  test('a command whose garden was left in the last moment', async () => {
    const { adapter, controller, protectedActivities } = await wholeGarden()
    const opening = adapter.execute(command('zone.open', { zone: 1, durationSeconds: 60 }), {
      assertCurrent: () => {},
      onDeliveryPhase() {
        throw new Error('workspace_scope_changed')
      },
    })
    await expect(finished(opening)).rejects.toMatchObject({ deliveryPhase: 'not-started' })
    expect(controller.openSiteMask).toBe(0)
    expect(protectedActivities()).toEqual([])
  })
})

describe('a controller that kept its settings to itself while it was connected', () => {
  const opening = ['zone.open', { zone: 2, durationSeconds: 60 }] as const

  test('is asked again before its first valve opens, and keeps the durations of the others', async () => {
    const { controller, execute } = await wholeGarden()
    // Four different values, so that a duration overwritten by a default would show.
    controller.state.settings.manualDurationsSeconds = [10, 20, 30, 40]
    // The controller stays silent about its settings while connecting, and connecting succeeds all
    // the same. After recover it answers, so the opening can learn the durations.
    controller.faults.set('read settings', 'ignore')
    await execute('runtime.read')
    controller.recover()
    expect(await execute(...opening)).toMatchObject({ status: 'confirmed' })
    expect(controller.openSiteMask).toBe(0b0010)
    // Only zone 2 changes, from 20 to the requested 60 seconds.
    expect(controller.state.settings.manualDurationsSeconds).toEqual([10, 60, 30, 40])
  })

  // The question before the opening runs into silence. That happens before the mark, so the
  // command is "failed", not "ambiguous".
  test('and still does: nothing is sent, and nothing is uncertain', async () => {
    const { controller, execute } = await wholeGarden()
    controller.faults.set('read settings', 'ignore')
    expect(await execute(...opening)).toMatchObject({ status: 'failed' })
    expect(controller.openSiteMask).toBe(0)
  })

  // Two ways of not telling: a refusal, and an answer with nothing in it. Both let the opening go
  // on, unlike silence.
  test.each<ControllerFault>([{ refuseWith: 1 }, { answer: () => [] }])(
    'and never tells them takes those of the phone: %j',
    async (fault) => {
      const { controller, execute } = await wholeGarden()
      controller.faults.set('read settings', fault)
      expect(await execute(...opening)).toMatchObject({ status: 'confirmed' })
      // Bit 0 stands for zone 1, so 0b0010 is zone 2 alone.
      expect(controller.openSiteMask).toBe(0b0010)
      // The defaults of 300 seconds are written for all four zones, then the opening sets zone 2
      // to 60.
      expect(controller.state.settings.manualDurationsSeconds).toEqual([300, 60, 300, 300])
    },
  )
})

// Result 2 proves that the controller said no, so the command has failed. With a lost answer the
// valve did open: the status stays ambiguous, while the observation already shows zone 1 open.
test('a refusal of the controller is final, silence is not', async () => {
  const { controller, execute } = await wholeGarden()
  controller.faults.set('write valves', { refuseWith: 2 })
  const opening = ['zone.open', { zone: 1, durationSeconds: 300 }] as const
  expect(await execute(...opening)).toMatchObject({
    status: 'failed',
    errorCode: 'tidro_device_rejected',
    errorMessage: 'device_result:2',
  })
  controller.faults.set('write valves', 'lose-answer')
  expect(await execute(...opening)).toMatchObject({
    status: 'ambiguous',
    errorCode: 'tidro_command_outcome_unknown',
    observation: { state: { zones: [{ open: true }, {}, {}, {}] } },
  })
})

test('what a controller tells comes with its battery, and with the time of its event', async () => {
  // 87 decivolts are 8.7 volts, which the observation reports as 70 percent.
  const { sessions, execute } = await wholeGarden({ state: { batteryDecivolts: 87 } })
  const { observation } = await execute('runtime.read')
  expect(observation?.state).toMatchObject({ batteryPercent: 70 })
  const session = sessions.get(localDeviceId) ?? expect.unreachable()
  // Without a time of its own, the observation equals the one in the receipt; a given time, here
  // 5, takes its place.
  expect(observationFromSession(localDeviceId, session, 'reported')).toEqual(observation)
  expect(observationFromSession(localDeviceId, session, 'reported', 5)?.observedAt).toBe(5)
})

test('a new PIN is taken from the phone and never told', async () => {
  const { controller, keptPins, execute } = await wholeGarden()
  keptPins.set('NEW', '2580')
  // The spaces around the alias are trimmed before the lookup.
  const receipt = await execute('password.update', { credentialAlias: ' NEW ' })
  expect(controller.state.pin).toBe('2580')
  // The comparison is exact, so a PIN or any other extra field in the receipt would fail it.
  expect(receipt).toEqual({ operationId: 'operation', route: 'ble', status: 'confirmed' })
})

describe('the link of a running valve is protected', () => {
  // Zone 1 runs until 600 seconds, zone 2 until 60. The shorter run started later must not shorten
  // the protection: it still holds at 590 seconds and is gone at 600.
  test('for as long as the longest run', async () => {
    const { controller, execute, protectedActivities } = await wholeGarden()
    await execute('zone.open', { zone: 1, durationSeconds: 600 })
    await execute('zone.open', { zone: 2, durationSeconds: 60 })
    await vi.advanceTimersByTimeAsync(590_000)
    expect(protectedActivities()).toEqual(['valve'])
    await vi.advanceTimersByTimeAsync(10_000)
    expect(controller.openSiteMask).toBe(0)
    expect(protectedActivities()).toEqual([])
  })

  // At 300 seconds half of the run is left. Had the reading started the protection anew with the
  // full 600 seconds, it would still hold at 610.
  test('no longer for having been asked about', async () => {
    const { execute, protectedActivities } = await wholeGarden()
    await execute('zone.open', { zone: 1, durationSeconds: 600 })
    await vi.advanceTimersByTimeAsync(300_000)
    await execute('runtime.read')
    await vi.advanceTimersByTimeAsync(310_000)
    expect(protectedActivities()).toEqual([])
  })

  // Three ends of a run: by command, at the controller's keypad, and by a lost link, which doesn't
  // stop the valve.
  test('until it is closed; a valve that still runs protects the next link', async () => {
    const { controller, execute, protectedActivities } = await wholeGarden()
    await execute('zone.open', { zone: 1, durationSeconds: 600 })
    await execute('zone.close', { zone: 1 })
    expect(protectedActivities()).toEqual([])
    await execute('zone.open', { zone: 1, durationSeconds: 600 })
    // Closes zone 1 at the controller itself; the phone hears of it without having asked, within
    // the 100 milliseconds below.
    controller.useKeypad(1, false)
    await vi.advanceTimersByTimeAsync(100)
    expect(protectedActivities()).toEqual([])

    await execute('zone.open', { zone: 1, durationSeconds: 600 })
    controller.loseLink()
    // Connecting again finds the valve still running and protects the new link, though no opening
    // was sent over it.
    await finished(execute('runtime.read'))
    expect(protectedActivities()).toEqual(['valve'])
  })
})

test('sessions are kept until their device is disconnected', async () => {
  const { radio, central, adapter, sessions, execute } = await wholeGarden()
  // Counts live subscriptions to the central, up on subscribing and down on stopping, so a session
  // that is dropped without unsubscribing would show.
  let followers = 0
  const subscribe = central.subscribeSessions.bind(central)
  vi.spyOn(central, 'subscribeSessions').mockImplementation((listener) => {
    const stop = subscribe(listener)
    followers += 1
    return () => {
      followers -= 1
      stop()
    }
  })
  const probe = () => adapter.probe(command('runtime.read'))
  // Probing opens no session: readiness is unknown until a first command has connected.
  expect(await probe()).toMatchObject({ available: true, readiness: 'unknown' })
  await execute('runtime.read')
  expect(await probe()).toMatchObject({ available: true, readiness: 'ready' })
  expect(await adapter.probe({ ...command('runtime.read'), target: { deviceId: 'other' } })).toMatchObject({
    available: false,
    reason: 'tidro_ble_binding_missing',
  })
  expect(
    await adapter.probe({ ...command(''), action: 'light.power.set', parameters: { on: true } }),
  ).toMatchObject({
    available: false,
    reason: 'tidro_action_unsupported',
  })

  const session = sessions.get(localDeviceId)
  // Ends the links but keeps the sessions, so the next command connects with the same session and
  // adds no second subscription.
  await finished(adapter.disconnectAll())
  expect(radio.connectedIds).toEqual([])
  await execute('runtime.read')
  expect(sessions.all()).toEqual([session])
  expect(followers).toBe(1)
  // Deliberately not awaited: the next command starts while the old session is closing. It must
  // get a new session instead of the one that is going away.
  const disconnected = adapter.disconnect(localDeviceId)
  await execute('runtime.read')
  await disconnected
  expect(session?.getSnapshot().state).toBe('disconnected')
  expect(sessions.get(localDeviceId)?.getSnapshot().state).toBe('ready')
  // Disconnecting a single device drops its session together with the subscription.
  await finished(adapter.disconnect(localDeviceId))
  expect(sessions.all()).toEqual([])
  expect(followers).toBe(0)
})

// The first two ways go through the adapter; the third ends the link in the central, as when
// another device takes the place.
test.each(['disconnect', 'disconnectAll', 'another device needs its place'] as const)(
  'a link that the app has ended is not opened again for the command that used it: %s',
  async (reason) => {
    const { radio, central, controller, adapter, sessions, execute } = await wholeGarden()
    await execute('runtime.read')
    // The valve command is left waiting for an answer, so the link ends in the middle of it, 100
    // milliseconds later.
    controller.faults.set('write valves', 'ignore')
    const opening = execute('zone.open', { zone: 1, durationSeconds: 300 })
    await vi.advanceTimersByTimeAsync(100)
    await finished(
      reason === 'another device needs its place'
        ? central.disconnect(controller.id, 'ble_connection_pool_lru_eviction')
        : adapter[reason](localDeviceId),
    )
    // The command had passed the mark, so the valve may have opened and the outcome is unknown.
    expect(await opening).toMatchObject({
      status: 'ambiguous',
      errorCode: 'tidro_command_outcome_unknown',
      errorMessage: 'tidro_session_closed',
    })
    expect(radio.connectedIds).toEqual([])
    // disconnect removes the session from the registry; the other two ways leave it there for a
    // later command.
    expect(sessions.all()).toHaveLength(reason === 'disconnect' ? 0 : 1)
  },
)

// Creating a session is asynchronous, so the second call arrives before the first has finished. It
// has to share that pending creation, or one controller would get two sessions.
test('overlapping calls get one session', async () => {
  const { central, openSession } = irrigatedGarden()
  const target = await finished(findController(central))
  const create = vi.fn(async (): Promise<TidroSessionController> => openSession().session)
  const sessions = new TidroSessionRegistry(create)
  const [first, second] = await Promise.all([sessions.getOrCreate(target), sessions.getOrCreate(target)])
  expect(second).toBe(first)
  expect(create).toHaveBeenCalledOnce()
})
