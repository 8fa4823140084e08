/*
 * Drives removals through a hub opened on a simulated garden and checks what is left behind: the
 * device list, kept PINs, photos, links and schedule marks. The garden outlives the app opened on
 * it, so a second openApp stands for the next start of the app and sees what the first one left.
 * Changes to the backend's world stand for what happens in the cloud without this phone, and
 * faults and spies make single steps fail. Most steps go through finished, which waits for the
 * hub's work to settle before the next check.
 */
import { expect, test, vi } from 'vitest'
import { ask } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { finished, hubGarden, stripToBind } from '../../simulator/hub-garden.fixture'
import { outsideWorld } from '../../simulator/outside.fixture'
import { isLocalScheduleRemoved } from '../../storage/local-device-removals'

/**
 * The ask call is made only for its request id, so each call of this helper brings an id of its
 * own along with the typed name.
 */
const confirmed = (confirmation: string) =>
  ({ physicalRemovalConfirmed: true, confirmation, requestId: ask({}).requestId }) as const

const [patioStrip] = seeded.stripIds
/**
 * The confirmation is spread last, so its request id replaces the one that came with the rest of
 * the request.
 */
const removalOf = (deviceId: string, name: string) => ({ ...ask({ deviceId }), ...confirmed(name) })

test('a controller goes with its PIN, and needs no confirmation', async () => {
  // A member is enough here: a controller takes the local way, which skips the owner check that
  // removeCloudDevice makes.
  const garden = await hubGarden('member')
  garden.controller.state.pin = '1111'
  const { hub, get, credentials, addController } = await garden.openApp()
  const { id, hardwareId } = await addController('1111')
  await finished(hub.removeDevice(id))
  expect(get().devices.find((device) => device.id === id)).toBeUndefined()
  expect(await credentials.get(hardwareId ?? '')).toBeNull()
  // The link must be closed as well, or the radio would stay connected to a controller that the
  // yard no longer has.
  expect(garden.radio.connectedIds).toEqual([])
})

test('a deleted account takes the PINs and photos of its devices along', async () => {
  const garden = await hubGarden()
  garden.controller.state.pin = '1111'
  const { account, hub, addController } = await garden.openApp()
  const { id } = await addController('1111')
  // What comes back is a question to ask later, whether this photo is still stored, and not the
  // photo itself.
  const isPhotoThere = await garden.takePhoto(id)
  // The account is already signed out and its id is gone from the store, so forgetAccount has to
  // work from the id it is given and without a yard.
  account.setState({ authStatus: 'signed-out', accountId: null, activeYard: null })
  await finished(hub.forgetAccount(garden.accountId))
  expect(garden.keptPins()).toEqual([])
  expect(await isPhotoThere()).toBe(false)
})

test('a PIN whose change got no answer goes with its controller', async () => {
  const garden = await hubGarden()
  const { hub, addController } = await garden.openApp()
  const { id } = await addController()
  garden.controller.faults.set('write pin', 'lose-link-after-effect')
  await finished(hub.updateTidroPin(id, '2222'))
  // The change got no answer, yet the new PIN is already kept. This is the state from which the
  // removal has to clear up.
  expect(garden.keptPins()).toEqual(['2222'])
  await finished(hub.removeDevice(id))
  expect(garden.keptPins()).toEqual([])
})

test.each(['strip', 'controller'] as const)(
  'wherever the app ends while it removes a %s, the device is gone with all that it had, or there with all of it',
  async (kind) => {
    const garden = await hubGarden()
    garden.controller.state.pin = '1111'
    let steps = 0
    let isDone = false
    // Each round ends the app one outside call later than the last: at the first call, then the
    // second, and so on. The loop is over once a removal got far enough to delete the photo, as
    // every earlier point of ending has been tried by then.
    while (!isDone) {
      steps += 1
      const outside = outsideWorld()
      const first = await garden.openApp(outside)
      const device = await (kind === 'strip' ? first.addStrip() : first.addController('1111'))
      const isPhotoThere = await garden.takePhoto(device.id)
      // Set only once the device and its photo are there, so that the app ends during the removal
      // and not while the round is being prepared.
      outside.onCall(steps, outside.endApp)
      // A removal that was cut off may never settle, so the end of the app settles the race in its
      // place.
      await finished(Promise.race([first.hub.removeDevice(device.id, confirmed('Hedge')), outside.ended]))
      // The photos go last.
      isDone = !(await isPhotoThere())
      first.stop()
      // The radio belongs to the garden and not to the app, so a link that the ended app left open
      // is dropped by hand. The kind doubles as the name of the simulated device.
      garden.radio.dropLink(garden[kind].id)
      await vi.advanceTimersByTimeAsync(1_000)

      const outsideAgain = outsideWorld()
      // The next start gets an outside world of its own that doesn't end by itself, so whatever
      // was half done can be completed.
      const again = await garden.openApp(outsideAgain)
      await finished(again.hub.refreshDevices())
      const isThere = again.get().devices.some(({ id }) => id === device.id)
      // Only a controller has a PIN, so a strip that is still there is expected to have none.
      const pins = isThere && kind === 'controller' ? ['1111'] : []
      // Clearing up may go on after the refresh, hence the waiting. Photo and PINs are compared in
      // one go, so a device that is half gone fails, and the message names the round.
      await vi.waitFor(async () => {
        expect([await isPhotoThere(), garden.keptPins()], `step ${steps}`).toEqual([isThere, pins])
      }, 10_000)
      // All rounds share the garden, so a device that survived must go before the next round adds
      // its own.
      if (isThere) await finished(again.hub.removeDevice(device.id, confirmed('Hedge')))
      again.stop()
      // What it still clears up mustn't meet the next app's new device.
      outsideAgain.endApp()
    }
    // Guards the loop itself: had the photo gone in one of the first rounds, hardly any point of
    // ending would have been tried.
    expect(steps).toBeGreaterThan(5)
  },
  60_000,
)

// The last two rows show the order of the checks: without the physical confirmation a member is
// stopped before the role is looked at, and with it the owner check refuses.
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
  // The removal has marked the schedules of this device as removed on this phone. The last line
  // expects that mark to be lifted again.
  expect(isLocalScheduleRemoved(accountId, yardId, schedule)).toBe(true)

  const { lightStripOnboarding } = client.devices
  const bind = lightStripOnboarding.bind
  // Lets the real binding happen and then puts the old device id into both the cloud's own record
  // and the answer. Object.assign changes the record in place, so later lists carry the old id
  // too.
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
  // Kept before the removal so that the very same binding can be put back afterwards.
  const formerBinding = strip?.binding
  if (!formerBinding) throw new Error('not_in_the_cloud')
  await finished(hub.removeDevice(patioStrip, confirmed('Patio strip')))

  // The old binding with its old binding id is what a list from before the removal would still
  // show, so the strip has to stay hidden.
  strip.binding = formerBinding
  await finished(hub.refreshDevices())
  expect(isListed()).toBe(false)
  // Somebody may have bound it on another phone.
  strip.binding = { ...formerBinding, bindingId: crypto.randomUUID() }
  // Device id and all else are as before and only the binding id is new, so that alone must tell a
  // new binding from a late list.
  await finished(hub.refreshDevices())
  expect(isListed()).toBe(true)
})

test.each([seeded.controllerId, patioStrip])(
  'device %s, removed while the app was closed, is back once somebody has bound it again',
  async (deviceId) => {
    // The first start lets the phone get to know the device, so that its absence at the second
    // start is a removal and not just an unknown device.
    const { backend, openApp } = await hubGarden()
    ;(await openApp()).stop()
    const device = backend.world.devices.find(({ binding }) => binding?.deviceId === deviceId)
    const formerBinding = device?.binding
    if (!formerBinding) throw new Error('not_in_the_cloud')
    device.binding = null

    const { hub, get } = await openApp()
    const isListed = () => get().devices.some(({ id }) => id === deviceId)
    // No refresh is asked for before this check: opening the app has to notice the removal by
    // itself.
    expect(isListed()).toBe(false)
    device.binding = { ...formerBinding, bindingId: crypto.randomUUID() }
    await finished(hub.refreshDevices())
    expect(isListed()).toBe(true)
  },
)

test('a strip that was removed before the first list came is back once somebody has bound it again', async () => {
  const { backend, switches, openApp } = await hubGarden()
  ;(await openApp()).stop()
  const strip = backend.world.devices.find(({ binding }) => binding?.deviceId === patioStrip)
  const formerBinding = strip?.binding
  if (!formerBinding) throw new Error('not_in_the_cloud')
  // With every call dropped, the app opens on what the phone has stored and gets no cloud list, so
  // it can't learn the former binding from one.
  switches.faults.set('*', 'dropped')
  const { hub, get } = await openApp()
  expect(get().cloudDevices).toEqual([])
  // The cloud must answer again before the removal, which goes there first.
  switches.faults.clear()
  await finished(hub.removeDevice(patioStrip, confirmed('Patio strip')))
  await finished(hub.refreshDevices())

  strip.binding = { ...formerBinding, bindingId: crypto.randomUUID() }
  await finished(hub.refreshDevices())
  expect(get().devices.some(({ id }) => id === patioStrip)).toBe(true)
})

// A device that is already gone from the phone counts as success, while any other failure is
// reported, but only after the rest has been tidied up.
test.each([
  { failure: 'local_device_not_found', isReported: false },
  { failure: 'storage_full', isReported: true },
])('once the cloud has removed it, "$failure" keeps nothing from being tidied up', async (row) => {
  const { openApp } = await hubGarden()
  const { hub, get, runtime } = await openApp()
  // Only the first local removal fails. The cloud has already removed the strip by then.
  vi.spyOn(runtime.localDevices, 'removeScoped').mockRejectedValueOnce(new Error(row.failure))
  const onRemoved = vi.fn(async () => {})
  const removing = hub.removeCloudDevice(removalOf(patioStrip, 'Patio strip'), onRemoved)
  // Turns success into null and a failure into its message, so one expectation serves both rows.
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
  // The answer names the right yard and the right status, so only the device id can give it away.
  client.devices.removal.remove = async ({ yardId }) => ({
    yardId,
    deviceId: 'another',
    status: 'removed',
    shadow: { syncStatus: 'retired', retiredCount: 1 },
  })
  const removing = hub.removeDevice(patioStrip, confirmed('Patio strip'))
  await expect(finished(removing)).rejects.toThrow('device_removal_identity_mismatch')
  // The mismatch is thrown before any local step, so the phone still has its record.
  expect(await runtime.localDevices.getById(patioStrip)).not.toBeNull()
})
