/*
 * Runs the session's operations against a simulated irrigation controller under fake timers.
 * `connected` opens a session and empties its logs, so that a test sees just what its own calls
 * caused. Faults set per command make the controller refuse, stay silent, lose an answer or change
 * it. The tests then compare three views: the state in the simulator, the commands sent, and the
 * observations and snapshot that the session offers.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type {
  ControllerCommand,
  ControllerFault,
} from '../../../simulator/irrigation-controller/irrigation-controller'
import {
  findController,
  finished,
  irrigatedGarden,
} from '../../../simulator/irrigation-controller/irrigation-controller.fixture'
import type { TidroModel } from '../../model/controller-model'
import { wateringProgram } from '../../model/programs/program.fixture'
import { fieldOf, isSameField, KLV, type KlvField, PROGRAM_KLV, SETTINGS_KLV } from '../../protocol'
import type { TidroCommandTrace } from '../command-queue'
import { giveWay } from '../give-way'
import type { TidroSessionOptions } from '../session-controller'
import type { TidroSessionObservation } from '../session-events'
import { applyAcknowledgedZoneAction } from './valves'

// Has to come before any session is opened: command timeouts, countdowns and reconnects all run on
// these timers, and `connected` advances them itself. Real timers return after each test so that
// none inherits a faked clock.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A session that is ready, and what it sent and observed since then. */
async function connected(
  options?: Parameters<typeof irrigatedGarden>[0],
  {
    faults = [],
    ...sessionOptions
  }: Partial<TidroSessionOptions> & { faults?: [ControllerCommand, ControllerFault][] } = {},
) {
  // Faults are in place before the session connects, so they also strike the reads made while
  // connecting. That is how a test gets a session which never learned the settings.
  const garden = irrigatedGarden(options)
  for (const [command, fault] of faults) garden.controller.faults.set(command, fault)
  const commands: TidroCommandTrace[] = []
  const { session, events } = garden.openSession({
    onCommand: (trace) => commands.push(trace),
    ...sessionOptions,
  })
  await finished(session.connect(await finished(findController(garden.central))))
  // The controller gets its time right after.
  await vi.advanceTimersByTimeAsync(100)
  // Both logs are emptied in place. `onCommand` pushes into this very array, so a new one would
  // stay empty. Without this step, counts and positions in the tests would include the traffic of
  // connecting.
  commands.length = 0
  events.length = 0
  // A function, so that it reads the log at the moment of asking. Events that carry no
  // observation, such as a battery alert, drop out.
  const observations = () =>
    events.flatMap((event): TidroSessionObservation[] => ('observation' in event ? [event.observation] : []))
  const sent = () => commands.map(({ type, fields }) => `${type} ${fields}`)
  return { ...garden, session, events, observations, sent }
}

/**
 * Writes a field the way it appears in a command trace, so key 1 with id 2 becomes "1:2". The
 * expected commands below depend on this match.
 */
const identityOf = ({ key, keyId }: { key: number; keyId: number }) => `${key}:${keyId}`
const openValve = `write ${identityOf(KLV.siteOnOff)}`
const storeDurations = `write ${identityOf(SETTINGS_KLV.manualDurationsSeconds)}`

describe('valves', () => {
  test('the duration is stored first, also when somebody has changed it at the controller', async () => {
    const { session, controller, sent, observations } = await connected()
    // Durations travel as one list for all valves, so storing 600 for zone 2 must repeat the 300
    // of the three others. The mask has one bit per valve, the lowest for zone 1: zone 2 alone
    // gives 2.
    const opened = await finished(session.openZone(2, 600))
    expect(sent().slice(0, 2)).toEqual([storeDurations, openValve])
    expect(controller.state.settings.manualDurationsSeconds).toEqual([300, 600, 300, 300])
    expect(controller.openSiteMask).toBe(2)
    expect(opened).toMatchObject({
      quality: 'reported',
      runtime: { openSiteMask: 2, totalSeconds: [0, 600, 0, 0] },
    })
    // The length of the list counts too: one observation for the stored durations, one for the
    // accepted opening and one for the state the controller then reported. An operation that
    // observed something twice would fail here.
    expect(observations()).toMatchObject([
      {
        category: 'settings',
        quality: 'acknowledged',
        changes: { manualDurationsSeconds: [300, 600, 300, 300] },
      },
      {
        category: 'runtime',
        quality: 'acknowledged',
        zoneAction: { zone: 2, on: true, durationSeconds: 600 },
      },
      { category: 'runtime', quality: 'reported' },
    ])

    await finished(session.closeZone(2))
    expect(controller.openSiteMask).toBe(0)
    // Changes the duration behind the session's back. The session last stored 600 itself, so if it
    // skipped the write because nothing seemed to change, the valve would run for 7200 seconds.
    controller.state.settings.manualDurationsSeconds[1] = 7200
    await finished(session.openZone(2, 600))
    expect(controller.state.runs.get(2)?.totalSeconds).toBe(600)
  })

  test('valves opened side by side each run for their own time, and the last wish holds', async () => {
    const { session, controller } = await connected()
    // An opening takes two writes, and the durations are shared by all valves. If the second
    // opening's list replaced the first one's entry before zone 1 opened, zone 1 would run for a
    // wrong time.
    await finished(Promise.all([session.openZone(1, 600), session.openZone(2, 60)]))
    const runs = [...controller.state.runs].map(([site, { totalSeconds }]) => [site, totalSeconds])
    expect(runs).toEqual([
      [1, 600],
      [2, 60],
    ])

    // A settings write that touches the same durations must not slip between storing 90 seconds
    // and opening zone 3, or the valve would run for 5.
    const manualDurationsSeconds = [5, 5, 5, 5]
    await finished(Promise.all([session.openZone(3, 90), session.writeSettings({ manualDurationsSeconds })]))
    expect(controller.state.runs.get(3)?.totalSeconds).toBe(90)

    // The closing was asked last, so zone 4 must end up closed. Zones 1 to 3 are still open from
    // before: 1 + 2 + 4 = 7, without the 8 of zone 4.
    await finished(Promise.all([session.openZone(4, 120), session.closeZone(4)]))
    expect(controller.openSiteMask).toBe(7)
  })

  test('all valves are closed before anything is read, also what is asked in the background', async () => {
    const { session, sent } = await connected()
    // A closing cuts this interruptible read short, which makes it fail. `giveWay` catches that
    // failure and asks again; without it the `Promise.all` below would reject.
    const asked = giveWay(() => session.readSettings({ priority: 'background', interruptible: true }))
    await finished(Promise.all([asked, ...[1, 2, 3, 4].map((zone) => session.closeZone(zone))]))
    // The question was on the air already.
    expect(sent().slice(1, 5)).toEqual(Array(4).fill(openValve))
  })

  test('what still waits when the session connects anew is not done behind its back', async () => {
    const { session, controller } = await connected()
    // Settled rather than awaited directly, because both openings are expected to fail. The
    // handler is attached before reconnecting, so neither rejection goes unhandled while the old
    // link is closed.
    const openings = Promise.allSettled([session.openZone(1, 300), session.openZone(2, 300)])
    await finished(session.reconnect())
    expect(await finished(openings)).toMatchObject(
      Array(2).fill({ reason: { message: 'tidro_session_closed' } }),
    )
    expect(controller.openSiteMask).toBe(0)
  })

  // `heldChecks` is the number of checks that pass before the wish is taken back. With 0 the first
  // check fails and the stored duration stays at 300. With 1 the duration of 600 has been written
  // already and only the opening is left out.
  test.each([
    { when: 'it waits for another valve', heldChecks: 0, seconds: 300 },
    { when: 'its duration is stored', heldChecks: 1, seconds: 600 },
  ])('an opening taken back while $when opens nothing', async ({ heldChecks, seconds }) => {
    const { session, controller } = await connected()
    let checks = 0
    const assertWanted = () => {
      if (checks++ === heldChecks) throw new Error('taken_back')
    }
    const openings = [session.openZone(1, 600), session.openZone(2, 600, assertWanted)]
    // The failure may carry more text than the thrown message, hence the partial match. A mask of
    // 1 shows that zone 1 opened undisturbed and zone 2 didn't.
    expect(await finished(Promise.allSettled(openings))).toMatchObject([
      { status: 'fulfilled' },
      { reason: { message: expect.stringContaining('taken_back') } },
    ])
    expect(controller.openSiteMask).toBe(1)
    expect(controller.state.settings.manualDurationsSeconds[1]).toBe(seconds)
  })

  test('a duration that may have been stored is written again', async () => {
    const { session, controller } = await connected()
    // The write goes unanswered, so the controller may hold 300 or 600. The next wish equals the
    // old 300 on purpose: a session that still trusted that value would skip the write, and the
    // valve could run for 600.
    controller.faults.set('write settings', 'lose-answer')
    await expect(finished(session.openZone(1, 600))).rejects.toThrow('command_timeout:')
    controller.recover()
    await finished(session.openZone(1, 300))
    expect(controller.state.runs.get(1)?.totalSeconds).toBe(300)
  })

  test('a duration that only an earlier link knew of is written again', async () => {
    // Settings can't be read here, so the session knows a duration only from its own writes.
    const { session, controller } = await connected(
      { model: 'RQ161TN' },
      { faults: [['read settings', { refuseWith: 1 }]] },
    )
    await finished(session.openZone(1, 300))
    controller.faults.set('write settings', 'lose-answer')
    await expect(finished(session.openZone(1, 600))).rejects.toThrow('command_timeout:')
    // Lifts just this one fault. Reading settings is still refused, so the new link can't find out
    // the stored duration either and has to write 300 again, although that was the last value
    // known to be confirmed.
    controller.faults.delete('write settings')
    await finished(session.reconnect())
    await finished(session.openZone(1, 300))
    expect(controller.state.runs.get(1)?.totalSeconds).toBe(300)
  })

  test('a valve that was opened anew shows its new time, although nothing told of it', async () => {
    const { session, controller } = await connected()
    await finished(session.openZone(1, 300))
    // Silences what the controller tells by itself. With the answer to the opening lost as well, a
    // fresh read is the only source for the new run.
    vi.spyOn(controller, 'report').mockReturnValue()
    controller.faults.set('write valves', 'lose-answer')
    await expect(finished(session.openZone(1, 600))).rejects.toThrow('command_timeout:')
    const { remainingSeconds } = await finished(session.readRuntime())
    // The first run was for 300 seconds, so more than 580 can only belong to the second. The gap
    // to 600 leaves room for the time spent waiting for the lost answer.
    expect(remainingSeconds[0]).toBeGreaterThan(580)
  })

  test('without the other durations only a single valve can be opened', async () => {
    // With one valve the list of durations is complete with the wished value alone. With two, the
    // other valve's entry is unknown and would be overwritten by a guess, so the opening fails
    // before anything is sent.
    const faults: [ControllerCommand, ControllerFault][] = [['read settings', 'ignore']]
    const single = await connected({ model: 'RQ161TN' }, { faults })
    await finished(single.session.openZone(1, 120))
    expect(single.controller.state.settings.manualDurationsSeconds).toEqual([120])

    const double = await connected({ model: 'RQ162TN' }, { faults })
    await expect(double.session.openZone(1, 120)).rejects.toThrow('manual_duration_snapshot_required')
    expect(double.sent()).toEqual([])
  })

  // Zone 5 doesn't exist on a controller with four valves. Of the durations, 4 is too short,
  // 36,000 too long and 12.5 not a whole number. The checks come before any command, so nothing is
  // sent, not even the durations.
  test.each([
    { zone: 5, seconds: 60, problem: 'invalid_zone:5' },
    { zone: 1, seconds: 4, problem: 'invalid_manual_duration' },
    { zone: 1, seconds: 36_000, problem: 'invalid_manual_duration' },
    { zone: 1, seconds: 12.5, problem: 'invalid_manual_duration' },
  ])('zone $zone for $seconds s: $problem', async ({ zone, seconds, problem }) => {
    const { session, sent } = await connected()
    await expect(session.openZone(zone, seconds)).rejects.toThrow(problem)
    expect(sent()).toEqual([])
  })

  test('an opened valve counts as open when the controller goes silent, and other countdowns run on', async () => {
    const { session, controller, events } = await connected()
    await finished(session.openZone(1, 300))
    await vi.advanceTimersByTimeAsync(60_000)
    // Set after zone 1 has opened normally, so its run is known from a report, while zone 2 has no
    // more than the accepted command behind it. That is why the result is "acknowledged" and not
    // "reported".
    controller.faults.set('read valves', 'ignore')
    const opened = await finished(session.openZone(2, 600))
    expect(opened.quality).toBe('acknowledged')
    expect(opened.runtime).toMatchObject({ openSiteMask: 3, totalSeconds: [300, 600, 0, 0] })
    expect(opened.runtime.remainingSeconds.slice(1)).toEqual([600, 0, 0])
    // Zone 1 has used 60 of its 300 seconds. A precision of -1 allows a difference of less than 5
    // seconds, which covers the time taken by commands and the unanswered read.
    expect(opened.runtime.remainingSeconds[0]).toBeCloseTo(240, -1)
    expect(events.filter(({ type }) => type === 'protocol-error')).toHaveLength(1)
  })

  test.each<{ what: string; told: KlvField[] }>([
    { what: 'are missing', told: [] },
    { what: 'have another length', told: [{ ...KLV.siteState, value: Uint8Array.of(0, 0) }] },
  ])('water runs on where the open valves $what in an answer, also on a new link', async ({ told }) => {
    const { session, controller } = await connected()
    // Keeps the true answer but takes out the field for the open valves, then adds what the case
    // tells instead: nothing, or a value of two bytes that can't be used.
    const answer = (fields: KlvField[]) => [
      ...fields.filter((field) => !isSameField(field, KLV.siteState)),
      ...told,
    ]
    controller.faults.set('read valves', { answer })
    const opened = await finished(session.openZone(2, 600))
    expect(opened).toMatchObject({ quality: 'reported', runtime: { openSiteMask: 2 } })

    // The fault outlasts the link, so the new one learns nothing about open valves either. The run
    // must be carried over from before: an absent field doesn't mean that the valves are closed.
    controller.loseLink()
    await finished(session.reconnect())
    expect(session.getSnapshot().runtime).toMatchObject({ openSiteMask: 2, totalSeconds: [0, 600, 0, 0] })

    controller.loseLink()
    // One second past the 600 of the run. As the controller still doesn't tell its open valves,
    // the session has to end the run by its own reckoning.
    await vi.advanceTimersByTimeAsync(601_000)
    await finished(session.reconnect())
    expect(session.getSnapshot().runtime).toMatchObject({ openSiteMask: 0 })
  })

  test('closing keeps the total and the other valves', () => {
    const runtime = {
      batteryDecivolts: 85,
      soilMoistureLevel: null,
      wiredRainWet: null,
      openSiteMask: 5,
      remainingSeconds: [100, 0, 200],
      totalSeconds: [300, 0, 600],
      capturedAt: 1000,
    }
    // Ten seconds lie between the two moments, so zone 1 goes from 100 to 90 while zone 3 drops to
    // 0. Clearing the 4 of zone 3 from mask 5 leaves 1. Moments are in milliseconds, countdowns in
    // seconds.
    expect(applyAcknowledgedZoneAction(runtime, { zone: 3, on: false }, 11_000)).toEqual({
      ...runtime,
      openSiteMask: 1,
      remainingSeconds: [90, 0, 0],
      capturedAt: 11_000,
    })
  })
})

test('settings join what is known, and each counts as confirmed once', async () => {
  const { session, controller } = await connected()
  const known = session.getSnapshot().settings
  // The answer holds a single field. Settings it doesn't mention must keep their known values, and
  // the later write must keep `standby` from this read.
  controller.faults.set('read settings', { answer: () => [fieldOf(SETTINGS_KLV.standby, true)] })
  expect(await finished(session.readSettings())).toEqual({ ...known, standby: true })
  const changes = { soilSensorThreshold: 40 }
  expect(await finished(session.writeSettings(changes))).toEqual({ ...known, standby: true, ...changes })
  expect(controller.state.settings.soilSensorThreshold).toBe(40)
})

// A refusal proves that the old value still stands, so the setting stays fresh. After a lost
// answer either value is possible, so it no longer counts as fresh. A setting that wasn't part of
// the write is untouched in both cases.
test.each<{ fault: ControllerFault; isKnown: boolean }>([
  { fault: 'lose-answer', isKnown: false },
  { fault: { refuseWith: 1 }, isKnown: true },
])('after a change answered with $fault the setting is known: $isKnown', async ({ fault, isKnown }) => {
  const { session, controller } = await connected()
  controller.faults.set('write settings', fault)
  await expect(finished(session.writeSettings({ standby: true }))).rejects.toThrow()
  const { freshSettings } = session.getSnapshot()
  expect(freshSettings.includes('standby')).toBe(isKnown)
  expect(freshSettings).toContain('soilSensorThreshold')
})

describe('programs', () => {
  const program = wateringProgram({ slot: 3, tag: 'C', siteDurationsSeconds: { 1: 60, 2: 120 } })

  test('a written program is read back', async () => {
    const { session, controller, observations } = await connected({ model: 'RQ162TN' })
    expect(await finished(session.readProgram())).toBeNull()
    expect(await finished(session.writeProgram(program, false))).toMatchObject(program)
    expect(controller.state.program).toEqual(program)
    // Writing adds one observation, not two: the acceptance isn't observed separately when the
    // program can be read back.
    expect(observations()).toMatchObject([
      { category: 'program', quality: 'reported', program: null },
      { category: 'program', quality: 'reported', program },
    ])
  })

  // `support` tells false and null apart. False means that the program is known to be unreadable,
  // through the model or a refusal. Null leaves it open, because silence proves neither. In all
  // three cases the write succeeds, with the quality "acknowledged", as nothing was read back.
  test.each<{ case: string; model: TidroModel; fault: ControllerFault; support: boolean | null }>([
    { case: 'a model that has none to tell', model: 'RQ168TN', fault: 'lose-answer', support: false },
    { case: 'firmware that refuses', model: 'RQ162TN', fault: { refuseWith: 1 }, support: false },
    { case: 'firmware that stays silent', model: 'RQ162TN', fault: 'ignore', support: null },
  ])('without a program to read, accepting it confirms it: $case', async ({ model, fault, support }) => {
    const { session, controller, observations } = await connected({ model })
    controller.faults.set('read program', fault)
    expect(await finished(session.writeProgram(program, false))).toEqual(program)
    expect(controller.state.program).toEqual(program)
    expect(observations()).toMatchObject([{ category: 'program', quality: 'acknowledged', program }])
    expect(session.getSnapshot().protocolCapabilities?.programReadback).toBe(support)
  })

  test('another program than the written one is a failure, and not kept as what the controller runs', async () => {
    const { session, controller, observations } = await connected()
    // Changes just the weekdays in an otherwise true answer, so one differing field is enough for
    // a mismatch. The failed write must leave no observation, or others would take the program for
    // the running one.
    controller.faults.set('read program', {
      answer: (fields) =>
        fields.map((field) =>
          identityOf(field) === identityOf(PROGRAM_KLV.weekdays)
            ? fieldOf(PROGRAM_KLV.weekdays, '0000001')
            : field,
        ),
    })
    await expect(finished(session.writeProgram(program, false))).rejects.toThrow('program_readback_mismatch')
    expect(observations()).toEqual([])
    const withoutStart = { ...program, startTimesSeconds: [] }
    await expect(session.writeProgram(withoutStart, false)).rejects.toThrow('last_start')
  })

  test.each(['RQ164TN', 'RQ168TN'] as const)(
    'after an unclear write nobody claims to know what a %s runs',
    async (model) => {
      // The first write succeeds, so there is a known program to give up. The second sends the
      // same program, and even then its lost answer must replace that knowledge with "uncertain"
      // and null.
      const { session, controller, observations } = await connected({ model })
      await finished(session.writeProgram(program, false))
      controller.faults.set('write program', 'lose-answer')
      await expect(finished(session.writeProgram(program, false))).rejects.toThrow('command_timeout')
      expect(observations().at(-1)).toMatchObject({
        category: 'program',
        quality: 'uncertain',
        program: null,
      })
      expect(session.getSnapshot().protocolCapabilities?.programReadback).not.toBe(true)
    },
  )
})

describe('records', () => {
  const run = { siteNumber: 1, mode: 1, resultCode: 0, startedAtSeconds: 1_700_000_000, durationSeconds: 60 }

  test('a run that the controller tells twice counts once', async () => {
    const { session, controller, observations } = await connected({ state: { records: [run, run] } })
    // Two equal records become one, which also gets the id of the device. Deleting them and
    // reading an empty list add no observation, so the count stays at 1.
    expect(await finished(session.readRecords())).toEqual([{ ...run, deviceId: 'valves' }])
    await finished(session.deleteRecords())
    expect(controller.state.records).toEqual([])
    expect(await finished(session.readRecords())).toEqual([])
    expect(observations()).toHaveLength(1)
  })

  test('reading them gives way to a valve', async () => {
    const { session, controller } = await connected()
    controller.faults.set('read records', 'ignore')
    // The expectation is attached at once, so that the rejection finds a handler when it comes.
    // There is no `giveWay` around the read, so the interruption itself reaches the caller.
    const reading = expect(session.readRecords()).rejects.toThrow('command_preempted_by_interactive')
    // Ten seconds are more than the 8 of an ordinary command but less than the 45 allowed for
    // records, so the read is still waiting when the valve is opened.
    await vi.advanceTimersByTimeAsync(10_000)
    await finished(session.openZone(1, 300))
    await reading
    expect(controller.openSiteMask).toBe(1)
  })
})

describe('a new PIN', () => {
  test('is written and read back', async () => {
    const { session, controller, observations } = await connected()
    // The PIN is text: as a number, 0417 would lose its leading zero. `credentialPersisted` is
    // false because this controller's identity isn't proven, and the PIN itself must not turn up
    // in any observation.
    await finished(session.updatePassword('0417'))
    expect(controller.state.pin).toBe('0417')
    expect(session.getSnapshot().passwordConfigured).toBe(true)
    expect(observations()).toMatchObject([
      { category: 'password', configured: true, credentialPersisted: false },
    ])
    expect(JSON.stringify(observations())).not.toContain('0417')
  })

  test('is a failure when the controller has another one, but not when it is silent', async () => {
    const { session, controller, sent } = await connected()
    await expect(session.updatePassword('12a4')).rejects.toThrow('invalid_legacy_pin')
    expect(sent()).toEqual([])
    // The write is accepted but another PIN comes back, so `passwordConfigured` must stay false.
    // Silence contradicts nothing: the accepted write then stands, and whether the PIN can be read
    // back remains null.
    controller.faults.set('read pin', { answer: () => [fieldOf(KLV.password, '9999')] })
    await expect(finished(session.updatePassword('0417'))).rejects.toThrow('device_password_write_mismatch')
    expect(session.getSnapshot().passwordConfigured).toBe(false)
    controller.faults.set('read pin', 'ignore')
    await finished(session.updatePassword('0417'))
    expect(session.getSnapshot()).toMatchObject({
      passwordConfigured: true,
      protocolCapabilities: { passwordReadback: null },
    })
  })

  test('is kept by the session when the firmware proves which controller it is', async () => {
    const { session, keptPins } = await connected(undefined, {
      identityReader: {
        capability: 'device-identity-v1',
        // Given in lower case on purpose. The PIN must be kept under the upper-case form, or a
        // later lookup by the normalised id would miss it.
        readHardwareId: async () => 'a4:c1:38:0f:42:40',
      },
    })
    await finished(session.updatePassword('0417'))
    expect(keptPins).toEqual(new Map([['A4:C1:38:0F:42:40', '0417']]))
  })
})

test('the controller gets the time and the time zone', async () => {
  const { session, controller } = await connected()
  // The 999 milliseconds must be cut off, not rounded up. The faked offset makes the test
  // independent of the machine's time zone: -120 minutes means two hours east of UTC, so 7200
  // seconds.
  const date = new Date(1_750_000_000_999)
  vi.spyOn(date, 'getTimezoneOffset').mockReturnValue(-120)
  await finished(session.syncClock(date))
  expect(controller.state.settings).toMatchObject({
    deviceTimeSeconds: 1_750_000_000,
    timezoneOffsetSeconds: 7200,
  })
})

describe('what the controller tells by itself', () => {
  test('a run at the keypad, its end and its record', async () => {
    const { session, controller, observations } = await connected()
    // Opens valve 3 without any command from the session, so the mask of 4 and the 300 seconds can
    // only come from what the controller sends.
    controller.useKeypad(3, true)
    await vi.advanceTimersByTimeAsync(0)
    expect(session.getSnapshot().runtime).toMatchObject({ openSiteMask: 4, remainingSeconds: [0, 0, 300, 0] })
    await vi.advanceTimersByTimeAsync(300_000)
    expect(session.getSnapshot().runtime).toMatchObject({ openSiteMask: 0, remainingSeconds: [0, 0, 0, 0] })
    // Leaves out the observation of the start. What follows must be exactly the end of the run and
    // then its record.
    expect(observations().slice(1)).toMatchObject([
      { category: 'runtime', quality: 'reported' },
      {
        category: 'records',
        records: [{ siteNumber: 3, mode: 2, durationSeconds: 300, deviceId: 'valves' }],
      },
    ])
  })

  test('its battery', async () => {
    const { controller, events } = await connected()
    // Code 3 is sent as well but must raise no event: the exact comparison allows just the two
    // alerts.
    for (const code of [1, 2, 3]) controller.alertBattery(code)
    await vi.advanceTimersByTimeAsync(0)
    expect(events).toEqual([
      { type: 'battery-alert', code: 1, level: 'low' },
      { type: 'battery-alert', code: 2, level: 'critical' },
    ])
  })
})
