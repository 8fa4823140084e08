/*
 * Runs the adding of strips and controllers against a simulated garden with cloud, radio and
 * storage, and checks what is left after success, failure and interruption. Each test opens one or
 * more apps on a garden of its own; opening a second app on the same garden stands for a restart.
 * The checks look at the device list, the onboarding journal and the kept PINs, since a leftover
 * in any of them would show an incomplete undo. The last test interrupts the adding at one outside
 * call after another.
 */
import { expect, test, vi } from 'vitest'
import { ask } from '../../../../dev/cloud/garden.fixture'
import { seeded } from '../../../../dev/cloud/seed'
import type { ScannedPeripheral } from '../../../ble'
import { appState } from '../../../platform/app-state.node'
import { finished, hubGarden, stripToBind } from '../../../simulator/hub-garden.fixture'
import { outsideWorld } from '../../../simulator/outside.fixture'
import type { AddDeviceRequest } from '../../hub'
import type { DeviceRuntime } from '../../runtime/device-runtime'

type Garden = Awaited<ReturnType<typeof hubGarden>>

const settings = { name: '', areaId: null, homeVisible: true }
/**
 * The limit lies a millisecond ahead, so that an entry written just now is listed too.
 */
const journal = ({ localDevices }: DeviceRuntime) => localDevices.listStaleOnboarding(Date.now() + 1)
const pin = '2468'

test('a light strip that the cloud has bound keeps its record when it is added over Bluetooth', async () => {
  const garden = await hubGarden()
  const { hub, get, find } = await garden.openApp()
  // Binding stores the strip before it was ever met over Bluetooth. The adding below has to find
  // that record and keep its id.
  const { binding, localDeviceId } = await finished(hub.bindCloudLightStrip(stripToBind('Hedge')))
  expect(get().devices.find(({ id }) => id === localDeviceId)).toMatchObject({ displayName: 'Hedge' })

  const peripheral = await find(garden.strip)
  const device = await finished(
    hub.addDevice({ ...settings, peripheral, name: ' Arch ', cloudBinding: binding }),
  )
  // The new name replaces the one from the cloud, and its surrounding spaces are trimmed.
  expect(device).toMatchObject({ id: localDeviceId, displayName: 'Arch', identityQuality: 'stable' })
  const receipt = await finished(hub.execute({ deviceId: device.id }, 'light.power.set', { on: true }))
  expect(receipt).toMatchObject({ route: 'ble', status: 'confirmed' })
})

test('an irrigation controller is added with its valves', async () => {
  const garden = await hubGarden()
  // Set before the controller is added, so that the value can only come from what it tells while
  // connecting. The last check finds it stored under the device's id.
  garden.controller.state.settings.site1Mode = 2
  const { hub, find, runtime } = await garden.openApp()
  const peripheral = await find(garden.controller)
  const device = await finished(hub.addDevice({ ...settings, peripheral }))
  // `settings` has an empty name, so the default name from the advertisement is used.
  expect(device).toMatchObject({ displayName: 'RQ164TN-000000', cloudBindingStatus: 'local-only' })
  expect(await runtime.localDevices.listEndpoints(device.id)).toMatchObject(
    [1, 2, 3, 4].map((zone) => ({ endpointId: `zone:${zone}`, sortOrder: zone - 1, metadata: { zone } })),
  )
  expect(await runtime.tidroData.listSites(device.id)).toHaveLength(4)
  expect(await runtime.tidroData.getSettings(device.id)).toMatchObject({ site1Mode: 2 })
})

test('a wrong PIN leaves nothing behind, and is tried once', async () => {
  const garden = await hubGarden()
  garden.controller.state.pin = pin
  const { get, runtime, credentials, addController } = await garden.openApp()
  await expect(addController('1111')).rejects.toMatchObject({
    name: 'DeviceOnboardingError',
    code: 'tidro_pin_required',
  })
  // The failed try must leave no device, no journal entry and no open link, or the second try with
  // the right PIN would start from remains.
  expect(get().devices.some(({ kind }) => kind === 'irrigation-controller')).toBe(false)
  expect(await journal(runtime)).toEqual([])
  expect(garden.radio.connectedIds).toEqual([])

  const { hardwareId } = await addController(pin)
  expect(await credentials.get(hardwareId ?? '')).toBe(pin)
  await expect(addController(pin)).rejects.toThrow('device_already_added')
})

test('a PIN that was accepted is forgotten when adding the controller fails all the same', async () => {
  const garden = await hubGarden()
  garden.controller.state.pin = pin
  // Breaks the link at a step that comes after the PIN was accepted, so there is a kept PIN to
  // forget.
  garden.controller.faults.set('read valves', 'lose-link-before-effect')
  const { addController } = await garden.openApp()
  await expect(addController(pin)).rejects.toThrow()
  expect(garden.keptPins()).toEqual([])
})

test('whoever adds a controller types its PIN, also where another account has it', async () => {
  const garden = await hubGarden()
  garden.controller.state.pin = pin
  const { account, hub, addController } = await garden.openApp()
  const { id } = await addController(pin)

  // The account changes while the first one's controller and its PIN remain on the phone.
  account.setState({ accountId: 'neighbour' })
  // Neither no PIN nor a wrong one may profit from the stored one. The failed tries must not
  // delete it either, since the first account still needs it.
  for (const guess of [undefined, '1111']) {
    await expect(addController(guess)).rejects.toThrow('tidro_pin_required')
    expect(garden.keptPins()).toEqual([pin])
  }
  const { id: neighbourId } = await addController(pin)
  await finished(hub.removeDevice(neighbourId))
  // Both accounts used the same stored PIN. Removing the neighbour's controller leaves it, because
  // the first account's controller still depends on it.
  expect(garden.keptPins()).toEqual([pin])

  account.setState({ accountId: garden.accountId })
  await finished(hub.refreshDevices())
  // Connecting again shows that the PIN still works. Once this last controller is removed, the PIN
  // goes too.
  await finished(hub.connectDevice(id))
  await finished(hub.removeDevice(id))
  expect(garden.keptPins()).toEqual([])
})

const phoneIsFull = new Error('database or disk is full')

test('a controller that was added at the second try stays, though the first couldn’t be undone', async () => {
  const garden = await hubGarden()
  const first = await garden.openApp()
  const { localDevices, tidroData } = first.runtime
  // Two calls are rejected, then the spy falls through to the real method.
  vi.spyOn(localDevices, 'finishOnboarding')
    .mockRejectedValueOnce(phoneIsFull)
    .mockRejectedValueOnce(phoneIsFull)
  await expect(first.addController()).rejects.toThrow(phoneIsFull.message)
  const { id } = await first.addController()
  // Not the `settings` from above: these are the controller's own, read before the restart to
  // compare with afterwards.
  const settings = await tidroData.getSettings(id)
  first.stop()

  // The restarted app may still undo what the first try left. That must not take away the device
  // and settings of the second.
  const again = await garden.openApp()
  await finished(again.hub.refreshDevices())
  expect(again.get().devices.map((device) => device.id)).toContain(id)
  expect(await again.runtime.tidroData.getSettings(id)).toEqual(settings)
})

test('what a full phone couldn’t undo is undone when the app comes back', async () => {
  const garden = await hubGarden()
  const { addStrip, runtime } = await garden.openApp()
  vi.spyOn(runtime.localDevices, 'finishOnboarding')
    .mockRejectedValueOnce(phoneIsFull)
    .mockRejectedValueOnce(phoneIsFull)
  await expect(addStrip()).rejects.toThrow(phoneIsFull.message)
  // The entry that stays in the journal is what the later undo starts from.
  expect(await journal(runtime)).toHaveLength(1)
  appState.change('background')
  appState.change('active')
  // No call of the test returns the promise of this undo, so the journal is polled until it is
  // empty.
  await vi.waitFor(async () => expect(await journal(runtime)).toEqual([]))
})

test('a strip that only the cloud knows counts as added, later also without a network', async () => {
  const garden = await hubGarden()
  const { hub, get, stop } = await garden.openApp()
  // Binds through the garden's client and past the hub, so this phone learns of the strip only by
  // refreshing.
  await finished(garden.client.devices.lightStripOnboarding.bind(stripToBind()))
  await finished(hub.refreshDevices())
  expect(get().accountHardwareIds).toContain(stripToBind().macAddress)
  stop()

  garden.switches.faults.set('*', 'dropped')
  const outside = await garden.openApp()
  expect(outside.get().cloudDevices).toEqual([])
  // The list from the cloud is empty here, so the id has to come from what the phone kept. It is
  // expected in upper case.
  expect(outside.get().accountHardwareIds).toContain(stripToBind().macAddress.toUpperCase())
})

// Either the old garden is missing from the account's yards, or the user is only a guest there.
// Both have to free the controller.
test.each([
  { what: 'is gone', left: [] },
  { what: 'was handed over', left: [{ id: seeded.yardId, role: 'guest' as const }] },
])('a controller can move once its garden $what, and not before', async ({ left }) => {
  const garden = await hubGarden()
  const { account, get, hub, enterYard, addController } = await garden.openApp()
  const { id: oldId, hardwareId } = await addController()
  const other = { id: 'new', role: 'owner' as const }
  enterYard(other)
  account.setState({ yards: [garden.yard, other] })
  // The user still owns both yards here, so the controller belongs to the old one and can't be
  // taken over.
  await expect(addController()).rejects.toThrow('stable_device_owned_by_another_workspace')
  expect(get().accountHardwareIds).toContain(hardwareId)
  // The copy on this phone may be old.
  account.setState({ yards: [...left, other], workspaceSource: 'cache' })
  // The yards already lack the old garden or show the guest role, but a list from the cache
  // doesn't prove it.
  await expect(addController()).rejects.toThrow('stable_device_owned_by_another_workspace')

  account.setState({ workspaceSource: 'remote' })
  await finished(hub.refreshHomeDevices())
  expect(get().accountHardwareIds).not.toContain(hardwareId)
  const { id } = await addController()
  // Only the new record may remain: the controller gets a new id and isn't moved under the old
  // one.
  expect(get().devices.map((device) => device.id)).toEqual([id])
  expect(id).not.toBe(oldId)
})

test('a controller takes no binding of the cloud', async () => {
  const garden = await hubGarden()
  const { hub, find } = await garden.openApp()
  // A genuine binding, so that the refusal is due to the kind of device and not to a malformed
  // binding.
  const { binding: cloudBinding } = await finished(hub.bindCloudLightStrip(stripToBind()))
  const peripheral = await find(garden.controller)
  await expect(finished(hub.addDevice({ ...settings, peripheral, cloudBinding }))).rejects.toThrow(
    'local_exempt_device_cloud_binding_invalid',
  )
  const strip = await find(garden.strip)
  // The reverse case: a strip without a binding is refused.
  await expect(hub.addDevice({ ...settings, peripheral: strip })).rejects.toThrow('cloud_binding_required')
})

/**
 * What the last test needs of each kind: the simulated device, a complete request to add it, and a
 * command that proves it works afterwards.
 */
const kinds = {
  strip: {
    device: ({ strip }: Garden) => strip,
    async request({ client }: Garden, peripheral: ScannedPeripheral): Promise<AddDeviceRequest> {
      // Every round binds the strip anew, because the round before has removed it.
      const cloudBinding = await finished(client.devices.lightStripOnboarding.bind(stripToBind('Hedge')))
      return { ...settings, peripheral, cloudBinding }
    },
    command: { action: 'light.power.set', parameters: { on: true } },
  },
  controller: {
    device: ({ controller }: Garden) => controller,
    request: async (_garden: Garden, peripheral: ScannedPeripheral): Promise<AddDeviceRequest> => ({
      ...settings,
      peripheral,
      legacyPin: pin,
    }),
    command: { action: 'irrigation.runtime.read', parameters: {} },
  },
} as const

const ends = ['fails', 'ends with the app', 'meets another yard'] as const

// Three endings times two kinds make six cases. Each sweeps through all the outside calls that
// adding makes.
test.each(ends.flatMap((end) => [{ kind: 'strip', end } as const, { kind: 'controller', end } as const]))(
  'wherever adding a $kind $end, it can be added again and is there once',
  async ({ kind, end }) => {
    const { device: deviceOf, request: requestOf, command } = kinds[kind]
    const garden = await hubGarden()
    garden.controller.state.pin = pin
    const device = deviceOf(garden)
    let steps = 0
    let isInterrupted = true
    // Round n interrupts the nth outside call. If adding made eight calls, rounds 1 to 8 would be
    // interrupted, and the ninth would run through and end the loop.
    while (isInterrupted) {
      steps += 1
      const outside = outsideWorld()
      const first = await garden.openApp(outside)
      const request = await requestOf(garden, await first.find(device))
      // Armed only once the app is open and the request is ready, so that the interruption can't
      // hit those.
      outside.onCall(steps, () => {
        if (end === 'fails') throw new Error('storage_full')
        if (end === 'ends with the app') outside.endApp()
        else first.enterYard({ id: 'another yard' })
      })
      const adding = first.hub.addDevice(request).catch(() => 'failed')
      // When the app ends, adding may never settle, so the end of the app has to finish the wait
      // as well.
      const outcome = await finished(Promise.race([adding, outside.ended]))
      isInterrupted = outside.wasCalled()
      const { accountId } = garden
      const hardwareId = request.peripheral.hardwareMac ?? ''
      // A reported failure must have been undone already, before any restart or second try helps.
      if (outcome === 'failed') {
        expect(await first.runtime.localDevices.findByStableHardwareId(accountId, hardwareId)).toBeNull()
        expect(garden.keptPins()).toEqual([])
      }

      let app = first
      first.enterYard({})
      if (end === 'ends with the app') {
        first.stop()
        // The simulated strip or controller may still hold the link of the ended app, which would
        // be in the way of the next one.
        garden.radio.dropLink(device.id)
        await vi.advanceTimersByTimeAsync(1_000)
        app = await garden.openApp()
        await finished(app.hub.refreshDevices())
        const isThere = app.get().devices.some((known) => known.hardwareId === hardwareId)
        // The PIN may outlive the restart only together with its controller. A strip never has
        // one.
        expect(garden.keptPins()).toEqual(isThere && kind === 'controller' ? [pin] : [])
      }
      const again = app.hub.addDevice({ ...request, peripheral: await app.find(device) })
      // The interruption may have come after the device was stored, so being added already is as
      // good as success. Another failure message fails the test.
      await finished(again.catch((failure) => expect(failure.message).toBe('device_already_added')))
      await finished(app.hub.refreshDevices())

      const { devices, cloudDevices } = app.get()
      const added = devices.filter((known) => known.hardwareId === hardwareId)
      const inCloud = cloudDevices.filter(({ name }) => name === 'Hedge')
      // One local record is expected for both kinds, and one entry in the cloud for the strip but
      // none for the controller.
      expect([added.length, inCloud.length]).toEqual([1, kind === 'strip' ? 1 : 0])
      expect(await journal(app.runtime)).toEqual([])
      // Where the yard changed midway, nothing may have been stored under the new one.
      expect(await app.runtime.localDevices.list(accountId, 'another yard')).toEqual([])
      const { id: deviceId = '', displayName } = added[0] ?? {}
      // `ble` asks for Bluetooth, so the strip can't pass by way of the cloud.
      const receipt = await finished(app.hub.execute({ deviceId }, command.action, command.parameters, 'ble'))
      expect(receipt).toMatchObject({ status: 'confirmed' })

      const { requestId } = ask({})
      const removal = { physicalRemovalConfirmed: true, confirmation: displayName, requestId } as const
      // Removes the device, so that the next round adds it from the start again.
      await finished(app.hub.removeDevice(deviceId, removal))
      expect(app.get().devices.filter(({ id }) => id === deviceId)).toEqual([])
      app.stop()
      garden.radio.dropLink(device.id)
    }
    // Guards against a sweep that ends after few rounds, for instance because the outside calls
    // are no longer noticed.
    expect(steps).toBeGreaterThan(5)
  },
  60_000,
)
