/*
 * Checks how long the link to a simulated strip stays protected while music, a previewed length or
 * joining a Wi-Fi network depends on it. Commands go through the garden's `send`, and the effect
 * is read from the activities listed in the central's session snapshot. Fake time makes it
 * possible to measure protections that run out by themselves and to let an hour pass for one that
 * doesn't.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { OrvoBleOpcode, OrvoBleStatus } from '../../light-protocol'
import { stripGarden } from '../../simulator/strip-garden.fixture'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function garden() {
  const range = await stripGarden()
  const { central, strip } = range
  const reasons = () => central.getSessionSnapshot(strip.id)?.protectedActivities
  /** How long the link stays protected from now on. */
  const protectedSeconds = async () => {
    // Moves the clock in steps of one second until no activity is left, so the result is rounded
    // up to whole seconds. The limit of 1000 ends the loop for a protection without a time of its
    // own, such as that of music.
    let seconds = 0
    while (reasons()?.length && seconds < 1000) {
      await vi.advanceTimersByTimeAsync(1000)
      seconds += 1
    }
    return seconds
  }
  return { ...range, reasons, protectedSeconds }
}

const music = { enabled: true, sensitivity: 50, intensity: 50, source: 'phone-microphone' }

test.each([
  ['light.music.configure', { enabled: false }],
  ['light.effect.stop', {}],
  ['light.color.setGlobal', { color: { red: 9 } }],
  ['light.scene.apply', { sceneId: 200 }],
  ['light.power.set', { on: false }],
])('music keeps the link until %s %j', async (action, parameters) => {
  const { send, reasons } = await garden()
  await send('light.music.configure', music)
  // Configured twice on purpose: the second time must not add another protection that the single
  // ending command would leave behind.
  await send('light.music.configure', music)
  await send('light.brightness.set', { brightness: 10 })
  // An hour without any command shows that the protection of music has no timer.
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(reasons()).toEqual(['music'])
  await send(action, parameters)
  expect(reasons()).toEqual([])
})

test('music that is ended by the remote control, or that the strip hears by itself, keeps no link', async () => {
  const { send, strip, reasons } = await garden()
  await send('light.music.configure', music)
  strip.useRemote({ isOn: false })
  // The switch-off comes from the strip and not from a command, so the app needs a moment to hear
  // of it.
  await vi.advanceTimersByTimeAsync(100)
  expect(reasons()).toEqual([])
  await send('light.music.configure', music)
  expect(reasons()).toEqual(['music'])
  // With the strip's own microphone the music doesn't depend on the phone, so this change ends the
  // protection although music stays enabled.
  await send('light.music.configure', { ...music, source: 'controller-microphone' })
  expect(reasons()).toEqual([])
})

test('a previewed length keeps the link a little longer than it shows', async () => {
  const { send, strip, reasons, protectedSeconds } = await garden()
  const preview = () => send('light.topology.preview', { totalSegments: 30, expectedRevision: 1 })
  await preview()
  expect(await protectedSeconds()).toBe(35)

  const { transactionId } = await preview()
  expect(reasons()).toEqual(['topology'])
  await send('light.topology.cancel', { transactionId })
  expect(reasons()).toEqual([])

  strip.loseAnswers(OrvoBleOpcode.previewTopology)
  expect(await preview()).toMatchObject({ status: 'ambiguous' })
  // Without an answer the remaining time is unknown and a longer one applies. It began before the
  // write, so the seconds spent waiting for the lost answer are already gone from it.
  expect(await protectedSeconds()).toBe(112)
})

test('a strip on its way into the Wi-Fi keeps the link', async () => {
  const { send, strip, reasons, protectedSeconds } = await garden()
  const join = () =>
    send('light.wifi.provisioning.configure', { ssid: 'Garden', password: '', hidden: false })
  await join()
  // Nothing asks the strip in this time, so the protection has to end by its own timer.
  expect(await protectedSeconds()).toBe(45)
  await join()
  await vi.advanceTimersByTimeAsync(4000)
  expect(reasons()).toEqual(['wifi-provisioning'])
  // Four seconds later the link is still held, because nobody has told the app how the attempt
  // went. The reading brings the strip's state and ends the protection early.
  await send('light.wifi.provisioning.read')
  expect(reasons()).toEqual([])

  await join()
  // Even a refused cancel ends the protection.
  strip.refuse(OrvoBleStatus.busy, OrvoBleOpcode.cancelWifiProvisioning)
  expect(await send('light.wifi.provisioning.cancel')).toMatchObject({ errorCode: 'light_device_rejected' })
  expect(reasons()).toEqual([])
})

// Protections are kept by activity, so ending one must not release the link as a whole.
test('the end of the music leaves a preview protected', async () => {
  const { send, reasons } = await garden()
  await send('light.music.configure', music)
  await send('light.topology.preview', { totalSegments: 30, expectedRevision: 1 })
  expect(reasons()).toEqual(['music', 'topology'])
  await send('light.effect.stop')
  expect(reasons()).toEqual(['topology'])
})

test('a new link starts without protections, and a disconnect ends them', async () => {
  const { send, adapter, radio, strip, reasons } = await garden()
  await send('light.music.configure', music)
  radio.dropLink(strip.id)
  // Opens a new link after the loss. The music's protection belonged to the old one and must not
  // reappear.
  await send('light.brightness.set', { brightness: 10 })
  expect(reasons()).toEqual([])
  // A leftover entry from the old link would look like a protection already held, and the new link
  // would stay without one.
  await send('light.music.configure', music)
  expect(reasons()).toEqual(['music'])
  await adapter.disconnectAll()
  expect(radio.connectedIds).toEqual([])
})
