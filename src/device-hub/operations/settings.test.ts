/*
 * Changes and reads device settings through the hub and compares the phone's list with what the
 * simulated cloud holds. Several tests replace or hold back one call of the cloud client, to put a
 * change, a lost answer or an old list at an exact moment. Others vary who is asking, or change
 * the cloud's side first, so that the phone starts out with outdated settings.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { ask } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'
import { holdAnswers } from '../../state/account/phone.fixture'
import { forgetLocalDeviceRemoval } from '../../storage/local-device-removals'

const [patioStrip, fenceStrip] = seeded.stripIds

test("the phone stores a strip's settings as the cloud took them", async () => {
  const { client, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const { settings } = client.devices
  const { update } = settings
  // The cloud alters the name it's given. ' Patio ' is trimmed to 'Patio' before it's sent and
  // comes back as 'Patio (2)', which is what the phone has to keep.
  settings.update = (request) => update({ ...request, name: `${request.name} (2)` })
  await finished(hub.updateDevice(patioStrip, { displayName: ' Patio ', areaId: null }))
  const device = get().devices.find(({ id }) => id === patioStrip)
  expect(device).toMatchObject({ displayName: 'Patio (2)', areaId: null, homeVisible: true })
})

test('two changes at once both stay, and a list from before them brings nothing back', async () => {
  const { client, openApp } = await hubGarden()
  const { hub, get, subscribe } = await openApp()
  const patio = () => get().devices.find(({ id }) => id === patioStrip)
  const names = [patio()?.displayName]
  // Notes each name only when it differs from the last one, so a brief return to the old name
  // would show up as an extra entry.
  subscribe(() => {
    if (patio()?.displayName !== names.at(-1)) names.push(patio()?.displayName)
  })

  // The list is asked for before the changes and held back until both are stored, so it arrives
  // with the old name and area.
  const held = holdAnswers(client.devices, 'listByYard')
  const reading = hub.refreshHomeDevices()
  await held.untilHeld(1)
  // Neither change waits for the other, and each names a single setting. The second one must fill
  // in the name from what the first has left, or it would send the old one.
  const renamed = hub.updateDevice(patioStrip, { displayName: 'Terrace' })
  const moved = hub.updateDevice(patioStrip, { areaId: null })
  await vi.waitFor(() => expect(patio()).toMatchObject({ displayName: 'Terrace', areaId: null }))
  held.release()
  await finished(Promise.all([reading, renamed, moved]))
  expect(patio()).toMatchObject({ displayName: 'Terrace', areaId: null })
  // Exactly one step: 'Patio strip' must not show up again when the late list arrives.
  expect(names).toEqual(['Patio strip', 'Terrace'])
})

test('no device waits for another one whose question got lost', async () => {
  const { client, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const { settings } = client.devices
  const { update } = settings
  // For the patio strip the answer never comes, so its place in line is never given up. The fence
  // strip has a line of its own.
  settings.update = (request) => (request.deviceId === patioStrip ? new Promise(() => {}) : update(request))
  void hub.updateDevice(patioStrip, { displayName: 'Terrace' })
  await finished(hub.updateDevice(fenceStrip, { displayName: 'Hedge' }))
  expect(get().devices.find(({ id }) => id === fenceStrip)).toMatchObject({ displayName: 'Hedge' })
})

test('a strip that is moved keeps the name that somebody else has given it since', async () => {
  const { client, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  const { settings } = client.devices
  const theirs = { ...ask({}), deviceId: patioStrip, name: 'Pergola', areaId: null, visible: true }
  // Sent straight to the cloud, so the phone still has the earlier name when it moves the strip.
  await settings.update(theirs)
  await finished(hub.updateDevice(patioStrip, { areaId: seeded.areaIds[0] }))
  const stored = { displayName: 'Pergola', areaId: seeded.areaIds[0], homeVisible: true }
  expect(await hub.readDeviceSettings(patioStrip)).toEqual(stored)
  expect(get().devices.find(({ id }) => id === patioStrip)).toMatchObject(stored)
})

// The blank name is checked before the role: the member in the second case hears about the name,
// though a member may not rename a strip in the cloud at all.
test.each([
  { who: 'guest', displayName: 'Patio', refusal: 'guest_read_only' },
  { who: 'member', displayName: ' ', refusal: 'device_name_required' },
  { who: 'member', displayName: 'Patio', refusal: 'device_settings_owner_required' },
] as const)('a $who who names a strip "$displayName" is refused', async ({ who, displayName, refusal }) => {
  const { openApp } = await hubGarden(who)
  const { hub } = await openApp()
  await expect(hub.updateDevice(patioStrip, { displayName })).rejects.toThrow(refusal)
})

test('a strip that somebody else has removed goes from this phone too once its settings are saved', async () => {
  const { accountId, backend, openApp } = await hubGarden()
  const { hub, get } = await openApp()
  // Clears the removal noted for this account, yard and strip even when an expectation fails, as
  // the other tests use the same seeded strip.
  onTestFinished(() => forgetLocalDeviceRemoval(accountId, seeded.yardId, patioStrip))
  const removed = backend.world.devices.find(({ binding }) => binding?.deviceId === patioStrip)
  if (removed) removed.binding = null
  await expect(finished(hub.readDeviceSettings(patioStrip))).rejects.toMatchObject({ code: 'not_found' })
  // The strip leaves the list on its own time, not before the read is refused, hence the wait.
  await vi.waitFor(() => expect(get().devices.some(({ id }) => id === patioStrip)).toBe(false))
})

test('a member may rename a controller that only the phone knows', async () => {
  const { openApp } = await hubGarden('member')
  const { hub, get, addController } = await openApp()
  const { id, areaId } = await addController()
  // A controller without a cloud id skips the owner check, and its settings are read and stored on
  // the phone alone. The area isn't in the patch and has to survive.
  await finished(hub.updateDevice(id, { displayName: 'Vegetables' }))
  expect(get().devices.find((device) => device.id === id)).toMatchObject({
    displayName: 'Vegetables',
    areaId,
  })
})
