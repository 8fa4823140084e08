import { expect, test, vi } from 'vitest'
import { ask } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { finished, hubGarden, stripToBind } from '../../simulator/hub-garden.fixture'
import { isLocalScheduleRemoved } from '../../storage/local-device-removals'

const confirmed = (confirmation: string) =>
  ({ physicalRemovalConfirmed: true, confirmation, requestId: ask({}).requestId }) as const

const [patioStrip] = seeded.stripIds
const removalOf = (deviceId: string, name: string) => ({ ...ask({ deviceId }), ...confirmed(name) })

test('a controller goes with its PIN, and needs no confirmation', async () => {
  const garden = await hubGarden('member')
  garden.controller.state.pin = '1111'
  const { hub, get, credentials, addController } = await garden.openApp()
  const { id, hardwareId } = await addController('1111')
  await finished(hub.removeDevice(id))
  expect(get().devices.find((device) => device.id === id)).toBeUndefined()
  expect(await credentials.get(hardwareId ?? '')).toBeNull()
  expect(garden.radio.connectedIds).toEqual([])
})

test('a deleted account takes the PINs and photos of its devices along', async () => {
  const garden = await hubGarden()
  garden.controller.state.pin = '1111'
  const { account, hub, credentials, addController } = await garden.openApp()
  const { id, hardwareId } = await addController('1111')
  account.setState({ authStatus: 'signed-out', accountId: null, activeYard: null })
  await finished(hub.forgetAccount(garden.accountId))
  expect(await credentials.get(hardwareId ?? '')).toBeNull()
  expect(garden.removedFiles).toContainEqual(expect.stringContaining(id))
})

test('a PIN that was set after the controller was added goes with it too', async () => {
  const garden = await hubGarden()
  const { hub, credentials, addController } = await garden.openApp()
  const { id, hardwareId } = await addController()
  await finished(hub.disconnectDevice(id))
  garden.controller.state.pin = '1111'
  await finished(hub.connectDevice(id, '1111'))
  expect(await credentials.get(hardwareId ?? '')).toBe('1111')
  await finished(hub.removeDevice(id))
  expect(await credentials.get(hardwareId ?? '')).toBeNull()
})

test.each([
  { who: 'guest', options: confirmed('Patio strip'), refusal: 'guest_read_only' },
  { who: 'member', options: {}, refusal: 'physical_removal_required' },
  { who: 'member', options: confirmed('Patio strip'), refusal: 'device_removal_owner_required' },
] as const)('a $who with $options may not remove a strip of the cloud', async ({ who, options, refusal }) => {
  const { openApp } = await hubGarden(who)
  const { hub, get } = await openApp()
  await expect(hub.removeDevice(patioStrip, options)).rejects.toThrow(refusal)
  expect(get().devices.some(({ id }) => id === patioStrip)).toBe(true)
})

test('a strip that is bound again under its old cloud id is back, and so are its schedules', async () => {
  const { backend, client, accountId, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const { binding } = await finished(hub.bindCloudLightStrip(stripToBind('Hedge')))
  const { deviceId, yardId } = binding
  await finished(hub.removeDevice(deviceId, confirmed('Hedge')))
  const schedule = { id: 'dusk', target: { kind: 'device', id: deviceId } }
  expect(isLocalScheduleRemoved(accountId, yardId, schedule)).toBe(true)

  const { lightStripOnboarding } = client.devices
  const bind = lightStripOnboarding.bind
  lightStripOnboarding.bind = async (request) => {
    const anew = await bind(request)
    const bound = backend.world.devices.find((device) => device.binding?.deviceId === anew.deviceId)?.binding
    return { ...anew, ...Object.assign(bound ?? {}, { deviceId }) }
  }
  await finished(hub.bindCloudLightStrip(stripToBind('Hedge')))
  await finished(hub.refreshDevices())
  expect(get().devices.some((device) => device.cloudDeviceId === deviceId)).toBe(true)
  expect(isLocalScheduleRemoved(accountId, yardId, schedule)).toBe(false)
})

test('a list that lags behind brings no removed strip back, but a new binding does', async () => {
  const { backend, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const isListed = () => get().devices.some(({ id }) => id === patioStrip)
  const strip = backend.world.devices.find(({ binding }) => binding?.deviceId === patioStrip)
  const formerBinding = strip?.binding
  if (!formerBinding) throw new Error('not_in_the_cloud')
  await finished(hub.removeDevice(patioStrip, confirmed('Patio strip')))

  strip.binding = formerBinding
  await finished(hub.refreshDevices())
  expect(isListed()).toBe(false)
  // Somebody may have bound it on another phone.
  strip.binding = { ...formerBinding, bindingId: crypto.randomUUID() }
  await finished(hub.refreshDevices())
  expect(isListed()).toBe(true)
})

test('a controller that was removed while the app was closed is back once it is bound again', async () => {
  const { backend, openApp } = await hubGarden()
  ;(await openApp()).stop()
  const { controllerId } = seeded
  const controller = backend.world.devices.find(({ binding }) => binding?.deviceId === controllerId)
  const formerBinding = controller?.binding
  if (!formerBinding) throw new Error('not_in_the_cloud')
  controller.binding = null

  const { hub, get } = await openApp()
  const isListed = () => get().devices.some(({ id }) => id === controllerId)
  expect(isListed()).toBe(false)
  controller.binding = { ...formerBinding, bindingId: crypto.randomUUID() }
  hub.forgetRemoval(controllerId)
  await finished(hub.refreshDevices())
  expect(isListed()).toBe(true)
})

test.each([
  { failure: 'local_device_not_found', isReported: false },
  { failure: 'storage_full', isReported: true },
])('once the cloud has removed it, "$failure" keeps nothing from being tidied up', async (row) => {
  const { openApp } = await hubGarden()
  const { hub, get, runtime } = await openApp()
  vi.spyOn(runtime.localDevices, 'removeScoped').mockRejectedValueOnce(new Error(row.failure))
  const onRemoved = vi.fn(async () => {})
  const removing = hub.removeCloudDevice(removalOf(patioStrip, 'Patio strip'), onRemoved)
  const outcome = await finished(
    removing.then(
      () => null,
      (failure) => failure.message,
    ),
  )
  expect(outcome).toBe(row.isReported ? row.failure : null)
  expect(onRemoved).toHaveBeenCalledOnce()
  const { devices, cloudDevices } = get()
  expect(devices.some(({ id }) => id === patioStrip)).toBe(false)
  expect(cloudDevices.some((item) => item.deviceId === patioStrip)).toBe(false)
})

test('an answer about another device removes nothing here', async () => {
  const { client, openApp } = await hubGarden()
  const { hub, runtime } = await openApp()
  client.devices.removal.remove = async ({ yardId }) => ({
    yardId,
    deviceId: 'another',
    status: 'removed',
    shadow: { syncStatus: 'retired', retiredCount: 1 },
  })
  const removing = hub.removeDevice(patioStrip, confirmed('Patio strip'))
  await expect(finished(removing)).rejects.toThrow('device_removal_identity_mismatch')
  expect(await runtime.localDevices.getById(patioStrip)).not.toBeNull()
})
