/*
 * Drives whole sessions against a simulated garden, through connecting, the clock, the PIN and the
 * ways a link ends. The tests check both what the session tells and what the simulated controller,
 * radio and PIN store hold afterwards. Faults are set per command and lifted by `recover`. The
 * timers are fake, so a wait passes only when a test advances the clock or hands its promise to
 * `finished`. Where a rejection comes while the test does something else, its expectation is
 * attached beforehand, so that the promise doesn't fail unhandled.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { appState } from '../../platform/app-state.node'
import type {
  ControllerCommand,
  ControllerFault,
} from '../../simulator/irrigation-controller/irrigation-controller'
import {
  findController,
  finished,
  irrigatedGarden,
  localDeviceId,
} from '../../simulator/irrigation-controller/irrigation-controller.fixture'
import { wateringProgram } from '../model/programs/program.fixture'
import { createDefaultSettingsSnapshot, type TidroSettingsSnapshot } from '../model/settings'
import { TIDRO_DRIVER_ID } from './gatt-profile'
import type { TidroSessionEvent } from './session-events'

beforeEach(() => void vi.useFakeTimers())
// The clock, the stubbed time zone and the app state are shared by the tests; a hidden app or a
// foreign zone would otherwise last into the next one.
afterEach(() => {
  vi.useRealTimers().unstubAllEnvs()
  appState.change('active')
})

/**
 * The name under which this controller's PIN lies in `keptPins`.
 */
const mac = 'A4:C1:38:0F:42:40'

/**
 * The controller is found but not connected yet: tests set faults, kept PINs or a wrong clock
 * first and then call `connect`. The pins are the user's answers in their order; when they run
 * out, the next question counts as given up.
 */
async function openedGarden(...[options, pins]: Parameters<typeof irrigatedGarden>) {
  const garden = irrigatedGarden(options, pins)
  const { session, events } = garden.openSession()
  const target = await finished(findController(garden.central))
  return { ...garden, session, events, target, connect: () => finished(session.connect(target)) }
}

/**
 * Many snapshots share a state, so repeats in a row are dropped: idle, connecting, connecting,
 * ready becomes idle, connecting, ready. A state that comes back later is kept.
 */
const statesOf = (events: TidroSessionEvent[]) =>
  events
    .flatMap((event) => (event.type === 'snapshot' ? [event.snapshot.state] : []))
    .filter((state, index, states) => state !== states[index - 1])

/**
 * Turns each observation into a text such as "reported runtime" and leaves out events that carry
 * none.
 */
const observed = (events: TidroSessionEvent[]) =>
  events.flatMap(({ type, ...event }) =>
    'observation' in event ? [`${event.observation.quality} ${event.observation.category}`] : [],
  )

const count = (events: TidroSessionEvent[], type: TidroSessionEvent['type']) =>
  events.filter((event) => event.type === type).length

describe('connecting', () => {
  test('a session learns everything about its controller on the way to "ready"', async () => {
    const { events, connect } = await openedGarden({ state: { pin: '0417' } }, ['0417'])
    const snapshot = await connect()
    expect(statesOf(events)).toEqual([
      ...['idle', 'connecting', 'discovering', 'subscribing', 'authenticating', 'identifying'],
      ...['initializing', 'ready'],
    ])
    // `programReadback` is still null: connecting doesn't settle whether the program can be read.
    expect(snapshot).toMatchObject({
      localDeviceId,
      sessionId: 'a4:c1:38:0f:42:40:1',
      firmwareVersion: '01.02',
      passwordConfigured: true,
      protocolCapabilities: {
        passwordReadback: true,
        settingsReadback: true,
        programReadback: null,
        stableHardwareIdentity: false,
      },
      runtime: { openSiteMask: 0, batteryDecivolts: 85, remainingSeconds: [0, 0, 0, 0] },
      error: null,
    })
    expect(snapshot.settings?.confirmedFields).toHaveLength(13)
    expect(observed(events)).toEqual(['reported settings', 'reported runtime'])
  })

  test('a hidden app, which may have no timers, connects too', async () => {
    const { session, target } = await openedGarden({ state: { pin: '0417' } }, ['0417'])
    appState.change('background')
    const connecting = session.connect(target)
    // Only promise callbacks run here, the fake clock stands still. A step that waited for a timer
    // would keep the state short of "ready".
    for (let turn = 0; turn < 200; turn++) await Promise.resolve()
    expect(session.getSnapshot().state).toBe('ready')
    await finished(connecting)
  })

  test('a connected session is used as it is, and an attempt under way is joined', async () => {
    const { session, target, central, connect } = await openedGarden()
    const open = vi.spyOn(central, 'connect')
    const elsewhere = { ...target, localDeviceId: 'other' }
    // The second call names another device and still gets the first one's snapshot: an attempt
    // under way is joined whatever its target.
    const [first, second] = await finished(Promise.all([session.connect(target), session.connect(elsewhere)]))
    expect(second).toBe(first)
    expect(await connect()).toBe(first)
    expect(open).toHaveBeenCalledOnce()
  })

  test('old firmware that answers few questions connects all the same', async () => {
    const { controller, connect, events } = await openedGarden({
      hasFirmwareCharacteristic: false,
      firmwareVersion: '',
      state: { pin: '0417' },
    })
    // The two faults lead to different findings below: silence leaves the PIN readback unknown
    // (null), a refusal settles that the settings can't be read (false).
    controller.faults.set('read pin', 'ignore')
    controller.faults.set('read settings', { refuseWith: 3 })
    expect(await connect()).toMatchObject({
      firmwareVersion: '',
      passwordConfigured: null,
      protocolCapabilities: { passwordReadback: null, settingsReadback: false },
      settings: null,
    })
    expect(observed(events)).toEqual(['reported runtime'])
  })

  test('a controller that does not tell what it is doing is no use', async () => {
    const { radio, controller, session, connect } = await openedGarden()
    // Unlike the PIN and the settings above, the running state must be told: without it connecting
    // fails and the link is closed again.
    controller.faults.set('read valves', 'ignore')
    await expect(connect()).rejects.toThrow('command_timeout:')
    expect(session.getSnapshot()).toMatchObject({
      state: 'error',
      error: expect.stringMatching('command_timeout:'),
    })
    expect(radio.connectedIds).toEqual([])

    controller.recover()
    expect(await connect()).toMatchObject({ state: 'ready', error: null })
  })
})

describe("the controller's clock", () => {
  const hour = 3600

  // `offBy` and `offsetBy` are the seconds by which the clock and its time zone are wrong before
  // connecting, `leftOffBy` what may remain of the first a minute later. An error of 20 seconds is
  // left alone, one of 60 is put right.
  test.each<{
    case: string
    offBy?: number
    offsetBy?: number
    fault?: [ControllerCommand, ControllerFault]
    isReadOnly?: boolean
    leftOffBy?: number
  }>([
    { case: 'from before summer time', offsetBy: -hour },
    { case: 'after a flat battery', offBy: -50 * 365 * 24 * hour },
    { case: 'a minute fast', offBy: 60 },
    { case: 'nearly right', offBy: 20, leftOffBy: 20 },
    { case: 'never told', offBy: hour, fault: ['read settings', { refuseWith: 3 }] },
    { case: 'with lost answers', offBy: hour, fault: ['write clock', 'lose-answer'] },
    { case: 'that nobody may set', offBy: hour, fault: ['write clock', { refuseWith: 3 }], leftOffBy: hour },
    { case: "on a guest's phone", offBy: hour, isReadOnly: true, leftOffBy: hour },
  ])('$case', async ({ offBy = 0, offsetBy = 0, fault, isReadOnly, leftOffBy = 0 }) => {
    // The zone comes first, because a date text without Z is read as local time. Berlin is two
    // hours ahead of UTC in July, hence the 2 * hour below.
    vi.stubEnv('TZ', 'Europe/Berlin')
    vi.setSystemTime('2024-07-01T12:00')
    const { controller, session, target } = await openedGarden()
    const { settings } = controller.state
    settings.deviceTimeSeconds = Date.now() / 1000 + offBy
    settings.timezoneOffsetSeconds = 2 * hour + offsetBy
    if (fault) controller.faults.set(...fault)
    expect(await finished(session.connect({ ...target, isReadOnly }))).toMatchObject({ state: 'ready' })
    await vi.advanceTimersByTimeAsync(60_000)
    // A precision of -1 allows less than 5 seconds of difference, so an error of 20 can't pass for
    // none.
    expect(settings.deviceTimeSeconds - Date.now() / 1000).toBeCloseTo(leftOffBy, -1)
    expect(settings.timezoneOffsetSeconds).toBe(2 * hour)
  })

  // Setting the clock may jump over a start or bring it back. Slow: at 20:00:10 the controller
  // shows 19:59:30, so the start at 20:00 is still ahead of it and would be skipped. Fast: at
  // 19:59:30 it shows 20:00:10, has already run, and would reach 20:00 a second time.
  test.each([
    { case: 'slow', from: '2024-07-01T19:00', start: 20, offBy: -40, visit: '2024-07-01T20:00:10' },
    { case: 'fast', from: '2024-07-01T19:00', start: 20, offBy: 40, visit: '2024-07-01T19:59:30' },
    // It still shows 2:10, and then already 3:10.
    { case: 'from before summer time', from: '2024-03-30T19:00', start: 2.5, visit: '2024-03-31T01:10Z' },
    { case: 'still in summer time', from: '2024-10-26T19:00', start: 2.5, visit: '2024-10-27T01:10Z' },
  ])(
    '$case at a start, is set right without costing or doubling the run',
    async ({ from, start, offBy = 0, visit }) => {
      // In October it is the other way round from March: at 01:10Z the controller still shows 3:10
      // and has run at 2:30, but the right time is 2:10, so 2:30 comes again 20 minutes later.
      vi.stubEnv('TZ', 'Europe/Berlin')
      const { controller, session, connect } = await openedGarden({ model: 'RQ162TN' })
      vi.setSystemTime(from)
      await connect()
      // A start of 2.5 becomes 9000 seconds after midnight, which is 2:30. The run takes 5
      // seconds, so the fast clock's run is over before the visit.
      const program = wateringProgram({ startTimesSeconds: [start * hour], siteDurationsSeconds: { 1: 5 } })
      await finished(session.writeProgram(program, false))
      await finished(session.disconnect())

      // Time stops a minute before the visit to put the clock wrong, then goes on, so that the
      // controller lives through that last minute by its wrong clock.
      await vi.advanceTimersByTimeAsync(new Date(visit).getTime() - Date.now() - 60_000)
      controller.state.settings.deviceTimeSeconds += offBy
      await vi.advanceTimersByTimeAsync(60_000)
      await connect()
      // Long enough for a second run to show, the repeated 2:30 in October included.
      await vi.advanceTimersByTimeAsync(2 * hour * 1000)
      const { settings, records } = controller.state
      expect(settings.deviceTimeSeconds).toBeCloseTo(Date.now() / 1000, -1)
      // JavaScript counts the offset in minutes and with the opposite sign: -120 in a Berlin
      // summer gives 7200 seconds.
      expect(settings.timezoneOffsetSeconds).toBe(new Date().getTimezoneOffset() * -60)
      // A skipped run would leave no record, a doubled one two.
      expect(records).toHaveLength(1)
    },
  )

  test('is set even when its first answers are lost before they took effect', async () => {
    const { controller, connect } = await openedGarden()
    // Here the write has no effect at all, unlike "lose-answer" in the table above. Connecting
    // succeeds regardless, and the clock is set by a later try, once the controller answers again.
    controller.faults.set('write clock', 'ignore')
    await connect()
    await vi.advanceTimersByTimeAsync(10_000)
    controller.recover()
    await vi.advanceTimersByTimeAsync(10_000)
    expect(controller.state.settings.deviceTimeSeconds).toBeCloseTo(Date.now() / 1000, -1)
  })
})

describe('the PIN', () => {
  test('is asked for until it is right, then kept', async () => {
    const { keptPins, connect } = await openedGarden({ state: { pin: '0417' } }, ['1234', '0417'])
    // The kept PIN matches nothing, so the user is asked: the first answer is wrong, the second
    // right, and that one takes the old one's place.
    keptPins.set(mac, '9999')
    await connect()
    expect(keptPins).toEqual(new Map([[mac, '0417']]))
  })

  test('a kept one needs no question; one that the controller no longer has is forgotten', async () => {
    // No answers are given, so any question would count as given up and make `connect` fail.
    const { controller, keptPins, session, connect } = await openedGarden({ state: { pin: '0417' } })
    keptPins.set(mac, '0417')
    expect(await connect()).toMatchObject({ passwordConfigured: true })
    await finished(session.disconnect())
    controller.state.pin = null
    expect(await connect()).toMatchObject({ passwordConfigured: false })
    expect(keptPins.size).toBe(0)
  })

  test('without it the link is closed', async () => {
    // The only answer is wrong, and the question after it gets none.
    const { radio, session, connect } = await openedGarden({ state: { pin: '0417' } }, ['1234'])
    await expect(connect()).rejects.toThrow('tidro_pin_challenge_cancelled')
    expect(session.getSnapshot().state).toBe('error')
    expect(radio.connectedIds).toEqual([])
  })
})

describe('the end of a connection', () => {
  test('a lost link is told once, and commands under way fail', async () => {
    const { controller, session, events, connect } = await openedGarden()
    await connect()
    const reading = session.readRecords()
    // The command and the snapshot tell the end differently: the reading fails because its session
    // closed, while the snapshot names the lost link as the cause.
    controller.faults.set('read records', 'lose-link-before-effect')
    await expect(finished(reading)).rejects.toThrow('tidro_session_closed')
    expect(session.getSnapshot()).toMatchObject({ state: 'disconnected', error: 'ble_not_connected' })
    expect(count(events, 'reconnect-requested')).toBe(1)
    await expect(session.readRuntime()).rejects.toThrow('tidro_session_not_ready')
    expect(await connect()).toMatchObject({ state: 'ready' })
  })

  test('broken notifications end the connection, once', async () => {
    const { radio, controller, session, events, connect } = await openedGarden()
    await connect()
    radio.breakNotifications(controller.id)
    // Moves no time, but lets the callbacks run that are due already.
    await vi.advanceTimersByTimeAsync(0)
    expect(session.getSnapshot().state).toBe('disconnected')
    expect(count(events, 'protocol-error')).toBe(1)
    expect(count(events, 'reconnect-requested')).toBe(1)
  })

  test('a disconnect overtakes an attempt to connect, and the next attempt starts afresh', async () => {
    const { session, events, target, connect } = await openedGarden()
    const attempt = expect(session.connect(target)).rejects.toThrow('stale_tidro_connection')
    await vi.advanceTimersByTimeAsync(100)
    const disconnected = session.disconnect()
    // Called before the disconnect is done: this attempt has to wait for it and must not be taken
    // for the stale one.
    const next = connect()
    await disconnected
    await attempt
    expect(await next).toMatchObject({ state: 'ready' })
    expect(statesOf(events)).not.toContain('error')
    // The first four states are idle and the three that the overtaken attempt got through; then
    // come the disconnect and the new attempt.
    expect(statesOf(events).slice(4, 7)).toEqual(['disconnecting', 'disconnected', 'connecting'])
    expect(count(events, 'reconnect-requested')).toBe(0)
  })

  test('a disconnect has the last word over a connection that waits for an earlier one', async () => {
    const { radio, session, target, connect } = await openedGarden()
    await connect()
    const disconnected = session.disconnect()
    // Stands between two disconnects: it waits for the first, and the second makes it stale before
    // it opens a link.
    const overtaken = expect(session.connect(target)).rejects.toThrow('stale_tidro_connection')
    await finished(Promise.all([disconnected, session.disconnect()]))
    await overtaken
    expect(session.getSnapshot().state).toBe('disconnected')
    expect(radio.connectedIds).toEqual([])
  })

  test('whoever hears of a failed attempt can start the next one at once', async () => {
    const { controller, session, target, connect } = await openedGarden()
    controller.faults.set('read valves', 'ignore')
    let next: Promise<unknown> | null = null
    // Connects from inside the event, before the failed call has been rejected. If the session
    // still held the old attempt then, this call would join it and fail with it.
    session.subscribe((event) => {
      if (event.type !== 'snapshot' || event.snapshot.state !== 'error') return
      controller.recover()
      next = session.connect(target)
    })
    await expect(connect()).rejects.toThrow('command_timeout:')
    expect(await finished(Promise.resolve(next))).toMatchObject({ state: 'ready' })
  })

  test('a new link goes on with the settings that the last one wrote', async () => {
    const { controller, session, target } = await openedGarden()
    const cachedSettings: TidroSettingsSnapshot = {
      ...createDefaultSettingsSnapshot(4),
      confirmedFields: ['manualDurationsSeconds'],
    }
    // The settings can't be read on either link, so the durations can only come from the cache and
    // from what was written. On four channels an opening without confirmed durations is refused,
    // since the whole list is written at once.
    controller.faults.set('read settings', { refuseWith: 3 })
    await finished(session.connect({ ...target, cachedSettings }))
    await finished(session.openZone(1, 600))
    await finished(session.reconnect())
    await finished(session.openZone(1, 300))
    expect(controller.state.runs.get(1)?.totalSeconds).toBe(300)
  })

  test('reconnecting is tried six times', async () => {
    const { controller, session, central, connect } = await openedGarden()
    await expect(session.reconnect()).rejects.toThrow('tidro_reconnect_target_missing')
    const { sessionId } = await connect()
    // The link that is there serves again.
    expect(await finished(session.reconnect())).toMatchObject({ state: 'ready', sessionId })
    controller.loseLink()
    const startedAt = Date.now()
    const open = vi.spyOn(central, 'connect').mockRejectedValue(new Error('ble_connection_timeout'))
    await expect(finished(session.reconnectWithBackoff())).rejects.toThrow('ble_connection_timeout')
    expect(open).toHaveBeenCalledTimes(6)
    // The tries must be spread over at least 15.5 seconds, not made in a row.
    expect(Date.now() - startedAt).toBeGreaterThanOrEqual(15_500)

    open.mockRestore()
    expect(await finished(session.reconnectWithBackoff())).toMatchObject({ state: 'ready' })
  })

  test('the trying leaves a link alone that somebody else has opened', async () => {
    const { controller, session, central, connect } = await openedGarden()
    await connect()
    controller.loseLink()
    vi.spyOn(central, 'connect').mockRejectedValueOnce(new Error('ble_connection_timeout'))
    // The first try fails at once and the next is 5 seconds away. In that gap `connect` opens a
    // link of its own.
    const trying = session.reconnectWithBackoff([5000])
    await vi.advanceTimersByTimeAsync(0)
    const snapshot = await connect()
    // A reading that stays open tells whether the link is left alone: if the trying replaced it,
    // the reading would fail with a closed session instead of its timeout.
    controller.faults.set('read records', 'ignore')
    const reading = expect(session.readRecords()).rejects.toThrow('command_timeout:')
    expect(await finished(trying)).toBe(snapshot)
    await vi.advanceTimersByTimeAsync(90_000)
    await reading
  })

  test('a disconnect ends the trying', async () => {
    const { radio, controller, session, connect } = await openedGarden()
    await connect()
    controller.goSilent()
    const trying = expect(session.reconnectWithBackoff()).rejects.toThrow()
    await vi.advanceTimersByTimeAsync(1000)
    await finished(session.disconnect())
    controller.recover()
    // A minute in which a leftover try could reach the controller, which answers again.
    await vi.advanceTimersByTimeAsync(60_000)
    await trying
    expect(radio.connectedIds).toEqual([])
  })

  test('a destroyed session tells nothing more', async () => {
    const { radio, central, session, events, target, connect } = await openedGarden()
    await connect()
    // Counted before `destroy`, so not even the way to "disconnected" may be told, though
    // `getSnapshot` shows it.
    const heard = events.length
    await finished(session.destroy())
    expect(session.getSnapshot().state).toBe('disconnected')
    expect(radio.connectedIds).toEqual([])

    await expect(session.connect(target)).rejects.toThrow('tidro_session_closed')
    // Opens a link past the session, on the same central, to show that the destroyed session no
    // longer listens there.
    await finished(
      central.connect({ peripheralId: target.peripheral.peripheralId, driverId: TIDRO_DRIVER_ID }),
    )
    expect(events).toHaveLength(heard)
  })
})
