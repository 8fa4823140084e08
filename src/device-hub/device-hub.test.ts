/*
 * Runs the whole hub against a simulated garden with a radio, a light strip, an irrigation
 * controller and a backend that can be told to fail. Each test opens an app in it, presses, scans,
 * changes yards or restarts, and then compares the receipts with the hub's state and with the
 * simulated devices themselves. The clock is a fake one, so waits of minutes are stepped over. The
 * order of steps matters: a fault set before `openApp` meets the start of the app, one set after
 * it meets an app that already has its lists.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { ask } from '../../dev/cloud/garden.fixture'
import { seeded } from '../../dev/cloud/seed'
import { createRequestId } from '../cloud'
import { LIGHT_STRIP_DRIVER_ID } from '../device-control'
import { appState } from '../platform/app-state.node'
import { network } from '../platform/network.node'
import { finished, hubGarden, stripToBind } from '../simulator/hub-garden.fixture'
import { SimulatedIrrigationController } from '../simulator/irrigation-controller/irrigation-controller'
import { SimulatedLightStrip } from '../simulator/light-strip/light-strip'
import { holdAnswers } from '../state/account/phone.fixture'
import { forgetLocalDeviceRemoval } from '../storage/local-device-removals'

type Garden = Awaited<ReturnType<typeof hubGarden>>
type App = Awaited<ReturnType<Garden['openApp']>>

const settings = { name: 'Hedge', areaId: null, homeVisible: true }
/**
 * A yard that holds none of the devices, so that entering it has to empty the hub.
 */
const otherYardId = '00000000-0000-4000-8000-000000000099'

/**
 * Binds the strip in the cloud first and hands the binding to `addDevice`, so the one device can
 * be reached both ways. The app from the fixture has an `addStrip` of its own, which gives the
 * device and not just its id.
 */
async function addStrip({ strip }: Garden, { hub, find }: App): Promise<string> {
  const { binding: cloudBinding } = await finished(hub.bindCloudLightStrip(stripToBind('Hedge')))
  const { id } = await finished(hub.addDevice({ ...settings, peripheral: await find(strip), cloudBinding }))
  return id
}

/**
 * Has no cloud binding, so only this phone knows the controller. Without `legacyPin` the hub has
 * to manage with no PIN at all.
 */
async function addController(
  { controller }: Garden,
  { hub, find }: App,
  legacyPin?: string,
): Promise<string> {
  const peripheral = await find(controller)
  return (await finished(hub.addDevice({ ...settings, peripheral, legacyPin }))).id
}

describe('a light strip', () => {
  test('is switched over Bluetooth, and through the cloud once the radio is off', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const { hub, get } = app
    const deviceId = await addStrip(garden, app)

    // Adding the strip has left a link, which the press can use at once.
    const near = await finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))
    expect(near).toMatchObject({ route: 'ble', status: 'confirmed' })
    expect(garden.strip.state.isOn).toBe(true)
    expect(get().deviceStateSnapshots[deviceId]?.observation.state).toMatchObject({ power: true })

    garden.radio.setState('PoweredOff')
    // The wish is the same as before, and the strip is on already. What tells the two presses
    // apart is the route and the power noted for the cloud.
    const far = await finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))
    expect(far).toMatchObject({ route: 'cloud', status: 'confirmed' })
    expect(get().cloudPower[deviceId]).toBe(true)
    const { cloudDeviceId } = get().devices.find(({ id }) => id === deviceId) ?? {}
    // The listed device has to carry the news as well, as the list is shown beside `cloudPower`.
    // It goes by the cloud's id, while `cloudPower` goes by the phone's.
    const item = get().cloudDevices.find((listed) => listed.deviceId === cloudDeviceId)
    expect(item?.onOff).toMatchObject([{ endpointId: '1', on: true }])
    expect(await finished(hub.queryPendingStripCommand(deviceId))).toBe('none')
  })

  test('is switched over Bluetooth as soon as the phone has no network', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const deviceId = await addStrip(garden, app)
    // Without a link, the press below has to connect first.
    await finished(app.hub.disconnectDevice(deviceId))
    await vi.advanceTimersByTimeAsync(60_000)
    garden.switches.faults.set('*', 'dropped')
    network.change(false)
    // `network` is shared by the tests in this file. This also runs when the test fails, and
    // without it the next ones would begin without a network.
    onTestFinished(() => network.change(true))
    expect(await finished(app.hub.execute({ deviceId }, 'light.power.set', { on: true }))).toMatchObject({
      route: 'ble',
      status: 'confirmed',
    })
  })

  test('that is in no Wi-Fi is switched over Bluetooth, by itself and in a group, also long after it was connected', async () => {
    const garden = await hubGarden()
    const { hub, get, addStrip } = await garden.openApp()
    const { id, cloudDeviceId } = await addStrip()
    const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: [id] }
    const groupId = await finished(hub.saveLightGroup(group))
    // The strip is cut off in the cloud only; its radio still answers. That leaves Bluetooth as
    // the one way that can work.
    garden.switches.offlineDeviceIds.add(cloudDeviceId ?? '')
    await finished(hub.refreshHomeDevices())
    expect(get().cloudPresence[id]).toBe('offline')

    // Kept as functions, so that each tap begins in its own round, after the long wait.
    const taps = [
      () => hub.execute({ deviceId: id }, 'light.power.set', { on: true }),
      () => hub.executeLightGroupPower(groupId, false),
    ]
    for (const [index, tap] of taps.entries()) {
      await vi.advanceTimersByTimeAsync(600_000)
      // Ten minutes are enough for the link to be let go, so each tap has to connect anew. Were a
      // link left, the test would prove nothing about that.
      expect(garden.radio.connectedIds).toEqual([])
      await finished<unknown>(tap())
      // The first tap switches on and the group's tap switches off, so the strip has to change in
      // both rounds.
      expect(garden.strip.state.isOn).toBe(index === 0)
    }

    await finished(hub.disconnectDevice(id))
    // Takes up the strip's one link, as another phone would. The handlers do nothing, as only the
    // taken place matters.
    garden.strip.connected({ notify() {}, drop() {} })
    expect(await finished(hub.execute({ deviceId: id }, 'light.power.set', { on: true }))).toMatchObject({
      errorMessage: 'ble_device_taken',
    })
    // The same obstacle shows in two ways: a single press resolves with a receipt that names the
    // error, a group's press rejects.
    await expect(finished(hub.executeLightGroupPower(groupId, true))).rejects.toThrow('ble_device_taken')
  })

  test.each([
    ['falls silent', ({ strip }: Garden) => strip.goSilent()],
    ['is left behind', ({ strip, radio }: Garden) => radio.remove(strip.id)],
  ])('that %s over a tap is switched through the cloud', async (_, leave) => {
    const garden = await hubGarden()
    const { hub, get, addStrip } = await garden.openApp()
    const { id: deviceId } = await addStrip()
    const switchTo = (on: boolean) => hub.execute({ deviceId }, 'light.power.set', { on })
    // The first tap proves that Bluetooth works and leaves a link, so the second one is sent over
    // it without delay.
    expect(await finished(switchTo(true))).toMatchObject({ route: 'ble', status: 'confirmed' })

    // The answer would come after 1,000 ms and the strip leaves at 500: the command is on its way,
    // but nothing has confirmed it. Leaving earlier or later would test another case.
    garden.strip.answerAfter(1_000)
    const pressedAt = Date.now()
    const tap = switchTo(false)
    await vi.advanceTimersByTimeAsync(500)
    leave(garden)
    expect(await finished(tap)).toMatchObject({ route: 'cloud', status: 'confirmed' })
    // The limit covers both the wait for the lost answer and the detour through the cloud.
    expect(Date.now() - pressedAt).toBeLessThan(15_000)
    expect(get().cloudPower[deviceId]).toBe(false)
  })

  test('that falls silent and is in no Wi-Fi is shown as it was', async () => {
    const garden = await hubGarden()
    const { hub, get, addStrip } = await garden.openApp()
    const { id: deviceId, cloudDeviceId } = await addStrip()
    // With the cloud unable to reach the strip either, there is no second way to fall back on.
    garden.switches.offlineDeviceIds.add(cloudDeviceId ?? '')
    await finished(hub.refreshHomeDevices())
    garden.strip.goSilent()
    const receipt = await finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))
    // The end is ambiguous and not failed, as a silent strip may have heard the command. Still no
    // wish may stay open, or the strip would be shown as switched on.
    expect(receipt).toMatchObject({ route: 'ble', status: 'ambiguous' })
    expect(get().openWishes).toEqual({})
  })

  test('is switched over Bluetooth after a restart without a network', async () => {
    const garden = await hubGarden()
    const first = await garden.openApp()
    const deviceId = await addStrip(garden, first)
    await finished(first.hub.disconnectDevice(deviceId))
    first.stop()
    // Set before the second start, so the new app has nothing but what the phone has stored.
    garden.switches.faults.set('*', 'dropped')
    await vi.advanceTimersByTimeAsync(60_000)

    const { hub, get } = await garden.openApp()
    const switchOn = () => finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))
    garden.radio.remove(garden.strip.id)
    // The second press follows a failed one and has to end in the same way, whatever the first has
    // left behind.
    for (const _ of ['first', 'second']) {
      // Ambiguous, since the cloud was asked and gave no answer, so the request may have arrived.
      // The error named is that of the radio.
      const unfound = { status: 'ambiguous', errorMessage: 'ble_device_not_found' }
      expect(await switchOn()).toMatchObject({ route: 'cloud', ...unfound })
      expect(get().isCloudSilent).toBe(true)
    }

    garden.radio.add(garden.strip)
    // Even a connection that takes five seconds has to be waited for here, as the cloud offers no
    // other way.
    garden.radio.faults = [{ at: 'connect', effect: { delayMs: 5_000 } }]
    expect(await switchOn()).toMatchObject({ route: 'ble', status: 'confirmed' })
    expect(garden.strip.state.isOn).toBe(true)
  })

  test.each(['swallowed', 'broken', 'token-expired', 'dropped'] as const)(
    'obeys the first tap within two seconds while the cloud is %s, by itself, in a group and in a scene',
    async (fault) => {
      const garden = await hubGarden()
      const first = await garden.openApp()
      // The strip, the group and the scene are made while the cloud still works; the apps opened
      // below only use them.
      const { id, cloudDeviceId } = await first.addStrip()
      const group = { name: 'Terrace', areaId: null, homeVisible: true, memberIds: [id] }
      const groupId = await finished(first.hub.saveLightGroup(group))
      // A scene names the strip by its id in the cloud, a group by the one on the phone.
      const actions = [{ deviceId: cloudDeviceId ?? '', targetKind: 'device' as const, on: true }]
      const sceneId = await finished(first.hub.saveCloudScene({ name: 'Evening', icon: '☾', actions }))
      const taps = [
        ({ hub }: App) => hub.execute({ deviceId: id }, 'light.power.set', { on: true }),
        ({ hub }: App) => hub.executeLightGroupPower(groupId, true),
        ({ hub }: App) => hub.executeCloudScene(sceneId),
      ]
      first.stop()
      for (const tap of taps) {
        await vi.advanceTimersByTimeAsync(60_000)
        // Set back by hand, as otherwise the tap before would make the next one pass.
        garden.strip.state.isOn = false
        const app = await garden.openApp()
        // The fault comes after the start: the app has its lists and no reason yet to doubt the
        // cloud. That's the hard case, as the tap can't know that waiting is in vain.
        garden.switches.faults.set('*', fault)
        // The receipt isn't awaited, as it may take longer than the strip does. What counts is the
        // lamp after two seconds.
        void tap(app)
        await vi.advanceTimersByTimeAsync(2_000)
        expect(garden.strip.state.isOn).toBe(true)
        // The next round opens an app again, which needs a working cloud to get its lists.
        garden.switches.faults.clear()
        app.stop()
      }
    },
  )

  test('that another phone has is left to it, and one that was only asked is given back', async () => {
    const garden = await hubGarden()
    const { hub, get, addStrip } = await garden.openApp()
    const { id: deviceId } = await addStrip()
    const switchOn = () => finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))
    await finished(hub.disconnectDevice(deviceId))
    garden.switches.faults.set('*', 'dropped')

    // The link belongs to another phone now, and the hub may neither take it nor wait for it.
    garden.strip.connected({ notify() {}, drop() {} })
    expect(await switchOn()).toMatchObject({ errorMessage: 'ble_device_taken' })
    garden.strip.disconnected()
    await vi.advanceTimersByTimeAsync(90_000)
    // A press that was refused is over. Although the strip has been free for 90 seconds, the hub
    // neither connects to it nor switches it on afterwards.
    expect([garden.radio.connectedIds, garden.strip.state.isOn]).toEqual([[], false])

    garden.radio.remove(garden.strip.id)
    // This time the strip is nowhere to be found, and the cloud was asked without an answer. So
    // the end is unclear, and the hub goes on looking, unlike after the refusal above.
    expect(await switchOn()).toMatchObject({ status: 'ambiguous' })
    expect(get().openWishes).toEqual({})
    // Somebody has switched it on meanwhile. The hub can learn this only by asking the strip, as
    // the cloud is still cut off.
    garden.strip.state.isOn = true
    garden.radio.add(garden.strip)
    await vi.waitFor(async () => {
      await vi.advanceTimersByTimeAsync(1_000)
      expect(get().deviceStateSnapshots[deviceId]?.observation.state).toMatchObject({ power: true })
    })
    // The link was needed for the question alone, so it has to be gone a few seconds later.
    await vi.advanceTimersByTimeAsync(5_000)
    expect(garden.radio.connectedIds).toEqual([])
  })

  test('that nothing was sent to has failed, and nobody looks into it', async () => {
    const garden = await hubGarden()
    const { hub, addStrip } = await garden.openApp()
    const { id: deviceId } = await addStrip()
    garden.radio.remove(garden.strip.id)
    garden.switches.faults.set('*', 'dropped')
    // The phone itself reports that it has no network. That is the difference to the tests above,
    // where requests went out and got lost: here none is sent, so the press counts as failed and
    // not as ambiguous.
    network.change(false)
    onTestFinished(() => network.change(true))
    const receipt = await finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))
    expect(receipt).toMatchObject({ status: 'failed', errorMessage: 'ble_device_not_found' })
    garden.radio.add(garden.strip)
    await vi.advanceTimersByTimeAsync(60_000)
    // With nothing sent there is nothing to clear up, so the strip's return must not bring about a
    // connection.
    expect(garden.radio.connectedIds).toEqual([])
  })

  test('stays as it is when the phone falls asleep over a tap', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const deviceId = await addStrip(garden, app)
    const tap = app.hub.execute({ deviceId }, 'light.power.set', { on: true })
    // Moves the clock on by an hour without running the timers that lie between, much as sleep
    // does to a phone. When the hub goes on, the tap is an hour old.
    vi.setSystemTime(Date.now() + 3_600_000)
    await expect(finished(tap)).rejects.toThrow('wish_outdated')
    // An old wish must not be carried out late, when nobody expects the light to change.
    expect(garden.strip.state.isOn).toBe(false)
  })

  test('is switched over Bluetooth also where this phone knows it only from the cloud', async () => {
    const garden = await hubGarden()
    const first = await garden.openApp()
    // Bound in the cloud, but never added over Bluetooth, so the phone has no peripheral stored
    // for it.
    await finished(first.hub.bindCloudLightStrip(stripToBind('Hedge')))
    await finished(first.hub.refreshHomeDevices())
    first.stop()
    garden.switches.faults.set('*', 'dropped')

    const { hub, get } = await garden.openApp()
    // No call has given the phone's id for this strip, so it's looked up by its name. That it's
    // found at all shows that the list was stored before the restart.
    const deviceId = get().devices.find(({ displayName }) => displayName === 'Hedge')?.id ?? ''
    expect(await finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))).toMatchObject({
      route: 'ble',
      status: 'confirmed',
    })
  })

  test('that was on when the cloud last told of it is shown on after a start without a network', async () => {
    const garden = await hubGarden()
    const [stripId = ''] = seeded.stripIds
    // Goes past the hub, directly to the backend, as a press on another phone would.
    await garden.client.light.setPower({ ...ask({ deviceId: stripId }), on: true })
    const first = await garden.openApp()
    const { [stripId]: observedAt } = first.get().cloudPowerObservedAt
    first.stop()

    garden.switches.faults.set('*', 'dropped')
    const { get } = await garden.openApp()
    // The power and its time come back from storage exactly as they were. The presence doesn't: an
    // old observation says nothing about whether the strip is connected now.
    expect(get()).toMatchObject({
      cloudPower: { [stripId]: true },
      cloudPowerObservedAt: { [stripId]: observedAt },
      cloudPresence: { [stripId]: 'unknown' },
    })
  })

  test('out of every reach asks for what the user can switch on', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const { id: deviceId } = await app.addStrip()
    garden.switches.faults.set('*', 'dropped')
    garden.radio.setState('PoweredOff')
    const receipt = await finished(app.hub.execute({ deviceId }, 'light.power.set', { on: true }))
    // Both ways fail, and the receipt carries the radio's error rather than the cloud's, although
    // its route is the cloud.
    expect(receipt).toMatchObject({ route: 'cloud', errorMessage: 'ble_powered_off' })
  })

  test('is found again under another peripheral id', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const deviceId = await addStrip(garden, app)
    garden.radio.remove(garden.strip.id)
    // Another object under another id, which the hub has to take for the same strip.
    const moved = new SimulatedLightStrip({ id: 'another id' })
    garden.radio.add(moved)

    await finished(app.hub.connectDevice(deviceId))
    expect(garden.radio.connectedIds).toEqual(['another id'])
    expect(app.get().bleBindings[deviceId]?.peripheralLocator).toBe('another id')

    garden.radio.remove(moved.id)
    garden.radio.add(new SimulatedLightStrip({ id: 'a third id' }))
    // A scan alone is enough for the new id to be noticed; nobody connects here.
    await finished(app.hub.startScan())
    await vi.advanceTimersByTimeAsync(2_000)
    expect(app.get().bleBindings[deviceId]?.peripheralLocator).toBe('a third id')
    // The storage is checked too. Were the new id kept in memory only, it would be lost with the
    // next start.
    expect(await app.runtime.localDevices.getBleBinding(deviceId)).toMatchObject({
      peripheralLocator: 'a third id',
    })
  })

  test('keeps a length that was committed, and refuses it on another connection', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const { hub, get } = app
    const deviceId = await addStrip(garden, app)
    // Reads the session anew on each call, as the revision may move with a preview or a commit.
    const read = () => get().getLightSession(deviceId)?.snapshot?.topology
    const preview = () => {
      const { stripProfileId = 0, topologyRevision = 0 } = read() ?? {}
      const parameters = { profileId: stripProfileId, totalSegments: 12, expectedRevision: topologyRevision }
      return finished(hub.execute({ deviceId }, 'light.topology.preview', parameters, 'ble'))
    }
    const { transactionId = '' } = await preview()
    // The revision is read after the preview, not reused from before it. The transaction id ties
    // the commit to that very preview.
    const token = { transactionId, expectedRevision: read()?.topologyRevision ?? 0 }
    const committed = await finished(hub.execute({ deviceId }, 'light.topology.commit', token, 'ble'))
    expect(committed).toMatchObject({ status: 'confirmed' })
    const { capabilities } = get().devices.find(({ id }) => id === deviceId) ?? {}
    // The committed length has to reach the stored capabilities as well, where it stays known
    // without a session.
    expect(capabilities).toMatchObject({ topology: { committedCutUnits: read()?.committedCutUnits } })

    // Cuts the link from the strip's side, without the hub having asked for it.
    garden.radio.dropLink(garden.strip.id)
    await expect(finished(preview())).rejects.toThrow('light_topology_session_changed')
  })
})

test('whoever is taken out of the garden loses its devices, also those that are connected', async () => {
  const garden = await hubGarden()
  const { account, hub, get, addStrip } = await garden.openApp()
  const { id: deviceId } = await addStrip()
  // Plays the part of the app around the hub: once shut out, it reads the yards again and opens
  // what is left, here none.
  const endShutOuts = garden.client.onShutOut(async () => {
    const yards = await garden.client.yards.list()
    account.setState({ activeYard: yards[0] ?? null })
  })
  onTestFinished(endShutOuts)
  await finished(hub.refreshHomeDevices())
  expect(garden.radio.connectedIds).toEqual([garden.strip.id])

  // The backend is changed directly, so the hub hears of it only through the next request.
  for (const yard of garden.backend.world.yards) yard.members = []
  await finished(hub.refreshHomeDevices())
  await vi.waitFor(() => expect(get().devices).toEqual([]))
  expect(garden.radio.connectedIds).toEqual([])
  // The id from before leads nowhere now, as there is no yard to look it up in.
  await expect(hub.execute({ deviceId }, 'light.power.set', { on: true })).rejects.toThrow(
    'active_workspace_required',
  )
})

test('an irrigation controller waters, tells of it, and takes its PIN from safe storage only', async () => {
  const garden = await hubGarden()
  garden.controller.state.pin = '2468'
  const app = await garden.openApp()
  const { hub, get } = app
  // The controller has a PIN that the hub can't know yet, so adding it without one has to fail
  // with the error that makes the app ask for it.
  await expect(addController(garden, app)).rejects.toThrow('tidro_pin_required')
  const deviceId = await addController(garden, app, '2468')
  const command = { zone: 3, durationSeconds: 60 }
  await finished(hub.execute({ deviceId, endpointId: 'zone:3' }, 'irrigation.zone.open', command))
  // Zone 3 is the third entry, at index 2. The others have to stay closed.
  expect(get().deviceStateSnapshots[deviceId]?.observation.state).toMatchObject({
    zones: [{ open: false }, { open: false }, { open: true }, { open: false }],
  })
  // As long as the watering was meant to last. The zone has to close without another command.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(get().deviceStateSnapshots[deviceId]?.observation.state).toMatchObject({
    zones: Array(4).fill({ open: false }),
    batteryPercent: expect.any(Number),
  })
  expect(get().getTidroSession(deviceId)?.getSnapshot().state).toBe('ready')

  // The stored PIN opens the next connection, and a wrong one typed by hand isn't kept.
  await finished(hub.disconnectDevice(deviceId))
  await finished(hub.connectDevice(deviceId))
  // From here on the stored PIN is outdated, as if somebody had changed it on the controller.
  garden.controller.state.pin = '1357'
  await finished(hub.disconnectDevice(deviceId))
  // Five digits are turned down for their form. The four digits that follow have the right form
  // and fail as the wrong PIN, with another error.
  await expect(finished(hub.connectDevice(deviceId, '12345'))).rejects.toThrow('invalid_legacy_pin')
  await expect(finished(hub.connectDevice(deviceId, '9999'))).rejects.toThrow('tidro_pin_required')
  // Neither the old PIN nor the wrong one just typed may open the controller now.
  await expect(finished(hub.connectDevice(deviceId))).rejects.toThrow('tidro_pin_required')
  await finished(hub.connectDevice(deviceId, '1357'))
  const tables = await garden.database.execute(`SELECT name FROM sqlite_master WHERE type = 'table'`)
  // Every table is searched, so that one added later is covered too. The quotes in the pattern
  // limit it to strings that are exactly a PIN: a longer number that happens to contain 2468
  // doesn't count.
  for (const { name } of tables.rows) {
    const { rows } = await garden.database.execute(`SELECT * FROM ${name}`)
    expect(JSON.stringify(rows)).not.toMatch(/"(2468|1357)"/)
  }
})

test('on a new iPhone, which knows the irrigation controller under another id, it is found again', async () => {
  const garden = await hubGarden()
  const app = await garden.openApp()
  garden.radio.remove(garden.controller.id)
  // Stands in for the garden's own controller, so that the device is stored under an id that later
  // disappears.
  const onOldPhone = new SimulatedIrrigationController({ id: 'id on the old phone' })
  garden.radio.add(onOldPhone)
  const { id } = await finished(app.hub.addDevice({ ...settings, peripheral: await app.find(onOldPhone) }))
  await finished(app.hub.disconnectDevice(id))
  garden.radio.remove(onOldPhone.id)
  // With nothing in reach the attempt runs into its time limit. It shows that the old id is truly
  // gone before the new one appears.
  await expect(finished(app.hub.connectDevice(id))).rejects.toThrow('ble_connection_timeout')

  garden.radio.add(new SimulatedIrrigationController({ id: 'id on the new phone' }))
  await finished(app.hub.connectDevice(id))
  expect(garden.radio.connectedIds).toEqual(['id on the new phone'])
  expect(app.get().bleBindings[id]?.peripheralLocator).toBe('id on the new phone')
})

describe('in another yard', () => {
  test.each(['light strip', 'controller'] as const)(
    'a command to a %s that was under way ends, and nothing of the old yard stays',
    async (kind) => {
      const garden = await hubGarden()
      const app = await garden.openApp()
      const { hub, get, enterYard } = app
      const deviceId = await (kind === 'controller' ? addController(garden, app) : addStrip(garden, app))
      const command =
        kind === 'controller'
          ? hub.execute({ deviceId, endpointId: 'zone:1' }, 'irrigation.runtime.read', {})
          : hub.execute({ deviceId }, 'light.brightness.set', { brightness: 30 })
      // Attached before the yard changes. The command may well reject then, and without a handler
      // that would count as an unhandled rejection.
      const ended = Promise.allSettled([command])
      enterYard({ id: otherYardId })
      // Checked right after the change, with nothing awaited in between: not for a moment may the
      // old yard's devices show in the new one.
      expect(get()).toMatchObject({ devices: [], cloudDevices: [], deviceStateSnapshots: {}, loading: true })
      await finished(ended)
      await finished(hub.refreshHomeDevices())
      expect(garden.radio.connectedIds).toEqual([])
      expect(get()).toMatchObject({ devices: [], deviceStateSnapshots: {}, loading: false })
      // The id exists on the phone, but belongs to the other yard, so here it counts as unknown.
      await expect(hub.disconnectDevice(deviceId)).rejects.toThrow('local_device_not_found')

      enterYard({})
      await finished(hub.refreshHomeDevices())
      // Exactly once: the device has survived the change, and coming back hasn't stored it a
      // second time.
      expect(get().devices.filter(({ id }) => id === deviceId)).toHaveLength(1)
    },
  )

  test('a connection or scan that was under way is given up', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const deviceId = await addStrip(garden, app)
    await finished(app.hub.disconnectDevice(deviceId))
    // The connection takes 500 ms and the yard changes after 100, so it's still being made at that
    // moment.
    garden.radio.faults = [{ at: 'connect', effect: { delayMs: 500 } }]
    const connecting = app.hub.connectDevice(deviceId)
    await vi.advanceTimersByTimeAsync(100)
    app.enterYard({ id: otherYardId })
    await expect(finished(connecting)).rejects.toThrow('workspace_scope_changed')
    // Leaves ample time for the late connection to come about. Had it merely been ignored, it
    // would stay open and show up here.
    await vi.advanceTimersByTimeAsync(10_000)
    expect(garden.radio.connectedIds).toEqual([])

    await finished(app.hub.startScan())
    await vi.advanceTimersByTimeAsync(1_000)
    // The empty objects ask for two entries, whatever is in them.
    expect(app.get()).toMatchObject({ scanState: 'scanning', discovered: [{}, {}] })
    app.enterYard({})
    expect(app.get()).toMatchObject({ scanState: 'stopped', discovered: [] })
    // The hub's state is cleared at once, while the radio may take a moment to stop. Finds from
    // that moment must not get into the new yard's list.
    await vi.advanceTimersByTimeAsync(1_000)
    expect(garden.radio.isScanning).toBe(false)
    expect(app.get().discovered).toEqual([])
  })

  test('a new role reads everything anew, and without a yard there is nothing', async () => {
    const garden = await hubGarden()
    const { hub, get, enterYard } = await garden.openApp()
    const [stripId = ''] = seeded.stripIds
    // The yard stays the same and only the role differs, yet that counts as a new scope, and the
    // lists are emptied.
    enterYard({ role: 'guest' })
    expect(get()).toMatchObject({ devices: [], loading: true })
    await finished(hub.refreshHomeDeviceList())
    expect(get().devices).toHaveLength(3)
    // The device is a strip and the command one for irrigation, but the error is about the role.
    // So the role is checked before the command is matched to the device.
    await expect(hub.execute({ deviceId: stripId }, 'irrigation.settings.read', {})).rejects.toThrow(
      'guest_read_only',
    )

    enterYard(null)
    expect(get()).toMatchObject({ devices: [], loading: false })
    // Without a yard a refresh has nothing to do and ends quietly, whereas a scan is refused.
    await hub.refreshDevices()
    await expect(hub.startScan()).rejects.toThrow('active_workspace_required')
  })
})

test('no Bluetooth is used before it is needed: an iPhone would ask for it', async () => {
  const garden = await hubGarden()
  // Even asking the radio for its state counts as use here.
  const use = vi.spyOn(garden.radio, 'state')
  const { hub, get } = await garden.openApp()
  await finished(hub.bindCloudLightStrip(stripToBind()))
  await finished(hub.refreshDevices())
  const deviceId = get().devices.find(({ kind }) => kind === 'light-strip')?.id ?? ''
  const receipt = await finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))
  // A press that would otherwise try Bluetooth has to do without it, as nothing on this phone has
  // needed the radio so far.
  expect(receipt).toMatchObject({ route: 'cloud', status: 'confirmed' })
  expect(use).not.toHaveBeenCalled()
  await finished(hub.startScan())
  // Shows that the spy does notice the radio being used, without which the check above would mean
  // little.
  expect(use).toHaveBeenCalled()
})

test('of two scans that are wanted at once one runs, and none when the last wish is to stop', async () => {
  const garden = await hubGarden()
  const { hub } = await garden.openApp()
  await finished(Promise.all([hub.startScan(), hub.startScan()]))
  expect(garden.radio.isScanning).toBe(true)
  await finished(hub.stopScan())
  expect(garden.radio.isScanning).toBe(false)

  await finished(hub.startScan())
  // A scan is already running when both wishes come in. The later one decides, so the start before
  // it must not win by finishing last.
  await finished(Promise.all([hub.startScan(), hub.stopScan()]))
  expect(garden.radio.isScanning).toBe(false)
})

test('a link that the phone has kept is taken up again in its device’s yard only', async () => {
  const garden = await hubGarden()
  const app = await garden.openApp()
  await addStrip(garden, app)
  const { central, lightRuntime } = app.runtime
  const authorize = vi.spyOn(central, 'setStateRestorationAuthorizer')
  // Asks whatever authorizer was set last, as the system would when it offers a kept link. The id
  // comes in capitals, so the comparison must not depend on case. Null means that no authorizer is
  // set.
  const ask = async (driverId: string) =>
    authorize.mock.lastCall?.[0]?.({ peripheralId: garden.strip.id.toUpperCase(), driverId }) ?? null
  app.enterYard({ id: otherYardId })
  await vi.advanceTimersByTimeAsync(1_000)
  expect(await ask(LIGHT_STRIP_DRIVER_ID)).toBe(false)
  app.enterYard({})
  await vi.advanceTimersByTimeAsync(1_000)
  expect(await ask(LIGHT_STRIP_DRIVER_ID)).toBe(true)
  // The peripheral is the right one, but a link is only taken up for the driver that the device
  // belongs to.
  expect(await ask('another driver')).toBe(false)

  app.enterYard(null)
  expect(await ask(LIGHT_STRIP_DRIVER_ID)).toBeNull()
  // With no yard open there is no time zone to work with, so even a direct connection is refused.
  await expect(lightRuntime.connect(garden.strip.id)).rejects.toThrow('light_timezone_invalid')
})

describe('the yard’s devices', () => {
  test('are read once for requests that may share a refresh, and again for a change made meanwhile', async () => {
    const garden = await hubGarden()
    const { hub } = await garden.openApp()
    // The spy comes after the start, so the readings of the start itself aren't counted.
    const readings = vi.spyOn(garden.client.devices, 'listByYard')
    await finished(
      Promise.all([hub.refreshHomeDevices(), hub.refreshHomeDevices(), hub.refreshHomeDeviceList()]),
    )
    expect(readings).toHaveBeenCalledTimes(1)

    const first = hub.refreshDevices()
    // Waits until the second reading is under way. Had the other requests come before it began,
    // they could simply have shared it.
    await vi.waitFor(() => expect(readings).toHaveBeenCalledTimes(2))
    const others = [hub.refreshDevices(), hub.refreshDevices(), hub.refreshHomeDeviceList()]
    await finished(Promise.all([first, ...others]))
    // The change may have come too late for the reading under way, so one more is due, but a
    // single one for all three requests: 1 + 1 + 1.
    expect(readings).toHaveBeenCalledTimes(3)
  })

  test('go when somebody else takes them out of the yard', async () => {
    const garden = await hubGarden()
    const { hub, get, runtime } = await garden.openApp()
    const [stripId = ''] = seeded.stripIds
    expect(get().devices.map(({ id }) => id)).toContain(stripId)
    await garden.client.devices.removal.remove({
      yardId: seeded.yardId,
      deviceId: stripId,
      confirmation: 'Patio strip',
      physicalRemovalConfirmed: true,
      requestId: createRequestId(),
    })
    // Meanwhile somebody looks at the strip, which stores it again.
    const list = holdAnswers(garden.client.devices, 'listByYard')
    const reading = hub.refreshHomeDevices()
    await list.untilHeld(1)
    // Makes the write that follows clearly later than the start of the reading.
    await vi.advanceTimersByTimeAsync(1_000)
    await runtime.localDevices.updateMetadata(garden.accountId, seeded.yardId, stripId, {})
    list.release()
    await finished(reading)
    // The stored strip is newer than the question to the cloud, which could pass for a device
    // added meanwhile. The list decides all the same, and the strip goes from the screen and from
    // storage.
    expect(get().devices.map(({ id }) => id)).not.toContain(stripId)
    expect(await runtime.localDevices.getById(stripId)).toBeNull()
  })

  test('keep their order when they are read or connected, which changes nothing about them', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const order = () => app.get().devices.map(({ id }) => id)
    const deviceId = await addStrip(garden, app)
    const [other = ''] = seeded.stripIds
    // Time has to pass between the changes, as the order goes by when a device was last changed,
    // and equal times would leave it open.
    await vi.advanceTimersByTimeAsync(1_000)
    await finished(app.hub.updateDevice(other, { displayName: 'Terrace' }))
    const before = order()
    expect(before[0]).toBe(other)

    // Another second, so that a time wrongly renewed by one of the next three calls would move the
    // device to the front.
    await vi.advanceTimersByTimeAsync(1_000)
    await finished(app.hub.disconnectDevice(deviceId))
    await finished(app.hub.connectDevice(deviceId))
    await finished(app.hub.refreshHomeDevices())
    expect(order()).toEqual(before)
  })

  test('are in no area where somebody else has just deleted the chosen one', async () => {
    const garden = await hubGarden()
    const { hub, get } = await garden.openApp()
    // An id that no area has, which for the backend is the same as one just deleted.
    const areaId = crypto.randomUUID()
    const { binding } = await finished(hub.bindCloudLightStrip({ ...stripToBind(), areaId }))
    expect(binding).toMatchObject({ name: 'Hedge', areaId: null })
    const [deviceId = ''] = seeded.stripIds
    // Only the area is dropped; the name sent in the same change has to be kept.
    await finished(hub.updateDevice(deviceId, { displayName: 'Terrace', areaId }))
    expect(get().devices).toContainEqual(expect.objectContaining({ displayName: 'Terrace', areaId: null }))
  })

  test('are all shown although one of them can’t be stored', async () => {
    const garden = await hubGarden()
    const [stripId] = seeded.stripIds
    const { accountId, database } = garden
    // Puts the strip into storage under a driver that doesn't match, so that saving the cloud's
    // version of it fails. The other devices have no such conflict.
    await database.execute(
      `INSERT INTO local_devices (id, account_id, yard_id, kind, driver_id, model, display_name, identity_quality,
        capability_schema_version, capability_json, home_visible, cloud_device_id, cloud_binding_status, created_at,
        updated_at)
      VALUES (?, ?, ?, 'light-strip', 'an old driver', '', 'Strip', 'stable', 1, '{}', 1, ?, 'bound', 0, 0)`,
      [stripId, accountId, seeded.yardId, stripId],
    )
    const { get } = await garden.openApp()
    expect(get()).toMatchObject({ error: 'cloud_device_driver_conflict', loading: false })
    // The strip in conflict appears with its stored name, "Strip", and not with "Patio strip" from
    // the cloud. Sorted, as the order isn't the point here.
    expect(
      get()
        .devices.map(({ displayName }) => displayName)
        .sort(),
    ).toEqual(['Fence strip', 'Pool lights', 'Strip'])
  })

  test('change at once where only this phone knows them, however long the cloud takes', async () => {
    const garden = await hubGarden()
    const app = await garden.openApp()
    const names = () => app.get().devices.map(({ displayName }) => displayName)
    // The reading started next never ends. Any step below that waited for it would hang.
    garden.client.devices.listByYard = () => new Promise(() => {})
    void app.hub.refreshHomeDevices()
    const deviceId = await addController(garden, app)
    expect(names()).toContain('Hedge')
    await finished(app.hub.updateDevice(deviceId, { displayName: 'Lawn' }))
    expect(names()).toContain('Lawn')
    await finished(app.hub.removeDevice(deviceId))
    expect(names()).not.toContain('Lawn')
  })

  test('stay as they were while the cloud is out of reach', async () => {
    const garden = await hubGarden()
    const { hub, get } = await garden.openApp()
    // Taken from before the fault, to compare with what is left after the failed reading.
    const { devices, cloudDevices } = get()
    garden.switches.faults.set('*', 'dropped')
    await finished(hub.refreshHomeDevices())
    expect(get().error).not.toBeNull()
    expect(get().cloudDevices).toEqual(cloudDevices)
    expect(
      get()
        .devices.map(({ id }) => id)
        .sort(),
    ).toEqual(devices.map(({ id }) => id).sort())

    garden.switches.faults.clear()
    await finished(hub.refreshHomeDevices())
    // The error has to go with the first reading that succeeds, without anybody dismissing it.
    expect(get().error).toBeNull()
  })

  test('stay as they were switched before the first list came, or failed to', async () => {
    const { client, openApp, switches } = await hubGarden()
    const { hub, get, enterYard } = await openApp()
    const [patioStrip] = seeded.stripIds
    // Leaving the yard and entering it again makes the next list count as the first one.
    enterYard(null)
    const held = holdAnswers(client.devices, 'listByYard')
    enterYard({})
    await held.untilHeld(1)
    expect(get().cloudDevices).toEqual([])
    await finished(hub.execute({ deviceId: patioStrip }, 'light.power.set', { on: true }))
    // The list arrives after the press, and what it tells of the strip must not undo it.
    held.release()
    await finished(hub.refreshHomeDevices())
    expect(get().cloudPower[patioStrip]).toBe(true)

    // Only the list fails now; the press still gets through to the cloud.
    switches.faults.set('device-list-v1', 'dropped')
    enterYard(null)
    enterYard({})
    await finished(hub.execute({ deviceId: patioStrip }, 'light.power.set', { on: false }))
    await finished(hub.refreshHomeDevices())
    expect(get().cloudPower[patioStrip]).toBe(false)
  })

  test('are known to be back soon after somebody has plugged them in again', async () => {
    const { switches, openApp } = await hubGarden()
    const { hub, get } = await openApp()
    switches.offlineDeviceIds.add(seeded.controllerId)
    await finished(hub.refreshHomeDevices())
    const presence = () => {
      // Presence goes by the phone's id, which is looked up through the id in the cloud.
      const controller = get().devices.find(({ cloudDeviceId }) => cloudDeviceId === seeded.controllerId)
      return get().cloudPresence[controller?.id ?? '']
    }
    expect(presence()).toBe('offline')
    await vi.advanceTimersByTimeAsync(30_000)
    switches.offlineDeviceIds.clear()
    // No refresh is asked for here. The hub has to keep asking by itself as long as a device is
    // offline.
    await vi.waitFor(async () => {
      await vi.advanceTimersByTimeAsync(1_000)
      expect(presence()).toBe('online')
    })
  })

  test('are known to be away, or back, by what became of a press', async () => {
    const { switches, openApp } = await hubGarden()
    const { hub, get } = await openApp()
    const [cloudDeviceId = ''] = seeded.stripIds
    const { id: deviceId = '' } = get().devices.find((device) => device.cloudDeviceId === cloudDeviceId) ?? {}
    const press = () => finished(hub.execute({ deviceId }, 'light.power.set', { on: true }))
    switches.offlineDeviceIds.add(cloudDeviceId)
    expect(await press()).toMatchObject({ status: 'failed' })
    // The receipt comes first, and the presence may follow a moment later.
    await vi.waitFor(() => expect(get().cloudPresence[deviceId]).toBe('offline'))
    switches.offlineDeviceIds.clear()
    expect(await press()).toMatchObject({ status: 'confirmed' })
    await vi.waitFor(() => expect(get().cloudPresence[deviceId]).toBe('online'))
  })

  test('don’t hide that Bluetooth is off', async () => {
    const garden = await hubGarden()
    const { hub, get } = await garden.openApp()
    garden.radio.setState('PoweredOff')
    await expect(finished(hub.startScan())).rejects.toThrow('ble_powered_off')
    await finished(hub.refreshHomeDevices())
    // The two errors are kept apart. A list that was read without trouble clears its own error but
    // leaves that of the scan.
    expect(get()).toMatchObject({ scanError: 'ble_powered_off', error: null })

    garden.radio.setState('PoweredOn')
    await finished(hub.startScan())
    expect(get().scanError).toBeNull()
  })

  test('tell their details', async () => {
    const garden = await hubGarden()
    const { hub, get } = await garden.openApp()
    const [stripId = ''] = seeded.stripIds
    const detail = await finished(hub.refreshCloudDeviceDetail(stripId))
    expect(detail).toMatchObject({ deviceId: stripId, name: 'Patio strip' })
    expect(get().cloudDeviceDetails).toEqual({ [stripId]: detail })
    expect(get()).toMatchObject({
      cloudPresence: { [stripId]: 'online' },
      cloudPower: { [stripId]: false },
      cloudDeviceDetailLoading: { [stripId]: false },
    })
    // An unknown device gives null and no error, so a caller has to expect that.
    expect(await finished(hub.refreshCloudDeviceDetail('unknown'))).toBeNull()
    expect(await finished(hub.getLightCloudControlState(stripId))).toMatchObject({
      reportedPower: { on: false },
    })
  })
})

test.each(['dropped', 'unavailable'] as const)(
  'whoever opens the app while the cloud is %s sees the garden soon after it is back',
  async (fault) => {
    const garden = await hubGarden()
    // Set before the start, so the app hasn't got a single list from this cloud.
    garden.switches.faults.set('*', fault)
    const { get } = await garden.openApp()
    await vi.advanceTimersByTimeAsync(30_000)
    expect([get().isCloudSilent, get().cloudScenes]).toEqual([true, []])

    garden.switches.faults.clear()
    // Nobody presses or refreshes anything here. The hub's own questions have to notice that the
    // cloud answers again.
    await vi.advanceTimersByTimeAsync(10_000)
    await vi.waitFor(() => expect(get().isCloudSilent).toBe(false))
    expect(get().error).toBeNull()
  },
)

test('whoever opens a strip’s page once the network is gone is told nowhere that devices are connected', async () => {
  const garden = await hubGarden()
  const { hub, get } = await garden.openApp()
  // Only the function for light commands fails. One failure isn't proof that the whole cloud is
  // away: as others still answer, the hub must not call it silent.
  garden.switches.faults.set('light-command-v1', 'dropped')
  const askStrip = () => finished(hub.getLightCloudControlState(seeded.stripIds[0]).catch(() => null))
  await askStrip()
  await vi.advanceTimersByTimeAsync(5_000)
  expect(get().isCloudSilent).toBe(false)

  // Now every function fails, and the same question has to lead to the other conclusion.
  garden.switches.faults.set('*', 'dropped')
  await askStrip()
  await vi.advanceTimersByTimeAsync(5_000)
  await vi.waitFor(() => expect(get().isCloudSilent).toBe(true))
})

test.each([
  ['device-list-v1', 'broken'],
  ['light-groups-v1', 'token-expired'],
  ['app-scenes-v1', 'not-ok'],
] as const)('a garden whose %s was %s at the start is whole soon after', async (list, fault) => {
  const garden = await hubGarden()
  garden.switches.faults.set(list, fault)
  const { hub, get } = await garden.openApp()
  expect(get().error).not.toBeNull()
  await vi.advanceTimersByTimeAsync(10_000)
  // The last entry says that the error still stands. So the cloud is neither silent nor being
  // waited for, yet the garden isn't complete.
  expect([get().isCloudSilent, get().loading, get().error === null]).toEqual([false, false, false])
  // Whatever else is read meanwhile, it stays missing.
  await finished(hub.refreshHomeDeviceList())
  expect(get().error).not.toBeNull()

  garden.switches.faults.clear()
  // Ten seconds have to be enough for the hub to ask again for what was missing.
  await vi.advanceTimersByTimeAsync(10_000)
  await vi.waitFor(() => expect(get().error).toBeNull())
  expect(get().cloudDevices.length).toBeGreaterThan(0)
})

test('a press that the cloud never answers tells that nothing can be reached through it', async () => {
  const garden = await hubGarden()
  const { hub, get } = await garden.openApp()
  garden.switches.faults.set('*', 'dropped')
  const [deviceId] = get()
    .devices.filter(({ kind }) => kind === 'light-strip')
    .map(({ id }) => id)
  // The cloud is cut off already, but nothing has been asked since, so the hub can't know it yet.
  expect(get().isCloudSilent).toBe(false)
  await finished(hub.execute({ deviceId: deviceId ?? '' }, 'light.power.set', { on: true }))
  await vi.waitFor(() => expect(get().isCloudSilent).toBe(true))
})

test('a phone that loses its network knows it without a press', async () => {
  const garden = await hubGarden()
  const { get } = await garden.openApp()
  garden.switches.faults.set('*', 'dropped')
  // The report from the phone is the only hint. It makes the hub ask the cloud, and that question
  // fails.
  network.change(false)
  onTestFinished(() => network.change(true))
  await vi.waitFor(() => expect(get().isCloudSilent).toBe(true))
})

test('once the session is over nothing can be reached through the cloud', async () => {
  const garden = await hubGarden()
  const { hub, get } = await garden.openApp()
  // The backend can still be reached, but it refuses whoever has no session. For the user that
  // comes to the same.
  garden.backend.world.sessions = []
  await finished(hub.refreshHomeDevices())
  expect(get().isCloudSilent).toBe(true)
})

test.each([
  {
    who: 'a phone whose network is back',
    leave: () => network.change(false),
    comeBack: () => network.change(true),
  },
  {
    who: 'whoever comes back to the app',
    leave: () => appState.change('background'),
    comeBack: () => appState.change('active'),
  },
])('$who shows what others did, although the last question never got its answer', async (way) => {
  const { backend, client, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const [stripId] = seeded.stripIds
  expect(get().cloudPower).toMatchObject({ [stripId]: false })

  // Just the next question is left without an answer forever; the one after it works again. Were
  // the hub to share the reading that hangs, it would wait without end.
  const unanswered = vi.spyOn(client.devices, 'listByYard').mockReturnValueOnce(new Promise(() => {}))
  void hub.refreshHomeDevices()
  await vi.waitFor(() => expect(unanswered).toHaveBeenCalled())
  way.leave()
  // Registered here so that the shared network or app state is restored even if the test fails
  // before it gets to `comeBack`.
  onTestFinished(way.comeBack)
  const strip = backend.world.devices.find(({ binding }) => binding?.deviceId === stripId)
  if (strip?.kind !== 'light-strip') throw new Error('The garden has no strip')
  strip.state.on = true
  // The raised version and the time one second ahead make this state newer than the one the hub
  // has, as a press on another phone would.
  strip.stateVersion += 1
  strip.observedAt = new Date(Date.now() + 1_000).toISOString()
  way.comeBack()
  await vi.waitFor(() => expect(get().cloudPower).toMatchObject({ [stripId]: true }))
})

test.each([
  {
    kind: 'strip',
    deviceId: seeded.stripIds[0],
    action: 'light.power.set',
    family: 'light',
    call: 'setPower',
  },
  {
    kind: 'controller',
    deviceId: seeded.controllerId,
    action: 'controller.power.set',
    family: 'controllerControl',
    call: 'master',
  },
] as const)(
  'a $kind hears nothing of a press that was overtaken while the session was renewed',
  async ({ deviceId, action, family, call }) => {
    const { client, openApp } = await hubGarden()
    const { hub } = await openApp()
    // The two rows name methods of different families, which share no type that `spyOn` could work
    // with. The cast reduces both to the one field that is read below.
    const sent = vi.spyOn(
      client[family] as never as Record<string, (request: { on: boolean }) => unknown>,
      call,
    )
    // Goes through `ask` with the device as the key, so that the second press can overtake the
    // first. `execute` gets the wish along, as it has to check it before it sends anything.
    const press = (on: boolean) =>
      hub.ask([deviceId], { on }, (wish) =>
        hub.execute({ deviceId }, action, { on }, 'auto', undefined, wish),
      )
    // Holds up the press after it has begun and before its request leaves. In that gap the second
    // one comes in.
    const held = holdAnswers(client.auth, 'getSession')
    const overtaken = press(true)
    await held.untilHeld(1)
    const last = press(false)
    held.release()
    await finished(Promise.allSettled([overtaken, last]))
    // One request, and that the last wish. Had the first gone out as well, the device would have
    // been switched on for a moment, or for good if the two arrived in the wrong order.
    expect(sent.mock.calls.map(([{ on }]) => on)).toEqual([false])
  },
)

test.each([
  { kind: 'strip', deviceId: seeded.stripIds[0], action: 'light.power.set' },
  { kind: 'controller', deviceId: seeded.controllerId, action: 'controller.power.set' },
] as const)(
  'a $kind that somebody else has removed goes from this phone too once it is pressed',
  async ({ deviceId, action }) => {
    const { accountId, backend, openApp } = await hubGarden()
    const { hub, get } = await openApp()
    // The note about the removal is cleared by hand, so that other tests with the same seeded ids
    // don't meet it.
    onTestFinished(() => forgetLocalDeviceRemoval(accountId, seeded.yardId, deviceId))
    const isThere = () => get().cloudDevices.some((device) => device.deviceId === deviceId)
    expect(isThere()).toBe(true)
    const removed = backend.world.devices.find(({ binding }) => binding?.deviceId === deviceId)
    // Takes the device away in the backend while the app still lists it, so that the press is the
    // first to find out.
    if (removed) removed.binding = null
    const { status } = await finished(hub.execute({ deviceId }, action, { on: true }))
    expect(status).toBe('failed')
    await vi.waitFor(() => expect(isThere()).toBe(false))
    // A full reading afterwards must not bring the device back from what the phone has stored.
    await finished(hub.refreshDevices())
    expect(get().devices.some(({ cloudDeviceId }) => cloudDeviceId === deviceId)).toBe(false)
  },
)
