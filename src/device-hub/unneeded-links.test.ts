/*
 * Plays the app against a simulated garden and lets fake time pass to see when the hub gives up a
 * link. Pages, music and an open valve each hold one in turn, and `radio.connectedIds` tells which
 * are left. The last test has the controller held by another phone instead.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { appState } from '../platform/app-state.node'
import { finished, hubGarden } from '../simulator/hub-garden.fixture'

const later = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1_000)

test.each(['strip', 'controller'] as const)(
  'the link of a %s ends a while after its last page',
  async (kind) => {
    const { radio, openApp } = await hubGarden()
    const { hub, addStrip, addController } = await openApp()
    const { id } = await (kind === 'strip' ? addStrip() : addController())
    // Two pages of one device: leaving the first must not start the countdown.
    const leavePages = [hub.needLink(id), hub.needLink(id)]
    await finished(hub.connectDevice(id))
    await later(600)
    leavePages[0]?.()
    await later(600)
    expect(radio.connectedIds).toHaveLength(1)
    leavePages[1]?.()
    // 50 s is within the patience of 60 s; the 15 s after it make 65 s and end the link.
    await later(50)
    expect(radio.connectedIds).toHaveLength(1)
    await later(15)
    expect(radio.connectedIds).toEqual([])
  },
)

test('out of sight the link ends sooner, unless music plays', async () => {
  // The app state is shared by the module, so it's put back even if the test fails.
  onTestFinished(() => appState.change('active'))
  const { radio, openApp, strip, controller } = await hubGarden()
  const { hub, runtime, addStrip, addController } = await openApp()
  const devices = [await addStrip(), await addController()]
  for (const { id } of devices) {
    hub.needLink(id)
    await finished(hub.connectDevice(id))
  }
  // Both devices have an open page, but that doesn't count in the background. Only the strip has
  // an activity to hold it.
  const stopMusic = runtime.central.protectSession(strip.id, 'music')
  appState.change('background')
  await later(5)
  expect(radio.connectedIds).toEqual([strip.id])
  stopMusic()
  await later(5)
  expect(radio.connectedIds).toEqual([])
  expect(controller.openSiteMask).toBe(0)
})

test('an open valve keeps the link while the app is in sight', async () => {
  const { radio, openApp } = await hubGarden()
  const { hub, addController } = await openApp()
  const { id: deviceId } = await addController()
  const open = hub.execute({ deviceId, endpointId: 'zone:2' }, 'irrigation.zone.open', {
    zone: 2,
    durationSeconds: 600,
  })
  expect(await finished(open)).toMatchObject({ status: 'confirmed' })
  // No page is open here. At 500 s the valve still has 100 s to run; at 700 s it has been shut for
  // longer than the patience of 60 s.
  await later(500)
  expect(radio.connectedIds).toHaveLength(1)
  await later(200)
  expect(radio.connectedIds).toEqual([])
})

test('a device that another phone holds is heard, and its user is told so', async () => {
  const { controller, openApp } = await hubGarden()
  const { hub, addController } = await openApp()
  const { id } = await addController()
  await finished(hub.disconnectDevice(id))
  controller.connected({ notify() {}, drop() {} })
  await expect(finished(hub.connectDevice(id))).rejects.toThrow('ble_device_taken')
  controller.disconnected()
  await finished(hub.connectDevice(id))
})
