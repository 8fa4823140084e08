/*
 * Runs the transport of a connected session against a simulated radio, from the caller's bytes
 * down to the device and back. `connected()` builds a fresh radio, device and central for each
 * test, and the tests then bend the radio through `faults` or spies. Time is faked, so timeouts
 * and pending callbacks move only when a test advances the clock. Most checks look at two things:
 * the error the caller gets, and whether the session stays ready or ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EchoDevice, echoCharacteristic, echoDriver } from '../../simulator/radio/echo-device'
import { SimulatedRadio } from '../../simulator/radio/radio'
import type { DiagnosticEventInput } from '../diagnostics'
import { SharedBleCentral } from '../index'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Lets everything happen that needs no time. */
const settled = () => vi.advanceTimersByTimeAsync(0)

/**
 * `events` fills up as the test goes on, and `stateNow` asks the central anew at each call, so
 * both show the present and not the moment of connecting.
 */
async function connected() {
  const radio = new SimulatedRadio()
  const device = new EchoDevice('A1')
  radio.add(device)
  const events: DiagnosticEventInput[] = []
  const diagnostics = { record: (event: DiagnosticEventInput) => void events.push(event) }
  const central = new SharedBleCentral({ manager: radio, diagnostics })
  central.registerDriver(echoDriver())
  const { transport } = await central.connect({ peripheralId: 'A1', driverId: 'echo' })
  const stateNow = () => central.getSessionSnapshot('A1')?.state
  return { radio, device, central, transport, events, stateNow }
}

test('bytes go to the device and come back as value and notification', async () => {
  const { device, transport } = await connected()
  const received: number[][] = []
  const subscription = await transport.subscribe(echoCharacteristic, (bytes) => received.push([...bytes]))
  expect([...(await transport.read(echoCharacteristic))]).toEqual([])
  // Values wrap modulo 256: 256 becomes 0, -1 becomes 255 and 300 becomes 44.
  await transport.write(echoCharacteristic, [256, -1, 300])
  await transport.write(echoCharacteristic, [7], { withResponse: false })
  expect(device.written).toEqual([[0, 255, 44], [7]])
  expect([...(await transport.read(echoCharacteristic))]).toEqual([7])
  expect(received).toEqual([[0, 255, 44], [7]])

  // Removing twice at once must be harmless, and the write that follows must not reach `received`,
  // which stays at two entries.
  await Promise.all([subscription.remove(), subscription.remove()])
  await transport.write(echoCharacteristic, [8])
  await settled()
  expect(received).toHaveLength(2)
})

// The ids read as generation 1, second id given out, then the label. Characters other than
// letters, digits, underscore and hyphen are dropped, the rest is cut to 24, and `op` stands in
// when nothing is left, as with the last label.
test.each([
  { label: undefined, id: 'garden-ble-1-2-read' },
  { label: 'read state: 1.0', id: 'garden-ble-1-2-readstate10' },
  { label: 'a'.repeat(30), id: `garden-ble-1-2-${'a'.repeat(24)}` },
  { label: '…!', id: 'garden-ble-1-2-op' },
])('the operation labelled $label is cancelled as $id when its time is up', async ({ label, id }) => {
  const { radio, transport, events, stateNow } = await connected()
  const cancel = vi.spyOn(radio, 'cancelTransaction')
  radio.faults = [{ at: 'read', effect: 'hang' }]
  const options = label === undefined ? {} : { transactionLabel: label }
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it happens.
  const failure = expect(transport.read(echoCharacteristic, options)).rejects.toMatchObject({
    code: 'ble_operation_timeout',
    retryable: true,
  })
  // Exactly the default of `OPERATION_TIMEOUT_MS`, since the read passes no timeout of its own.
  await vi.advanceTimersByTimeAsync(8000)
  await failure
  expect(cancel).toHaveBeenCalledWith(id)
  expect(events.at(-1)?.data).toMatchObject({ operation: label ?? 'read', elapsedMs: 8000 })
  // A timeout fails the one operation and leaves the session alone.
  expect(stateNow()).toBe('ready')
})

test('a failed write ends the session only when the device is gone', async () => {
  const { radio, transport, stateNow } = await connected()
  radio.faults = [{ at: 'write', effect: 'fail' }]
  await expect(transport.write(echoCharacteristic, [1])).rejects.toThrow('ble_native_error')
  expect(stateNow()).toBe('ready')
  radio.faults = []

  vi.spyOn(radio, 'write').mockRejectedValueOnce(new Error('Device A1 is not connected'))
  // The connection check fails too, so nothing vouches for the link and the session ends.
  vi.spyOn(radio, 'isConnected').mockRejectedValueOnce(new Error('no answer'))
  await expect(transport.write(echoCharacteristic, [1])).rejects.toThrow('ble_not_connected')
  expect(stateNow()).toBe('disconnected')
})

test('a value that comes after the session has ended is refused', async () => {
  const { radio, central, transport, events } = await connected()
  // Replaced by the promise's own `resolve` below, which lets the test answer the read at a moment
  // of its choosing.
  let answer = (_value: string) => {}
  vi.spyOn(radio, 'read').mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve
    }),
  )
  const reading = expect(transport.read(echoCharacteristic)).rejects.toThrow('ble_stale_session')
  // Puts a new generation in place while the read is still waiting, so the answer comes too late
  // for the session that asked.
  await central.disconnect('A1')
  answer('AQ==')
  await reading
  expect(events.at(-1)?.name).toBe('ble.gatt.read.failed')

  // Operations begun on a stale transport are refused without recording an event, unlike the read
  // above, which was already under way.
  const recorded = events.length
  await expect(transport.isConnected()).rejects.toThrow('ble_stale_session')
  await expect(transport.subscribe(echoCharacteristic, () => {})).rejects.toThrow('ble_stale_session')
  expect(events).toHaveLength(recorded)
})

test('a notification error ends the session even though the device is connected', async () => {
  const { radio, transport, stateNow } = await connected()
  const onError = vi.fn()
  const subscription = await transport.subscribe(echoCharacteristic, () => {}, { onError })
  await settled()
  radio.breakNotifications('A1')
  await settled()
  // The link itself still stands, so it is the notification error alone that ends the session.
  expect(radio.connectedIds).toEqual(['A1'])
  expect(onError).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ code: 'ble_native_error' }))
  expect(stateNow()).toBe('disconnected')
  // Removing a subscription whose session has already ended must not throw.
  await subscription.remove()
})

test('a subscriber that fails on one value still gets the next', async () => {
  const { device, transport, stateNow } = await connected()
  const onError = vi.fn()
  // Only the first call throws. Byte 1 therefore leads to the single `onError`, and byte 2 arrives
  // normally.
  const onValue = vi.fn().mockImplementationOnce(() => {
    throw new Error('broken')
  })
  await transport.subscribe(echoCharacteristic, onValue, { onError })
  await settled()
  device.notify(Uint8Array.of(1))
  device.notify(Uint8Array.of(2))
  await settled()
  expect(onError.mock.calls).toEqual([
    [expect.objectContaining({ code: 'ble_native_error', retryable: false })],
  ])
  expect(onValue).toHaveBeenLastCalledWith(Uint8Array.of(2))
  expect(stateNow()).toBe('ready')
})

test('a phone that refuses to listen leaves the session as it is', async () => {
  const { radio, central, transport, stateNow } = await connected()
  // Throws at once instead of reporting through the listener, so `subscribe` itself rejects and
  // the session stays ready.
  vi.spyOn(radio, 'monitor').mockImplementationOnce(() => {
    throw new Error('Operation was rejected')
  })
  const options = { transactionLabel: 'events' }
  await expect(transport.subscribe(echoCharacteristic, () => {}, options)).rejects.toThrow('ble_native_error')
  expect(central.takeLastDebugFailure('A1')).toMatchObject({
    eventName: 'ble.gatt.notification.subscribe-failed',
    operation: 'events',
  })
  expect(stateNow()).toBe('ready')
})
