import { expect, test, vi } from 'vitest'
import { ask } from '../../../../dev/cloud/garden.fixture'
import type { ScannedPeripheral } from '../../../ble'
import { finished, hubGarden, stripToBind } from '../../../simulator/hub-garden.fixture'
import type { LocalDatabase } from '../../../storage/local-database'
import type { AddDeviceRequest } from '../../hub'

type Garden = Awaited<ReturnType<typeof hubGarden>>

const settings = { name: '', areaId: null, homeVisible: true }
const pin = '2468'

test('a light strip that the cloud has bound keeps its record when it is added over Bluetooth', async () => {
  const garden = await hubGarden()
  const { hub, get, find } = await garden.openApp()
  const { binding, localDeviceId } = await finished(hub.bindCloudLightStrip(stripToBind('Hedge')))
  expect(get().devices.find(({ id }) => id === localDeviceId)).toMatchObject({ displayName: 'Hedge' })

  const peripheral = await find(garden.strip)
  const device = await finished(
    hub.addDevice({ ...settings, peripheral, name: ' Arch ', cloudBinding: binding }),
  )
  expect(device).toMatchObject({ id: localDeviceId, displayName: 'Arch', identityQuality: 'stable' })
  const receipt = await finished(hub.execute({ deviceId: device.id }, 'light.power.set', { on: true }))
  expect(receipt).toMatchObject({ route: 'ble', status: 'confirmed' })
})

test('an irrigation controller is added with its valves', async () => {
  const garden = await hubGarden()
  garden.controller.state.settings.site1Mode = 2
  const { hub, find, runtime } = await garden.openApp()
  const peripheral = await find(garden.controller)
  const device = await finished(hub.addDevice({ ...settings, peripheral }))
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
  expect(get().devices.some(({ kind }) => kind === 'irrigation-controller')).toBe(false)
  expect(await runtime.localDevices.listStaleOnboarding(Date.now() + 1)).toEqual([])
  expect(garden.radio.connectedIds).toEqual([])

  const { hardwareId } = await addController(pin)
  expect(await credentials.get(hardwareId ?? '')).toBe(pin)
  await expect(addController(pin)).rejects.toThrow('device_already_added')
})

test('a controller can move once its garden is gone, and not before', async () => {
  const garden = await hubGarden()
  const { account, get, hub, enterYard, addController } = await garden.openApp()
  const { id: oldId, hardwareId } = await addController()
  const yards = [{ id: 'new' }]
  enterYard({ id: 'new' })
  account.setState({ yards: [garden.yard, ...yards] })
  await expect(addController()).rejects.toThrow('stable_device_owned_by_another_workspace')
  expect(get().accountHardwareIds).toContain(hardwareId)
  // The copy on this phone may be old.
  account.setState({ yards, workspaceSource: 'cache' })
  await expect(addController()).rejects.toThrow('stable_device_owned_by_another_workspace')

  account.setState({ workspaceSource: 'remote' })
  await finished(hub.refreshHomeDevices())
  expect(get().accountHardwareIds).not.toContain(hardwareId)
  const { id } = await addController()
  expect(get().devices.map((device) => device.id)).toEqual([id])
  expect(id).not.toBe(oldId)
})

test('a controller takes no binding of the cloud', async () => {
  const garden = await hubGarden()
  const { hub, find } = await garden.openApp()
  const { binding: cloudBinding } = await finished(hub.bindCloudLightStrip(stripToBind()))
  const peripheral = await find(garden.controller)
  await expect(finished(hub.addDevice({ ...settings, peripheral, cloudBinding }))).rejects.toThrow(
    'local_exempt_device_cloud_binding_invalid',
  )
  const strip = await find(garden.strip)
  await expect(hub.addDevice({ ...settings, peripheral: strip })).rejects.toThrow('cloud_binding_required')
})

const kinds = {
  strip: {
    device: ({ strip }: Garden) => strip,
    async request({ client }: Garden, peripheral: ScannedPeripheral): Promise<AddDeviceRequest> {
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

test.each(ends.flatMap((end) => [{ kind: 'strip', end } as const, { kind: 'controller', end } as const]))(
  'wherever adding a $kind $end, it can be added again and is there once',
  async ({ kind, end }) => {
    const { device: deviceOf, request: requestOf, command } = kinds[kind]
    const garden = await hubGarden()
    garden.controller.state.pin = pin
    const device = deviceOf(garden)
    let steps = 0
    let isInterrupted = true
    while (isInterrupted) {
      steps += 1
      const storage = fragile(garden.database)
      const first = await garden.openApp({ database: storage.database })
      const request = await requestOf(garden, await first.find(device))
      storage.onCall(steps, () => {
        if (end === 'fails') throw new Error('storage_full')
        if (end === 'ends with the app') storage.endApp()
        else first.enterYard({ id: 'another yard' })
      })
      const adding = first.hub.addDevice(request).catch(() => 'failed')
      const outcome = await finished(Promise.race([adding, storage.ended]))
      isInterrupted = storage.wasCalled()
      const { accountId } = garden
      const hardwareId = request.peripheral.hardwareMac ?? ''
      if (outcome === 'failed') {
        expect(await first.runtime.localDevices.findByStableHardwareId(accountId, hardwareId)).toBeNull()
      }

      let app = first
      first.enterYard({})
      if (end === 'ends with the app') {
        first.stop()
        garden.radio.dropLink(device.id)
        await vi.advanceTimersByTimeAsync(1_000)
        app = await garden.openApp()
      }
      const again = app.hub.addDevice({ ...request, peripheral: await app.find(device) })
      await finished(again.catch((failure) => expect(failure.message).toBe('device_already_added')))
      await finished(app.hub.refreshDevices())

      const { devices, cloudDevices } = app.get()
      const added = devices.filter((known) => known.hardwareId === hardwareId)
      const inCloud = cloudDevices.filter(({ name }) => name === 'Hedge')
      expect([added.length, inCloud.length]).toEqual([1, kind === 'strip' ? 1 : 0])
      expect(await app.runtime.localDevices.listStaleOnboarding(Date.now() + 1)).toEqual([])
      expect(await app.runtime.localDevices.list(accountId, 'another yard')).toEqual([])
      const { id: deviceId = '', displayName } = added[0] ?? {}
      const receipt = await finished(app.hub.execute({ deviceId }, command.action, command.parameters, 'ble'))
      expect(receipt).toMatchObject({ status: 'confirmed' })

      const { requestId } = ask({})
      const removal = { physicalRemovalConfirmed: true, confirmation: displayName, requestId } as const
      await finished(app.hub.removeDevice(deviceId, removal))
      expect(app.get().devices.filter(({ id }) => id === deviceId)).toEqual([])
      app.stop()
      garden.radio.dropLink(device.id)
    }
    expect(steps).toBeGreaterThan(5)
  },
  30_000,
)

/** The phone's storage, at one of whose calls something happens. */
function fragile(storage: LocalDatabase) {
  let callsLeft = Number.POSITIVE_INFINITY
  let happen = () => {}
  let hasEnded = false
  let end = () => {}
  const ended = new Promise<void>((resolve) => {
    end = resolve
  })

  async function call<Result>(work: () => Promise<Result>): Promise<Result> {
    callsLeft -= 1
    if (callsLeft === 0) happen()
    return hasEnded ? new Promise(() => {}) : work()
  }
  const database: LocalDatabase = {
    ...storage,
    execute: (...statement) => call(() => storage.execute(...statement)),
    transaction: (work) => call(() => storage.transaction(work)),
  }
  return {
    database,
    /** Settles when the app is no more: nothing that it does from then on reaches the storage. */
    ended,
    endApp() {
      hasEnded = true
      end()
    },
    onCall(number: number, what: () => void) {
      callsLeft = number
      happen = what
    },
    /** From now on nothing happens any more. */
    wasCalled() {
      happen = () => {}
      return callsLeft <= 0
    },
  }
}
