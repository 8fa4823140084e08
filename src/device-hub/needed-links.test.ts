/*
 * Plays a phone's app against a simulated garden and checks, through `radio.connectedIds`, how
 * long each Bluetooth link lives. A page, a press, music or an open valve can hold a link, and the
 * tests take these away one by one or hide the app. Time moves only where a test calls `later`, so
 * a check just before and one just after a deadline pin it down. The last two tests are about a
 * controller that another phone holds.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { userErrorMessage } from '../cloud'
import { appState } from '../platform/app-state.node'
import { finished, hubGarden } from '../simulator/hub-garden.fixture'

/**
 * With 0 the clock stands still, and just what is due already gets to run.
 */
const later = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1_000)

test.each(['strip', 'controller'] as const)(
  'the link of a %s ends a while after its last page',
  async (kind) => {
    const { radio, openApp } = await hubGarden()
    const { hub, addStrip, addController } = await openApp()
    const { id } = await (kind === 'strip' ? addStrip() : addController())
    // Two pages need the same device. The first one's leaving changes nothing, even 600 seconds
    // on. After the second one's the link is still there at 4 seconds and gone at 6, so a quick
    // change of pages costs no new connection.
    const leavePages = [hub.needLink(id), hub.needLink(id)]
    await finished(hub.connectDevice(id))
    await later(600)
    leavePages[0]?.()
    await later(600)
    expect(radio.connectedIds).toHaveLength(1)
    leavePages[1]?.()
    await later(4)
    expect(radio.connectedIds).toHaveLength(1)
    await later(2)
    expect(radio.connectedIds).toEqual([])
  },
)

test('out of sight the link ends at once, unless music plays, and is there again for whoever comes back', async () => {
  // The tests of this file share the app's state, so it goes back to active even when an
  // expectation fails.
  onTestFinished(() => appState.change('active'))
  const { radio, openApp, strip, controller } = await hubGarden()
  const { hub, runtime, addStrip, addController } = await openApp()
  const devices = [await addStrip(), await addController()]
  const leavePages = devices.map(({ id }) => hub.needLink(id))
  for (const { id } of devices) await finished(hub.connectDevice(id))
  // Music protects the strip's session, so hiding the app ends the controller's link alone, until
  // `stopMusic` gives the strip's free as well.
  const stopMusic = runtime.central.protectSession(strip.id, 'music')
  // No timer runs meanwhile.
  appState.change('background')
  await later(0)
  expect(radio.connectedIds).toEqual([strip.id])
  stopMusic()
  await later(0)
  expect(radio.connectedIds).toEqual([])
  expect(controller.openSiteMask).toBe(0)

  // Both pages are still open, so `takeBack` connects both devices again without anybody asking
  // for it.
  appState.change('active')
  await later(10)
  expect(radio.connectedIds).toHaveLength(2)

  appState.change('background')
  await later(0)
  // The strip's page goes while the app is hidden. Its need is gone by the time the app is back,
  // so only the controller is connected again.
  leavePages[0]?.()
  appState.change('active')
  await later(10)
  expect(radio.connectedIds).toEqual([controller.id])
})

test('what was asked of a strip before the app was hidden still reaches it', async () => {
  onTestFinished(() => appState.change('active'))
  const { radio, openApp } = await hubGarden()
  const { hub, addStrip } = await openApp()
  const { id } = await addStrip()
  // The work itself moves the clock by a second, so the app is hidden in the middle of it. A press
  // counts out of sight, too, and holds the link until the work has ended.
  const sending = hub.ask([id], { look: true }, () => later(1))
  appState.change('background')
  expect(radio.connectedIds).toHaveLength(1)
  await sending
  await later(0)
  expect(radio.connectedIds).toEqual([])
})

test.each([
  { source: 'phone-microphone', linksLeft: 1 },
  { source: 'controller-microphone', linksLeft: 0 },
] as const)(
  'music from the $source leaves $linksLeft links to a hidden app',
  async ({ source, linksLeft }) => {
    onTestFinished(() => appState.change('active'))
    const { radio, strip, openApp } = await hubGarden()
    const { hub, addStrip } = await openApp()
    const { id: deviceId } = await addStrip()
    const music = { enabled: true, sensitivity: 50, intensity: 50, source }
    expect(await finished(hub.execute({ deviceId }, 'light.music.configure', music, 'ble'))).toMatchObject({
      status: 'confirmed',
    })
    appState.change('background')
    await later(5)
    // With `linksLeft` 1 the slice is the strip's id alone, with 0 it is empty.
    expect(radio.connectedIds).toEqual([strip.id].slice(0, linksLeft))
  },
)

test('an open valve keeps the link while the app is in sight', async () => {
  const { radio, openApp } = await hubGarden()
  const { hub, addController } = await openApp()
  const { id: deviceId } = await addController()
  // No page needs the controller here; only the watering does. The zone is open for 600 seconds:
  // at 500 the link must still be there, at 700 it must be gone.
  const open = hub.execute({ deviceId, endpointId: 'zone:2' }, 'irrigation.zone.open', {
    zone: 2,
    durationSeconds: 600,
  })
  expect(await finished(open)).toMatchObject({ status: 'confirmed' })
  await later(500)
  expect(radio.connectedIds).toHaveLength(1)
  await later(200)
  expect(radio.connectedIds).toEqual([])
})

test('a device that another phone holds is heard, and its user is told so', async () => {
  const { controller, openApp } = await hubGarden()
  const { hub, runtime, addController } = await openApp()
  const { id } = await addController()
  await finished(hub.disconnectDevice(id))
  controller.connected({ notify() {}, drop() {} })
  await expect(finished(hub.connectDevice(id))).rejects.toThrow('ble_device_taken')
  // Android refuses whoever has listened too often.
  vi.spyOn(runtime.central, 'refusesScanForMs').mockReturnValue(10_000)
  // Had `isTaken` tried to listen all the same, this failure would leave the device unheard and
  // the error another one. It must go by the last advertisement instead.
  vi.spyOn(runtime.central, 'startScan').mockRejectedValue(new Error('ble_scan_failed'))
  await expect(finished(hub.connectDevice(id))).rejects.toThrow('ble_device_taken')
  controller.disconnected()
  await finished(hub.connectDevice(id))
})

test('whoever adds a device that another phone holds is told so, too', async () => {
  const { controller, openApp } = await hubGarden()
  const { hub, find } = await openApp()
  // Found while it is still free, so that it's the connecting that fails and not the search.
  const peripheral = await find(controller)
  controller.connected({ notify() {}, drop() {} })
  const adding = finished(hub.addDevice({ name: '', areaId: null, homeVisible: true, peripheral }))
  const failure = await adding.catch((error: unknown) => error)
  expect(userErrorMessage(failure)).toContain('another phone')
})
