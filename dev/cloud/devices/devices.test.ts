/*
 * Checks the devices of a garden through the clients that `signIn` returns: finding them, binding
 * a strip, sending it the garden's location, changing its settings and removing it. Every test
 * starts a garden of its own, but the steps of the long strip test build on each other. Deliveries
 * take their delay and outcome from `switches` when they start, so both are set before the call
 * they are meant for, and `passTime` lets them settle.
 */
import { expect, test } from 'vitest'
import { deviceRemovalBlockers } from '../../../src/domain'
import { ask, passTime, startGarden } from '../garden.fixture'
import { seeded } from '../seed'

const { yardId, stripIds, controllerId, areaIds, shelf } = seeded
const [stripId] = stripIds

test('the inventory comes page by page, with the power of every device', async () => {
  const { switches, signIn } = await startGarden()
  switches.offlineDeviceIds.add(stripId)
  const { devices } = await signIn('guest')
  const first = await devices.listByYard(ask({ limit: 2, cursor: null }))
  expect(first.items).toMatchObject([
    { deviceId: stripId, kind: 'light-strip', reachable: false, onOff: [{ endpointId: '1', on: false }] },
    { deviceId: stripIds[1], reachable: true },
  ])
  // Three devices at two a page leave one for the second page, whose null cursor marks the end.
  // The controller's lamps are not items of their own here.
  const second = await devices.listByYard(ask({ limit: 2, cursor: first.nextCursor }))
  expect(second).toMatchObject({ items: [{ deviceId: controllerId, reachable: true }], nextCursor: null })
  // The endpoints are numbered one higher than the outputs: 1 to 3 appear as 2 to 4.
  expect(second.items[0]?.onOff.map(({ endpointId }) => endpointId)).toEqual(['2', '3', '4'])

  const detail = await devices.getByThingId(ask({ yardId: undefined, thingId: 'thing-strip-1' }))
  expect(detail).toMatchObject({ deviceId: stripId, runtime: { presence: { reachable: false } } })
  const health = await devices.listHealthSummary(yardId)
  expect(health.filter(({ presence }) => presence === 'offline')).toMatchObject([{ deviceId: stripId }])
})

test('a strip from the shelf is found, bound, told where it stands, renamed and removed', async () => {
  const { switches, signIn } = await startGarden()
  const { devices, yards } = await signIn()
  const { lightStripOnboarding, settings, removal } = devices
  const strip = await lightStripOnboarding.lookupByMac(
    ask({ macAddress: shelf.strip.macAddress.toUpperCase() }),
  )
  expect(await lightStripOnboarding.lookupBySerialNumber(ask({ serialNumber: 'STRIP-0002' }))).toEqual(strip)

  switches.delayMs = 1_000
  const { thingId, macAddress } = strip
  // Kept in a constant because the same strip is bound from it three times: at first, while it is
  // taken, and after its removal.
  const request = ask({ thingId, macAddress, name: 'Fence', areaId: areaIds[0] })
  const { deviceId, installationSync } = await lightStripOnboarding.bind(request)
  expect(installationSync?.status).toBe('pending')
  passTime(1_000)
  expect(await settings.getYardLocationSync(ask({ deviceId }))).toMatchObject({ status: 'in_sync' })

  await yards.update(yardId, { name: 'Garden', timeZone: 'Europe/Madrid' })
  expect(await settings.getYardLocationSync(ask({ deviceId }))).toMatchObject({ status: 'pending' })
  // Has to come before `applyYardLocation`, whose delivery copies the outcome when it starts.
  switches.outcome = 'failed'
  await settings.applyYardLocation(ask({ deviceId }))
  passTime(1_000)
  expect(await settings.getYardLocationSync(ask({ deviceId }))).toMatchObject({ status: 'blocked' })

  const renamed = { deviceId, name: 'Gate', areaId: null, visible: false }
  expect(await settings.update(ask(renamed))).toEqual({ yardId, ...renamed })
  expect(await settings.list(ask({}))).toContainEqual({ yardId, ...renamed })

  // The garden's id is no area's id, and a device may stand only in an area of its own garden or
  // in none.
  const elsewhere = { ...renamed, areaId: yardId }
  await expect(settings.update(ask(elsewhere))).rejects.toMatchObject({ code: 'not_found' })

  // The fresh `ask` is spread last to replace the request id. Under the old id, `once` would hand
  // back the first answer of a write and the refusal would not show.
  await expect(lightStripOnboarding.bind({ ...request, ...ask({}) })).rejects.toMatchObject({
    serverCode: 'device_already_bound',
  })
  const confirmed = { deviceId, physicalRemovalConfirmed: true } as const
  // The confirmation has to be the present name, and the strip was renamed from Fence to Gate
  // above.
  await expect(removal.remove(ask({ ...confirmed, confirmation: 'Fence' }))).rejects.toMatchObject({
    code: 'bad_request',
  })
  expect(await removal.remove(ask({ ...confirmed, confirmation: 'Gate' }))).toMatchObject({
    status: 'removed',
  })
  // Removal puts the strip back on the shelf, so the binding that was refused before works now.
  await lightStripOnboarding.bind({ ...request, ...ask({}) })
})

test('a controller stays as long as it has lamps', async () => {
  const { signIn } = await startGarden()
  const { removal } = (await signIn()).devices
  const preview = await removal.preview(ask({ deviceId: controllerId }))
  expect(deviceRemovalBlockers(preview)).toEqual(['child_devices'])
  const request = {
    deviceId: controllerId,
    physicalRemovalConfirmed: true,
    confirmation: 'Pool lights',
  } as const
  // A wrong confirmation would give `bad_request`, so `conflict` shows that the lamps are what
  // keeps the controller.
  await expect(removal.remove(ask(request))).rejects.toMatchObject({ code: 'conflict' })
})

// The first address is malformed, the second well formed but unknown, and the two cases must keep
// separate codes.
test.each([
  { macAddress: 'd4:c1', serverCode: 'invalid_mac_address' },
  { macAddress: '00:00:00:00:00:00', serverCode: 'device_not_found' },
])('looking for the strip $macAddress fails with $serverCode', async ({ macAddress, serverCode }) => {
  const { signIn } = await startGarden()
  const { lightStripOnboarding } = (await signIn()).devices
  await expect(lightStripOnboarding.lookupByMac(ask({ macAddress }))).rejects.toMatchObject({ serverCode })
})
