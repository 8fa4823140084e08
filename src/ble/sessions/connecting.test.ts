/*
 * Drives a `SharedBleCentral` over a simulated radio and checks what callers, drivers and the
 * radio see when links are opened, shared, lost, closed or refused. `garden` builds a fresh radio,
 * devices and central, so tests share nothing but the fake clock. Many tests start an attempt
 * without awaiting it, then move the clock or break the link, and await the outcome last. Where
 * the rejection comes in between, its expectation is attached beforehand, because a promise that
 * rejects without a handler is reported as an unhandled rejection.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBluetoothPermissions } from '../../platform/bluetooth-permissions.node'
import { EchoDevice, echoCharacteristic, echoDriver } from '../../simulator/radio/echo-device'
import { type RadioFault, SimulatedRadio, type SimulatedRadioOptions } from '../../simulator/radio/radio'
import type { DiagnosticEventInput } from '../diagnostics'
import type { BleConnectionContext, BleDriverLifecycle } from '../driver'
import { SharedBleCentral, type SharedBleCentralOptions } from '../index'

// Time-outs of many seconds pass only when a test moves the clock. Promise callbacks are not held
// up by it and go on running by themselves.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function garden(
  lifecycle?: BleDriverLifecycle,
  options: SharedBleCentralOptions = {},
  radioOptions?: SimulatedRadioOptions,
) {
  const radio = new SimulatedRadio(radioOptions)
  const devices = ['A1', 'A2', 'A3', 'A4'].map((id) => new EchoDevice(id))
  for (const device of devices) radio.add(device)
  const events: DiagnosticEventInput[] = []
  // `options` is spread last, so a test can replace the diagnostics or even the manager.
  const central = new SharedBleCentral({
    manager: radio,
    diagnostics: { record: (event) => void events.push(event) },
    ...options,
  })
  central.registerDriver(echoDriver(lifecycle))
  const states: string[] = []
  central.subscribeSessions(({ state }) => {
    // A state that comes several times in a row is kept once. The id is not looked at, so with
    // several devices their states are mixed in one list.
    if (states.at(-1) !== state) states.push(state)
  })
  // Takes exactly one parameter, so it can be handed to `map` directly: the index and the array
  // that `map` adds are ignored.
  const connect = (peripheralId: string) => central.connect({ peripheralId, driverId: 'echo' })
  return { radio, devices, central, events, states, connect }
}

const androidGarden = (options?: SharedBleCentralOptions) =>
  garden(undefined, { platform: 'android', ...options }, { linksInTurn: true })

/**
 * Stands for a step that hangs. Such a promise has no timer either, so only something from
 * outside, like a lost link or a disconnect, can end the wait for it.
 */
const never = () => new Promise<never>(() => {})

/** Lets everything happen that needs no time. */
const settled = () => vi.advanceTimersByTimeAsync(0)

test('a fresh link is prepared by the steps that its driver has', async () => {
  const steps: string[] = []
  const { connect, states } = garden({
    authenticate: ({ generation }) => steps.push(`authenticate ${generation}`),
    initialize: async ({ transport }) => {
      await transport.write(echoCharacteristic, [1])
      steps.push('initialize')
    },
  })
  const { snapshot, transport } = await connect('A1')
  expect(steps).toEqual(['authenticate 1', 'initialize'])
  // This driver has no `negotiate`, so no state stands for it. A driver without any steps goes
  // from discovering straight to ready.
  expect(states).toEqual(['connecting', 'discovering', 'authenticating', 'initializing', 'ready'])
  expect(snapshot).toMatchObject({ peripheralId: 'A1', driverId: 'echo', generation: 1, state: 'ready' })
  expect(transport.isCurrent()).toBe(true)
})

test('requests for one peripheral share an attempt, and a ready session is used again as it is', async () => {
  const negotiate = vi.fn()
  const { central, connect, radio } = garden({ negotiate })
  const open = vi.spyOn(radio, 'connect')
  // Differs from the first request in spelling, driver and time limit. It still gets the same
  // connection, so the driver of the attempt under way is the one that counts.
  const second = { peripheralId: ' a1 ', driverId: 'unknown', connectTimeoutMs: 1 }
  const [first, joined] = await Promise.all([connect('A1'), central.connect(second)])
  expect(joined).toBe(first)

  const again = await connect('a1')
  expect(again.snapshot).toMatchObject({ peripheralId: 'A1', generation: 1 })
  // Once for three requests: two shared the attempt, and the third found the session ready.
  expect(open).toHaveBeenCalledOnce()
  expect(negotiate).toHaveBeenCalledOnce()
})

test('a ready session whose device is gone without a word is opened anew', async () => {
  const onDisconnected = vi.fn()
  const { connect, radio, events } = garden({ onDisconnected })
  await connect('A1')
  vi.spyOn(radio, 'isConnected').mockResolvedValueOnce(false)
  // Generation 1 was the first link, 2 came when it was found to be gone, and 3 belongs to the new
  // attempt.
  expect((await connect('A1')).snapshot.generation).toBe(3)
  expect(onDisconnected).toHaveBeenCalledOnce()
  // The driver is told about the generation that ended, not about the one that replaces it.
  const [context, error] = onDisconnected.mock.calls[0] ?? []
  expect([context.generation, error.code]).toEqual([1, 'ble_not_connected'])
  expect(events.map(({ name }) => name)).toContain('ble.ready-session-stale')
})

const faults: RadioFault['at'][] = [
  'connect',
  'discover',
  'services',
  'characteristics',
  'monitor',
  'read',
  'write',
]

test.each(faults)('a link lost at "%s" fails the attempt, and the next one succeeds', async (at) => {
  // The driver step touches the characteristic in three ways, as otherwise the faults at
  // "monitor", "read" and "write" would never be met.
  const { connect, radio, central } = garden({
    negotiate: async ({ transport }) => {
      await transport.subscribe(echoCharacteristic, () => {})
      await transport.read(echoCharacteristic)
      await transport.write(echoCharacteristic, [1])
    },
  })
  radio.faults = [{ at, effect: 'lose-link' }]
  await expect(connect('A1')).rejects.toMatchObject({ name: 'BleFoundationError' })
  // Both states are accepted, as the place of the fault decides how the attempt ends. What matters
  // is that no link is left over.
  expect(central.getSessionSnapshot('A1')?.state).toMatch(/^(error|disconnected)$/)
  expect(radio.connectedIds).toEqual([])

  radio.faults = []
  expect((await connect('A1')).snapshot.state).toBe('ready')
})

test.each(['authenticate', 'negotiate', 'initialize'] as const)(
  'a link lost while the driver waits in "%s" ends the attempt',
  async (step) => {
    // Only the first call hangs. Later calls return undefined at once, which lets the second
    // connect of this test get through the same step.
    const lifecycle: BleDriverLifecycle = { [step]: vi.fn().mockImplementationOnce(never) }
    const { connect, radio, central } = garden(lifecycle)
    const attempt = connect('A1')
    // The attempt has to reach the driver step before the link is dropped, or the test would cover
    // an earlier moment. The next line makes sure of it.
    await settled()
    expect(lifecycle[step]).toHaveBeenCalled()
    radio.dropLink('A1')
    await expect(attempt).rejects.toThrow('ble_stale_session')
    expect(central.getSessionSnapshot('A1')?.state).toBe('disconnected')
    expect((await connect('A1')).snapshot.state).toBe('ready')
  },
)

test('a lost link ends a ready session and everything handed out for it', async () => {
  const { connect, radio, central } = garden()
  const { transport } = await connect('A1')
  // Taken on the first link and released only after the second one is up, to show that an old
  // release has no hold on a new session.
  const release = central.protectSession('A1', 'valve')
  radio.dropLink('A1')
  await settled()
  expect(transport.isCurrent()).toBe(false)
  expect(central.getSessionSnapshot('A1')).toMatchObject({
    state: 'disconnected',
    errorCode: 'ble_not_connected',
    generation: 2,
    protectedActivities: [],
  })
  await expect(transport.read(echoCharacteristic)).rejects.toThrow('ble_stale_session')

  await connect('A1')
  central.protectSession('A1', 'valve')
  release()
  // The new session protects an activity of the same name. Had the old release counted, the list
  // would be empty here.
  expect(central.getSessionSnapshot('A1')?.protectedActivities).toEqual(['valve'])
})

test('a disconnect overtakes an attempt, and a new attempt may start at once', async () => {
  const negotiate = vi.fn().mockImplementationOnce(never)
  const { connect, central } = garden({ negotiate })
  const overtaken = connect('A1')
  const failure = expect(overtaken).rejects.toThrow('ble_stale_session')
  await settled()
  expect(negotiate).toHaveBeenCalled()
  const disconnected = central.disconnect('A1')
  // Read before anything is awaited: the state changes within the call to `disconnect`. The error
  // code is null because the end was asked for.
  expect(central.getSessionSnapshot('A1')).toMatchObject({ state: 'disconnected', errorCode: null })
  // Starts while the earlier disconnect is still under way, so neither the old attempt nor that
  // disconnect may harm it.
  const next = connect('A1')
  await Promise.all([failure, disconnected])
  expect((await next).snapshot.state).toBe('ready')
})

test('a disconnect overtakes an attempt at any moment, and never counts as its failure', async () => {
  // Each round lets the attempt run for a different number of promise turns before it is cut off,
  // from 0, in the same tick, up to 59. This reaches the gaps between its awaits without naming
  // them.
  for (let moment = 0; moment < 60; moment += 1) {
    const { connect, central, radio, states } = garden()
    // Runs only if the attempt fails. In late rounds it may have succeeded before the disconnect,
    // which is fine too.
    const attempt = connect('A1').catch(({ code }) => expect(code).toBe('ble_stale_session'))
    for (let turn = 0; turn < moment; turn += 1) await Promise.resolve()
    await central.disconnect('A1')
    await attempt
    // When the disconnect comes very early there may be no session yet, and the missing snapshot
    // counts as disconnected.
    expect(central.getSessionSnapshot('A1')?.state ?? 'disconnected').toBe('disconnected')
    expect(states).not.toContain('error')
    expect(radio.connectedIds).toEqual([])
  }
})

test('a disconnect also overtakes an attempt that waits for the place of another link', async () => {
  for (let moment = 0; moment < 150; moment += 1) {
    // With a single place the second device can only connect once the first gives way, which adds
    // moments at which a disconnect may fall. Hence more rounds than in the test before.
    const { connect, central, states } = garden(undefined, { maximumConnections: 1 })
    const attempts = Promise.allSettled(['A1', 'A2'].map(connect))
    for (let turn = 0; turn < moment; turn += 1) await Promise.resolve()
    const disconnected = central.disconnectAll()
    // Counted right after the call and before anything is awaited, so a session that was ready
    // earlier does not matter, but one that becomes ready afterwards fails the test.
    const statesBefore = states.length
    await Promise.all([attempts, disconnected])
    expect(states.slice(statesBefore)).not.toContain('ready')
  }
})

test.each([{ isTriedAgain: false }, { isTriedAgain: true }])(
  'a link that opens after the disconnect is closed again, with a failed attempt in between: $isTriedAgain',
  async ({ isTriedAgain }) => {
    const { connect, central, radio } = garden()
    // The real method is kept before the spy takes its place. Calling `radio.connect` inside the
    // mock would run into the mock again.
    const open = radio.connect.bind(radio)
    const opening = vi.spyOn(radio, 'connect').mockImplementationOnce(async (...args) => {
      // The link opens 10 ms after the request, when the disconnect has long been answered and
      // nobody waits for it any more.
      await new Promise((resolve) => setTimeout(resolve, 10))
      return open(...args)
    })
    const failure = expect(connect('A1')).rejects.toThrow('ble_stale_session')
    await settled()
    await central.disconnect('A1')
    await failure
    if (isTriedAgain) {
      // Only the second attempt gets this answer. Its failure must not make the central forget
      // that the first link may still open.
      opening.mockRejectedValueOnce(new Error('busy'))
      await expect(connect('A1')).rejects.toThrow('ble_native_error')
    }
    // Now the late link opens. No session owns it, so it has to be closed again.
    await vi.advanceTimersByTimeAsync(10)
    expect(radio.connectedIds).toEqual([])
  },
)

test('the time-out of an overtaken attempt leaves the next one its link', async () => {
  const { connect, central, radio } = garden()
  // The radio never answers the first request, so that attempt's time limit would still be running
  // after the disconnect if nothing stopped it.
  vi.spyOn(radio, 'connect').mockImplementationOnce(never)
  const overtaken = expect(connect('A1')).rejects.toThrow('ble_stale_session')
  await settled()
  const disconnected = central.disconnect('A1')
  await Promise.all([overtaken, disconnected, connect('A1')])
  // The default limit, counted from the first attempt. If its time-out still acted on the device,
  // it would close the second attempt's link at this point.
  await vi.advanceTimersByTimeAsync(12_000)
  expect(central.getSessionSnapshot('A1')?.state).toBe('ready')
})

test('what still runs on the link of a failed attempt changes nothing any more', async () => {
  const onError = vi.fn()
  const onDisconnected = vi.fn()
  const { connect, central, radio } = garden({
    onDisconnected,
    initialize: async ({ transport }) => {
      await transport.subscribe(echoCharacteristic, () => {}, { onError })
      // Left running on purpose while the step fails. It needs its own `catch`, since nobody
      // awaits it when the link is closed under it.
      transport.read(echoCharacteristic).catch(() => {})
      await new Promise((resolve) => setTimeout(resolve, 10))
      throw new Error('hello refused')
    },
  })
  radio.faults = [{ at: 'read', effect: 'hang' }]
  const failure = expect(connect('A1')).rejects.toThrow('ble_native_error')
  await vi.advanceTimersByTimeAsync(10)
  await failure
  await settled()
  // The code is still that of the failed step. Closing the link ends the subscription and the
  // hanging read, but neither may overwrite it or reach the driver.
  expect(central.getSessionSnapshot('A1')).toMatchObject({ state: 'error', errorCode: 'ble_native_error' })
  expect(onError).not.toHaveBeenCalled()
  expect(onDisconnected).not.toHaveBeenCalled()
})

test('a reconnected session uses the open link and is free of earlier protections', async () => {
  const { connect, central, radio, states } = garden()
  const open = vi.spyOn(radio, 'connect')
  await connect('A1')
  const release = central.protectSession('A1', 'music')
  const { snapshot } = await central.reconnect('a1')
  // Called after the reconnect, when the protection is already gone, and must change nothing.
  release()
  expect(snapshot).toMatchObject({ generation: 2, state: 'ready', protectedActivities: [] })
  // The states run through connecting again although the radio was asked to connect only once, for
  // the very first link.
  expect(states.slice(-4)).toEqual(['reconnecting', 'connecting', 'discovering', 'ready'])
  expect(open).toHaveBeenCalledOnce()
})

test('whoever connects while a session reconnects gets a ready one', async () => {
  const { connect, central, radio } = garden()
  await connect('A1')
  // The wrapper keeps the promise, so the reconnect's result can be compared with that of the
  // connect further down.
  const reconnect = vi.fn(() => central.reconnect('A1'))
  // A connect that finds a ready session asks the radio whether the link still stands. The
  // reconnect begins during that question, so the session that was about to be handed out is
  // already outdated when the answer comes.
  vi.spyOn(radio, 'isConnected').mockImplementationOnce(async () => {
    reconnect()
    return true
  })
  const connection = await connect('A1')
  expect(connection.snapshot.state).toBe('ready')
  expect(await reconnect.mock.results[0]?.value).toBe(connection)
})

test('the driver hears of a disconnect after the state has changed and before the link is closed', async () => {
  const heard: unknown[] = []
  const { connect, central, radio } = garden({
    onDisconnected: ({ generation }: BleConnectionContext, error) => {
      heard.push(generation, error?.message, central.getSessionSnapshot('A1')?.state, radio.connectedIds)
      // An error from the driver must not stop the disconnect: the link is closed all the same.
      throw new Error('ignored')
    },
  })
  await connect('A1')
  await central.disconnect('A1', 'logout')
  expect(heard).toEqual([1, 'logout', 'disconnected', ['A1']])
  expect(radio.connectedIds).toEqual([])
})

test('a disconnect that waits for the driver leaves the next link open', async () => {
  const onDisconnected = () => new Promise((resolve) => setTimeout(resolve, 10))
  const { connect, central, radio } = garden({ onDisconnected })
  await connect('A1')
  const disconnected = central.disconnect('A1')
  // Needs no time, so it does not wait for the 10 ms that the driver takes. When the old
  // disconnect goes on, the link belongs to the new session.
  await connect('A1')
  await vi.advanceTimersByTimeAsync(10)
  await disconnected
  expect(radio.connectedIds).toEqual(['A1'])
  expect(central.getSessionSnapshot('A1')?.state).toBe('ready')
})

test('another driver takes the peripheral over in one attempt', async () => {
  const { connect, central, radio } = garden()
  central.registerDriver(echoDriver(undefined, 'other'))
  await connect('A1')
  const joined: unknown[] = []
  central.subscribeSessions(({ state }) => {
    // Asks for the old driver just while the session shows as disconnected between the two
    // drivers. It has to join the takeover, not start an attempt that competes with it.
    if (state === 'disconnected') joined.push(connect('A1'))
  })
  const connection = await central.connect({ peripheralId: 'A1', driverId: 'OTHER' })
  const { snapshot } = connection
  expect(await Promise.all(joined)).toEqual([connection])
  expect(snapshot).toMatchObject({ driverId: 'other', state: 'ready' })
  expect(radio.connectedIds).toEqual(['A1'])
})

test('four devices compete for three links', async () => {
  // Each reading gives a later time than the one before, so no two links are ever equally old and
  // the order of giving way is certain.
  let now = 0
  const { connect, central, radio } = garden(undefined, { now: () => now++ })
  const connections = await Promise.all(['A1', 'A2', 'A3', 'A4'].map(connect))
  expect(connections.map(({ snapshot }) => snapshot.state)).toEqual(Array(4).fill('ready'))
  // A1 was used longest ago and gave its place to A4. Its request still succeeded, as it was ready
  // before that.
  expect(radio.connectedIds).toEqual(['A2', 'A3', 'A4'])

  // Asking for a session counts as using it. A2 is now newer than A3, so A3 is the one that makes
  // room for A1.
  central.getSession('A2')
  await connect('A1')
  expect(radio.connectedIds).toEqual(['A2', 'A4', 'A1'])

  for (const id of radio.connectedIds) central.protectSession(id, 'music')
  const before = central.getSessionSnapshot('A3')
  const full = expect(connect('A3')).rejects.toMatchObject({
    code: 'ble_connection_pool_full',
    retryable: true,
  })
  await vi.advanceTimersByTimeAsync(15_000)
  await full
  // A request that finds no place leaves the session as it was: no new generation, state or error
  // code.
  expect(central.getSessionSnapshot('A3')).toEqual(before)
})

test('more devices than links at once all get their turn', async () => {
  const { connect, central, radio } = garden(undefined, { maximumConnections: 1 })
  const outcomes = await Promise.allSettled(['A1', 'A2', 'A3', 'A4'].map(connect))
  expect(outcomes.map(({ status }) => status)).toEqual(Array(4).fill('fulfilled'))
  expect(radio.connectedIds).toHaveLength(1)
  const ready = central.listSessionSnapshots().filter(({ state }) => state === 'ready')
  // All four were ready at some time, but only the one that holds the link may still say so.
  expect(ready.map(({ peripheralId }) => peripheralId)).toEqual(radio.connectedIds)
})

// Limits that make no sense, here a negative one and NaN, fall back to the default of 12 seconds.
// A fraction is cut off, so 2500.7 becomes 2500.
test.each([
  { connectTimeoutMs: undefined, waitMs: 12_000 },
  { connectTimeoutMs: -5, waitMs: 12_000 },
  { connectTimeoutMs: Number.NaN, waitMs: 12_000 },
  { connectTimeoutMs: 2500.7, waitMs: 2500 },
])('a device out of range is given up after $waitMs ms', async ({ connectTimeoutMs, waitMs }) => {
  const { central, radio } = garden()
  radio.remove('A1')
  // Without a limit the key is left out altogether instead of being set to undefined.
  const request = {
    peripheralId: 'A1',
    driverId: 'echo',
    ...(connectTimeoutMs !== undefined && { connectTimeoutMs }),
  }
  const outcome = vi.fn()
  central.connect(request).catch(outcome)
  // One millisecond early nothing may have happened, which pins the limit from both sides.
  await vi.advanceTimersByTimeAsync(waitMs - 1)
  expect(outcome).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(outcome.mock.calls[0]?.[0]).toMatchObject({ code: 'ble_connection_timeout', retryable: true })
  expect(central.getSessionSnapshot('A1')).toMatchObject({
    state: 'error',
    errorCode: 'ble_connection_timeout',
  })
})

test('on Android a device without power keeps its neighbours waiting, and all of them are found', async () => {
  const { connect, central, radio } = androidGarden()
  radio.remove('A1')
  const lost = expect(connect('A1')).rejects.toThrow('ble_connection_timeout')
  const near = ['A2', 'A3'].map((peripheralId) =>
    central.connect({ peripheralId, driverId: 'echo', connectTimeoutMs: 2500 }),
  )
  // The neighbours wait far longer than their 2500 ms and still succeed: unless a request says
  // otherwise, its limit does not count the wait for another device.
  await vi.advanceTimersByTimeAsync(12_000)
  await lost
  expect((await Promise.all(near)).map(({ snapshot }) => snapshot.state)).toEqual(['ready', 'ready'])
})

test('whoever has another route waits for no other device, and the link comes all the same', async () => {
  const { connect, central, radio } = androidGarden()
  radio.remove('A1')
  const lost = expect(connect('A1')).rejects.toThrow('ble_connection_timeout')
  // A page of the strip has asked for it too, and has all the time in the world.
  const page = connect('A2')
  // With `waitsFrom: 'now'` the limit counts from the request itself, so it runs out while A1
  // still blocks the radio.
  const impatient = ['A2', 'A3'].map((peripheralId) => ({
    ...{ peripheralId, driverId: 'echo', connectTimeoutMs: 2500, waitsFrom: 'now' as const },
  }))
  const taps = expect(Promise.allSettled(impatient.map((request) => central.connect(request)))).resolves
  const sent = taps.toMatchObject(impatient.map(() => ({ reason: { code: 'ble_connection_timeout' } })))
  await vi.advanceTimersByTimeAsync(2500)
  await sent
  // 2500 and 9500 make the 12 seconds after which A1 is given up and the others get their turn.
  await vi.advanceTimersByTimeAsync(9500)
  await lost
  expect((await page).snapshot.state).toBe('ready')
  // A3 is connected although its only request has failed: giving up the wait does not end the
  // attempt.
  expect(radio.connectedIds).toEqual(['A2', 'A3'])
})

test('on Android a link that has yet to close is not taken for the next one', async () => {
  const { connect, central, radio } = androidGarden()
  await connect('A2')
  radio.remove('A1')
  const lost = expect(connect('A1')).rejects.toThrow('ble_connection_timeout')
  // Lets the attempt for A1 occupy the radio first, so that closing A2 has to wait behind it.
  await settled()
  await central.disconnect('A2')
  // Proves the setup: the central has finished the disconnect, yet the radio still reports the old
  // link.
  expect(await radio.isConnected('A2')).toBe(true)
  const again = connect('A2')
  await vi.advanceTimersByTimeAsync(12_000)
  await lost
  expect((await again).snapshot.state).toBe('ready')
  expect(radio.connectedIds).toEqual(['A2'])
})

test('on Android whoever gives up waiting for a turn leaves it to the next', async () => {
  const { connect, central, radio } = androidGarden()
  radio.remove('A1')
  const attempts = Promise.allSettled(['A1', 'A2', 'A3'].map(connect))
  await settled()
  // A2 leaves the queue while it waits, then A1 frees the radio. A3 must come next without the
  // clock being moved, so no time-out helps it.
  await central.disconnect('A2')
  await central.disconnect('A1')
  const outcomes = await attempts
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'fulfilled'])
  expect(radio.connectedIds).toEqual(['A3'])
})

test('strips that are connected while the user is asked for Bluetooth all get the answer', async () => {
  const permissions = createBluetoothPermissions({ platform: 'android', osVersion: 33, answersAfterMs: 5000 })
  const { connect } = androidGarden({ permissions })
  const first = connect('A1')
  await vi.advanceTimersByTimeAsync(1000)
  const second = connect('A2')
  const other = permissions.request(['android.permission.CAMERA'])
  // Leaves room for two answers of 5 seconds each, even if they come one after the other.
  await vi.advanceTimersByTimeAsync(10_000)
  expect((await Promise.all([first, second])).map(({ snapshot }) => snapshot.state)).toEqual([
    'ready',
    'ready',
  ])
  expect(await other).toEqual({ 'android.permission.CAMERA': 'granted' })
  expect(permissions.asked).toHaveLength(3)
})

test('a phone that never tells the end of a link keeps nobody waiting for good', async () => {
  const { connect, central, radio } = garden()
  await connect('A1')
  radio.faults = [{ at: 'disconnect', effect: 'hang' }]
  const disconnected = expect(central.disconnect('A1')).rejects.toThrow('ble_operation_timeout')
  await vi.advanceTimersByTimeAsync(8000)
  await disconnected

  // Added to the fault that is already there, so closing the link after the failure hangs as well.
  // The caller must still get the first failure and not the time-out of the clean-up.
  radio.faults.push({ at: 'discover', effect: 'fail' })
  const failed = expect(connect('A1')).rejects.toThrow('ble_native_error')
  await vi.advanceTimersByTimeAsync(8000)
  await failed
})

test.each(['discover', 'services', 'characteristics'] as const)(
  'a hanging "%s" ends after 8 seconds',
  async (at) => {
    const { connect, radio } = garden()
    radio.faults = [{ at, effect: 'hang' }]
    const failure = expect(connect('A1')).rejects.toThrow('ble_operation_timeout')
    await vi.advanceTimersByTimeAsync(8000)
    await failure
    expect(radio.connectedIds).toEqual([])
  },
)

test.each([
  { missing: 'service', needs: { serviceUuid: '1810', characteristicUuid: '2A19' } },
  { missing: 'characteristic', needs: { serviceUuid: '180F', characteristicUuid: '2A00' } },
])('a device without a $missing that its driver needs is refused', async ({ missing, needs }) => {
  const { central } = garden()
  const gatt = {
    requiredServices: [needs.serviceUuid],
    requiredCharacteristics: [needs],
  }
  // The spread comes first, so these needs replace those of the echo driver. The first case lacks
  // service and characteristic alike and is reported as a missing service.
  central.registerDriver({ ...echoDriver(undefined, 'demanding'), gatt })
  const attempt = central.connect({ peripheralId: 'A1', driverId: 'demanding' })
  await expect(attempt).rejects.toMatchObject({ code: `ble_missing_${missing}`, retryable: false })
})

test('the failure that broke a driver step is kept until it is taken', async () => {
  const { connect, radio, central, events } = garden({
    negotiate: ({ transport }) => transport.write(echoCharacteristic, [1], { transactionLabel: 'hello' }),
  })
  radio.faults = [{ at: 'write', effect: 'fail' }]
  await expect(connect('A1')).rejects.toMatchObject({ code: 'ble_native_error', nativeCode: 401 })
  expect(central.takeLastDebugFailure('a1')).toMatchObject({
    eventName: 'ble.gatt.write.failed',
    phase: 'negotiating',
    operation: 'hello',
    error: { errorCode: 401 },
  })
  // Taking the failure clears it, so a second call finds nothing.
  expect(central.takeLastDebugFailure('a1')).toBeNull()
  // The id of the device must not show up anywhere in the recorded diagnostics.
  expect(JSON.stringify(events)).not.toContain('A1')
})

test.each([
  { state: 'PoweredOff', code: 'ble_powered_off' },
  { state: 'Unauthorized', code: 'ble_permission_denied' },
  { state: 'Unsupported', code: 'ble_native_error' },
  { state: 'Unknown', code: 'ble_state_initializing' },
] as const)('nothing connects while the radio is "$state"', async ({ state, code }) => {
  const { connect, radio, central } = garden()
  radio.setState(state)
  await expect(connect('A1')).rejects.toThrow(code)
  // Refused before a session is made, and without any wait, as the clock is not moved.
  expect(central.getSessionSnapshot('A1')).toBeNull()
})

test('an iPhone gets 3 seconds to find out about its radio', async () => {
  const { connect, radio } = garden(undefined, { platform: 'ios' })
  radio.setState('Resetting')
  const hopeless = expect(connect('A1')).rejects.toThrow('ble_state_initializing')
  await vi.advanceTimersByTimeAsync(3000)
  await hopeless

  const attempt = connect('A1')
  // Still 100 ms before the end of the wait. The second attempt has 3 seconds of its own, whatever
  // the first one used up.
  await vi.advanceTimersByTimeAsync(2900)
  radio.setState('PoweredOn')
  expect((await attempt).snapshot.state).toBe('ready')
})

test('a destroyed central closes its links and takes no new work', async () => {
  const { connect, central, radio } = garden()
  await connect('A1')
  const underWay = expect(connect('A2')).rejects.toThrow()
  await central.destroy()
  await central.destroy()
  await underWay
  expect(radio.connectedIds).toEqual([])
  await expect(connect('A1')).rejects.toThrow('ble_central_destroyed')
  // `registerDriver` throws at once, while `connect` rejects its promise, hence the two forms of
  // expectation.
  expect(() => central.registerDriver(echoDriver(undefined, 'late'))).toThrow('ble_central_destroyed')
})
