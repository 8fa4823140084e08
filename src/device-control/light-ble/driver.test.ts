/*
 * Follows the sessions that the driver keeps for connected strips: how a strip is recognised, when
 * its session begins and ends, and who shares it. Most cases come down to one rule, that a session
 * belongs to a single connection. Losing the link ends it, and connecting again makes another. The
 * simulated strip is told to lose its link or its answers, and fake time carries the events
 * through.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ORVO_BLE_UUIDS } from '../../light-protocol'
import { connectedStrip, stripInRange } from '../../simulator/connected-strip.fixture'
import { LIGHT_STRIP_DRIVER_ID, LightBleDriverRuntime } from './driver'

// The fixed date in June (months count from 0) settles the summer time offsets expected below.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

test('a strip is recognised by its service, and its MAC address read', async () => {
  const { central, strip } = stripInRange()
  const heard = strip.advertise()
  const onDevice = vi.fn()
  // The first is the strip's own service in capitals without dashes, which must still match. The
  // second is a foreign one.
  for (const uuid of [ORVO_BLE_UUIDS.service.toUpperCase().replaceAll('-', ''), '180f']) {
    strip.advertise = () => heard && { ...heard, serviceUuids: [uuid] }
    const scan = await central.startScan({ onDevice })
    await vi.advanceTimersByTimeAsync(1000)
    await scan.stop()
  }
  // Two scans, one report: the strip advertising the foreign service was passed over.
  expect(onDevice).toHaveBeenCalledOnce()
  expect(onDevice.mock.calls[0]?.[0]).toMatchObject({
    preferredDriverId: LIGHT_STRIP_DRIVER_ID,
    hardwareMac: 'D4:C1:38:F0:1B:2E',
    matches: [{ confidence: 100, modelHint: 'LS-60' }],
  })
})

test('a session lives as long as its connection, and the next one gets its own', async () => {
  const { runtime, strip, session } = await connectedStrip()
  const listener = vi.fn()
  runtime.subscribe(listener)
  // Outer spaces and letter case of the id are ignored.
  expect(runtime.get(` ${strip.id.toUpperCase()} `)).toBe(session)

  strip.loseLink()
  // Advancing by 0 ms lets the pending disconnect reach the runtime.
  await vi.advanceTimersByTimeAsync(0)
  expect([runtime.get(strip.id), session.snapshot]).toEqual([null, null])
  // Whoever still holds the old session gets an error at once instead of reaching the next
  // connection.
  await expect(session.setPower('strip', true)).rejects.toThrow('orvoble_queue_not_started')

  const { session: next, connection } = await runtime.connect(strip.id)
  expect(next).not.toBe(session)
  // The generation of the connection is part of the session id, so two sessions of one strip can
  // be told apart.
  expect(next.snapshot?.sessionId).toBe(`${strip.id}:${connection.snapshot.generation}`)
  // The listener came after the first session, so it hears of its end and of the next one.
  expect(listener.mock.calls).toEqual([
    [strip.id, null],
    [strip.id, next],
  ])
})

test('a command that waits for its answer tells a lost link from the end of the session', async () => {
  const { central, runtime, strip, session } = await connectedStrip()
  strip.loseAnswers()
  const lost = expect(session.setPower('hedge', true)).rejects.toThrow(/^orvoble_notification_error:ble_/)
  // Gives the command time to go out, so that the link is lost while it waits for the answer.
  await vi.advanceTimersByTimeAsync(10)
  strip.loseLink()
  await lost

  strip.recover()
  const { session: next } = await runtime.connect(strip.id)
  strip.loseAnswers()
  const closed = expect(next.setPower('hedge', true)).rejects.toThrow('orvoble_session_closed')
  await vi.advanceTimersByTimeAsync(10)
  // Ended on purpose by this side, the connection gives another error than the lost link above.
  await central.disconnect(strip.id)
  await closed
})

test('without a yard no strip is connected', async () => {
  const { runtime, central, strip } = stripInRange()
  runtime.setTimeZoneResolver(null)
  await expect(runtime.connect(strip.id)).rejects.toThrow('light_timezone_invalid')
  // Going past the runtime, straight to the central, does not help either.
  await expect(central.connect({ peripheralId: strip.id, driverId: LIGHT_STRIP_DRIVER_ID })).rejects.toThrow()
  expect(runtime.get(strip.id)).toBeNull()
})

test('those who connect a strip together share its session and the time zone of the first', async () => {
  const { runtime, strip } = stripInRange()
  const first = runtime.connect(strip.id)
  // Changed while the first call is still connecting. The second call joins that connection, so
  // New York is not used yet.
  runtime.setTimeZoneResolver(() => 'America/New_York')
  const [one, other] = await Promise.all([first, runtime.connect(strip.id)])
  expect(one.session).toBe(other.session)
  expect(strip.state.clock?.utcOffsetSeconds).toBe(7200)

  strip.loseLink()
  await vi.advanceTimersByTimeAsync(0)
  await runtime.connect(strip.id)
  // The new connection asks the resolver again: New York is four hours behind UTC in June, 4 ×
  // 3600 = 14,400 seconds.
  expect(strip.state.clock?.utcOffsetSeconds).toBe(-14_400)
})

test('a connection without a session is opened anew, once for all who ask', async () => {
  const { central, strip, unregister } = await connectedStrip()
  // The connection stays open, but the runtime created next knows no session for it.
  unregister()
  const runtime = new LightBleDriverRuntime(central)
  runtime.setTimeZoneResolver(() => 'Europe/Madrid')
  runtime.register()
  const disconnect = vi.spyOn(central, 'disconnect')
  const [one, other] = await Promise.all([runtime.connect(strip.id), runtime.connect(strip.id)])
  expect(one.session).toBe(other.session)
  expect(one.session.snapshot).not.toBeNull()
  // Two callers, yet one disconnect: the second waits for the same new connection.
  expect(disconnect.mock.calls).toEqual([[strip.id, 'orvoble_driver_session_missing']])
})

test('what an old connection still does leaves the session of the new one alone', async () => {
  const { central, runtime, strip } = stripInRange()
  // Without answers the first attempt to connect gets stuck halfway.
  strip.loseAnswers()
  const old = expect(runtime.connect(strip.id)).rejects.toThrow('ble_stale_session')
  await vi.advanceTimersByTimeAsync(100)
  strip.recover()
  await central.disconnect(strip.id)
  const { session } = await runtime.connect(strip.id)
  // Leaves the old attempt ample time to finish, so that anything it still did to the new session
  // would show.
  await vi.advanceTimersByTimeAsync(10_000)
  await old
  expect(runtime.get(strip.id)).toBe(session)
  expect(session.snapshot).not.toBeNull()
})
