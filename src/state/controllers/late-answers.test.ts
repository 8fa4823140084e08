// With the real device hub, whose list may be on its way when a command ends.

import { expect, onTestFinished, test, vi } from 'vitest'
import { seeded } from '../../../dev/cloud/seed'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'
import { holdAnswers } from '../account/phone.fixture'
import { createControllersStore } from './controllers-store'

const { controllerId } = seeded

/**
 * Builds the store on the hub of an opened app and reads the controller's details, so that each
 * test starts from known outputs.
 */
async function openGarden() {
  const { client, openApp, switches } = await hubGarden()
  const { account, get: getHub, subscribe, runtime } = await openApp()
  const store = createControllersStore({
    account,
    hub: { getState: getHub, subscribe },
    localDevices: runtime.localDevices,
    cloud: { isConfigured: () => true, client: () => client },
  })
  // `start` gives the function that stops the store again, and it runs when the test is over, even
  // a failed one.
  onTestFinished(store.start())
  const get = store.getState
  await finished(get().refreshDetail(controllerId))
  // Neither "on" nor "off" to begin with, so an "on" at the end of a test can only come from its
  // command.
  expect(get().power(controllerId)).toBe('mixed')
  const untilIdle = () => vi.waitFor(() => expect(get().isMutating(controllerId)).toBe(false))
  /** Asks for the device list and holds the answer back, until the function that it gives lets it through. */
  async function askForList() {
    // The hold has to be in place before the list is asked for, and the test goes on only when the
    // request has really got that far. Otherwise the command could overtake it, and the list
    // wouldn't be an old one.
    const held = holdAnswers(client.devices, 'listByYard')
    const reading = getHub().refreshHomeDevices()
    await held.untilHeld(1)
    // Gives the reading back, so that a test can wait until the hub is through with the late list
    // before it looks.
    return () => {
      held.release()
      return reading
    }
  }
  return { client, get, askForList, switches, untilIdle }
}

test('a device list from before a command tells nothing of what the command did', async () => {
  const { askForList, get, untilIdle } = await openGarden()
  const letThrough = await askForList()
  await finished(get().setMaster(controllerId, true))
  await finished(letThrough())
  // The late list may not be the last thing to happen. The power is looked at only when the
  // controller has nothing pending any more.
  await untilIdle()
  expect(get().power(controllerId)).toBe('on')
})

test('a device list from before a new name doesn’t bring the old one back', async () => {
  const { askForList, get } = await openGarden()
  const letThrough = await askForList()
  const settings = { deviceId: controllerId, name: 'Shed', areaId: null, visible: true }
  // Not awaited yet: the old list is to arrive after the new name shows, whether or not the saving
  // is over by then.
  const saving = get().updateSettings({ ...settings, requestId: crypto.randomUUID() })
  const name = () => get().find(controllerId)?.name
  await vi.waitFor(() => expect(name()).toBe('Shed'))
  await finished(Promise.all([letThrough(), saving]))
  expect(name()).toBe('Shed')
})

test('a controller that was just added is there, whatever was on its way', async () => {
  const { askForList, get } = await openGarden()
  const letThrough = await askForList()
  const { thingId } = seeded.shelf.controller
  const shed = { thingId, name: 'Shed', areaId: null, requestId: crypto.randomUUID() }
  const { deviceId } = await finished(get().bind(shed))
  // Not awaited here, as the older list is still held and is let through only below, together with
  // this one.
  const refreshed = get().refresh()
  await finished(get().refreshDetail(deviceId))
  await finished(Promise.all([letThrough(), refreshed]))
  expect(get().find(deviceId)?.name).toBe('Shed')
})

test('details from before a command or a new name tell nothing of it', async () => {
  const { client, get, untilIdle } = await openGarden()
  // This time the controller's details are held back, not the hub's device list. The command and
  // the new name both come to their end while the older reading is still open.
  const held = holdAnswers(client.controllers, 'list')
  const reading = get().refreshDetail(controllerId)
  await held.untilHeld(1)
  await finished(get().setMaster(controllerId, true))
  const settings = { deviceId: controllerId, name: 'Shed', areaId: null, visible: true }
  await finished(get().updateSettings({ ...settings, requestId: crypto.randomUUID() }))
  await untilIdle()
  held.release()
  await finished(reading)
  expect(get().power(controllerId)).toBe('on')
  expect(get().find(controllerId)?.name).toBe('Shed')
})

test('of two commands in a row, the first of which had got lost, the last one shows', async () => {
  const { get, askForList, switches } = await openGarden()
  switches.faults.set('controller-command-v1', 'dropped')
  // The dropped command has to fail here, and the fault is lifted before the next one, which would
  // get lost too.
  await expect(finished(get().setMaster(controllerId, false))).rejects.toThrow()
  switches.faults.clear()

  // Asked for between the two commands, so this list is newer than the lost one but older than the
  // one that counts.
  const letThrough = await askForList()
  expect(await finished(get().setMaster(controllerId, true))).toMatchObject({ status: 'confirmed' })
  await finished(letThrough())
  expect(get().power(controllerId)).toBe('on')
})
