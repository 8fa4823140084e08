/*
 * Takes the simulated radio and an echo device through a lost link, a cancelled write and a radio
 * that is switched off and on. Timers are faked, so delays pass only as a test advances them.
 * Where an operation is to fail later, the expectation is attached before the cause, so that its
 * rejection doesn't go unhandled.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EchoDevice, echoCharacteristic } from './echo-device'
import { SimulatedRadio } from './radio'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Discovery belongs to the setup: without it the echo characteristic can't be found on the link.
 */
async function linked() {
  const radio = new SimulatedRadio()
  const device = new EchoDevice('A1')
  radio.add(device)
  await radio.connect('A1')
  await radio.discover('A1', 'discover')
  return { radio, device }
}

const heardBy = () => ({ onValue: vi.fn(), onError: vi.fn() })
/**
 * Advancing by zero still lets queued microtasks run, and the radio's reports arrive in those.
 */
const settled = () => vi.advanceTimersByTimeAsync(0)

test('a link that is lost fails what runs on it and is reported', async () => {
  const { radio } = await linked()
  // The read has to be under way when the link goes, so it must not finish by itself.
  radio.faults = [{ at: 'read', effect: 'hang' }]
  const lost = 'Device A1 was disconnected'
  const reading = expect(radio.read('A1', echoCharacteristic, 'read')).rejects.toThrow(lost)
  const listener = heardBy()
  radio.monitor('A1', echoCharacteristic, listener, 'monitor')
  const disconnected = vi.fn()
  radio.watchDisconnection('A1', disconnected)
  radio.dropLink('A1')
  await reading
  await settled()
  expect(disconnected).toHaveBeenCalledExactlyOnceWith(null, 'A1')
  expect(listener.onError).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ message: lost }))
  await expect(radio.services('A1')).rejects.toThrow('Device A1 is not connected')
})

test('a cancelled operation says so and never reaches the device', async () => {
  const { radio, device } = await linked()
  // The delay comes before the device is reached, which leaves time to cancel.
  radio.faults = [{ at: 'write', effect: { delayMs: 50 } }]
  const options = { withResponse: true, transactionId: 'write' }
  const writing = expect(radio.write('A1', echoCharacteristic, 'AQ==', options)).rejects.toThrow(
    'Operation was cancelled',
  )
  await radio.cancelTransaction('write')
  await writing
  // Lets the held-back write wake up; it must then notice that it was cancelled.
  await vi.advanceTimersByTimeAsync(50)
  expect(device.written).toEqual([])
})

test('without Bluetooth every link goes, and nothing works until it is back', async () => {
  const { radio, device } = await linked()
  const states: string[] = []
  radio.watchState((state) => states.push(state))
  // The first report reads the state when it is delivered. Without this pause it would say
  // PoweredOff, and PoweredOn would be missing from the front of the list.
  await settled()
  radio.setState('PoweredOff')
  await settled()
  expect(radio.connectedIds).toEqual([])
  await expect(radio.connect('A1')).rejects.toThrow('powered off')
  radio.setState('PoweredOn')
  await radio.connect('A1')
  // The new link has no monitor, so these bytes reach nobody and must do so without an error.
  device.notify(Uint8Array.of(1))
  await settled()
  expect(states).toEqual(['PoweredOn', 'PoweredOff', 'PoweredOn'])
})
