/*
 * Runs PIN changes through the hub against a simulated controller and checks which PIN the phone
 * keeps afterwards. Each test starts from its own garden, where phone and controller agree on
 * 1111, and most then make the PIN write or the storage fail. Where the outcome of a write stays
 * unknown, a reconnect settles which PIN is the proven one.
 */
import { expect, test, vi } from 'vitest'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'
import type { ControllerFault } from '../../simulator/irrigation-controller/irrigation-controller'
import { fillPhone } from '../../storage/database.fixture'

async function controllerWithPin() {
  const { controller, database, openApp } = await hubGarden()
  // Set before the controller is added, as adding it with 1111 has to match what it holds.
  controller.state.pin = '1111'
  const app = await openApp()
  const device = await app.addController('1111')
  const change = (pin: string) => finished(app.hub.updateTidroPin(device.id, pin))
  const keptPin = () => app.credentials.get(device.hardwareId ?? '')
  return { ...app, controller, database, device, change, keptPin }
}

test('the phone and the controller take the new PIN, and the next connection needs no question', async () => {
  const { hub, controller, device, change, keptPin } = await controllerWithPin()
  expect(await change('2222')).toMatchObject({ status: 'confirmed' })
  expect([controller.state.pin, await keptPin()]).toEqual(['2222', '2222'])
  await finished(hub.disconnectDevice(device.id))
  await finished(hub.connectDevice(device.id))
  expect(hub.getTidroSession(device.id)?.getSnapshot().state).toBe('ready')
})

// The new PIN is stored before the command goes out. A refusal puts 1111 back, while an ambiguous
// receipt leaves 2222 in place.
test.each([
  { fault: { refuseWith: 2 }, status: 'failed', kept: '1111' },
  // The controller may have taken it.
  { fault: 'lose-link-after-effect', status: 'ambiguous', kept: '2222' },
] as const)('after a change that ends "$status" the phone keeps $kept', async ({ fault, status, kept }) => {
  const { controller, change, keptPin } = await controllerWithPin()
  controller.faults.set('write pin', fault)
  expect(await change('2222')).toMatchObject({ status })
  expect(await keptPin()).toBe(kept)
})

test('once the controller has the new PIN, it is changed, whatever the full phone can’t store', async () => {
  const { controller, database, change, keptPin } = await controllerWithPin()
  // Filled only now, because adding the controller itself has to write to the database.
  await fillPhone(database)
  expect(await change('2222')).toMatchObject({ status: 'confirmed' })
  expect([controller.state.pin, await keptPin()]).toEqual(['2222', '2222'])
})

test('the right PIN connects, also while the phone is too full to keep it', async () => {
  const { controller, credentials, device, hub } = await controllerWithPin()
  await finished(hub.disconnectDevice(device.id))
  // The phone still keeps 1111 here, so only the PIN passed to connectDevice can open the
  // controller.
  controller.state.pin = '2222'
  vi.spyOn(credentials, 'setTidroPin').mockRejectedValue(new Error('credential_store_failed'))
  await finished(hub.connectDevice(device.id, '2222'))
  expect(hub.getTidroSession(device.id)?.getSnapshot().state).toBe('ready')
})

test('of two changes at once, the failing one puts back what the other one has set', async () => {
  const { controller, hub, device, keptPin } = await controllerWithPin()
  // The fault waits for the first change to end, so 2222 gets through and 3333 is refused. The
  // second change must then put back 2222; had it read the stored PIN before its turn, it would
  // put back 1111.
  const first = hub.updateTidroPin(device.id, '2222').then(() => {
    controller.faults.set('write pin', { refuseWith: 2 })
  })
  const second = hub.updateTidroPin(device.id, '3333')
  await finished(Promise.all([first, second]))
  expect([controller.state.pin, await keptPin()]).toEqual(['2222', '2222'])
})

test('a PIN that is none changes nothing', async () => {
  const { change, keptPin } = await controllerWithPin()
  // Refused before the change is queued, so nothing has been stored that would need putting back.
  await expect(change('222')).rejects.toThrow('invalid_legacy_pin')
  expect(await keptPin()).toBe('1111')
})

// Either way the phone holds 2222 as its current PIN and 1111 as a former one. If the link broke
// before the effect, the controller still wants 1111, so connecting has to fall back to it.
test.each([
  { fault: 'lose-link-before-effect', proven: '1111' },
  { fault: 'lose-link-after-effect', proven: '2222' },
] as const)('after $fault either PIN opens the controller, and the proven one stays', async (each) => {
  const { hub, controller, device, change, keptPin, credentials } = await controllerWithPin()
  controller.faults.set('write pin', each.fault)
  expect(await change('2222')).toMatchObject({ status: 'ambiguous' })
  controller.recover()
  await finished(hub.disconnectDevice(device.id))
  await finished(hub.connectDevice(device.id))
  expect(hub.getTidroSession(device.id)?.getSnapshot().state).toBe('ready')
  expect(await keptPin()).toBe(each.proven)
  // Once a connection has proven one PIN, no former one is kept.
  expect(await credentials.getFormer?.(device.hardwareId ?? '')).toEqual([])
})

// In the first case 1111 must outlive two unanswered changes, although 2222 is stored twice. In
// the second the controller holds the middle PIN, neither the oldest nor the newest.
test.each<{
  what: string
  faults: readonly [ControllerFault, ControllerFault]
  pins: readonly [string, string]
  proven: string
}>([
  { what: 'none of two arrived', faults: ['ignore', 'ignore'], pins: ['2222', '2222'], proven: '1111' },
  {
    what: 'the first of two arrived',
    faults: ['lose-answer', 'ignore'],
    pins: ['2222', '3333'],
    proven: '2222',
  },
  {
    what: 'the second of two was refused',
    faults: ['ignore', { refuseWith: 2 }],
    pins: ['2222', '3333'],
    proven: '1111',
  },
])('changes on one link, of which $what, lock nobody out', async ({ faults, pins, proven }) => {
  const { hub, controller, device, change, keptPin } = await controllerWithPin()
  // No reconnect comes between the two changes, so no PIN is proven before the second one starts.
  for (const [index, fault] of faults.entries()) {
    controller.faults.set('write pin', fault)
    await change(pins[index] ?? '')
  }
  controller.recover()
  await finished(hub.disconnectDevice(device.id))
  await finished(hub.connectDevice(device.id))
  expect(await keptPin()).toBe(proven)
})
