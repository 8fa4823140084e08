/*
 * Plays through the controller and lamp pages in a browser and compares what they show with a
 * simulated cloud whose state the tests hold in hand. A test first shapes garden.world, then opens
 * the garden in a role, taps through the page and reads the outcome both from the screen and from
 * the world. Delays, failures and offline devices are set on garden.switches, before the tap or
 * page change that should meet them. A change made straight in the world stands for another phone,
 * so the page learns of it when it reads again.
 */
import type { Page } from '@playwright/test'
import { seeded } from '../../dev/cloud/seed'
import type { World } from '../../dev/cloud/world'
import { createGate, expect, test } from './garden'
import { dragTo, onScreen, show } from './on-screen'

const { controllerId, lampIds } = seeded

/** What the device really does. */
const stateOf = ({ devices }: World, deviceId: string) =>
  devices.find(({ binding }) => binding?.deviceId === deviceId)?.state

/** A second controller, without lamps. */
function bindShedLights({ devices }: World) {
  // The controller that still waits on the shelf becomes the second one. It takes over the pool
  // controller's binding, so it lies in the same garden, but gets ids and a name of its own. Call
  // this before the garden is opened.
  const shed = devices.find(({ thingId }) => thingId === seeded.shelf.controller.thingId)
  const pool = devices.find(({ binding }) => binding?.deviceId === controllerId)
  if (!shed || !pool?.binding) throw new Error('The garden has no controller')
  // The id is needed by callers that want to cut this controller off later.
  const deviceId = crypto.randomUUID()
  shed.binding = { ...pool.binding, deviceId, bindingId: crypto.randomUUID(), name: 'Shed lights' }
  return deviceId
}

/** The pool's group has so many lamps from now on, the new ones named by their number. */
function growGroup({ devices, controllers }: World, count: number) {
  // Both revisions live in these records: one on the group itself, one for the controller's whole
  // list of groups.
  const records = controllers[controllerId]
  const [group] = records?.groups ?? []
  const first = devices.find(({ binding }) => binding?.deviceId === lampIds[0])
  if (!records || !group || !first?.binding) throw new Error('The pool has no group')
  // Numbering goes on after the seeded lamps. With two of them and a count of 30 this adds Lamp 3
  // to Lamp 30; with a count of 2 or less it adds none.
  for (let number = lampIds.length + 1; number <= count; number += 1) {
    const deviceId = crypto.randomUUID()
    // The clone is deep, so the new lamp has a state of its own. With a shallow copy, switching
    // one lamp would switch its siblings too.
    devices.push({
      ...structuredClone(first),
      thingId: `thing-lamp-number-${number}`,
      serialNumber: `LAMP-${number}`,
      macAddress: `d4:c1:38:f1:00:${String(number).padStart(2, '0')}`,
      binding: { ...first.binding, deviceId, bindingId: crypto.randomUUID(), name: `Lamp ${number}` },
    })
    // Ids are appended in the order of the numbers, so index 6 belongs to Lamp 7 as long as the
    // seeded lamps come first.
    group.memberIds.push(deviceId)
  }
  // The members changed, so the group and the list that holds it both count up, once for the whole
  // growth and not per lamp.
  group.revision += 1
  records.groupsRevision += 1
  return group.memberIds
}

/**
 * Waits for the count of groups, which shows that the controller's groups have been read, before a
 * test goes on to tap one of them.
 */
async function openController(page: Page) {
  const screen = onScreen(page)
  await screen.text('Pool lights').first().tap()
  await screen.text('Groups · 1').waitFor()
  return screen
}

test('zones are switched one by one, and all together', async ({ page, garden }) => {
  await garden.openAs('owner')
  const { button, text } = await openController(page)
  // Looks the device up anew at each call, so that a poll sees the state as it is by then.
  const outputs = () => stateOf(garden.world, controllerId)

  // A second per answer is long enough that the next taps come while the earlier commands are
  // still open.
  garden.switches.delayMs = 1_000
  // Nobody waits until a zone has answered.
  await button('Zone 1 · Turn on').tap()
  await button('Zone 2 · Turn on').tap()
  await button('Zone 2 · Turn off').tap()
  await expect(button('Zone 2 · Turn on')).toBeEnabled()
  // Zone 1 was turned on, zone 2 on and off again, and zone 3 was on from the start without a tap.
  // The last press on a zone has to win, even if its first command is answered late.
  await expect.poll(outputs).toEqual({ '1': true, '2': false, '3': true })
  await button('Pool lights · Turn off').tap()
  await expect.poll(outputs).toEqual({ '1': false, '2': false, '3': false })
  await expect(button('Pool lights · Turn on')).toBeEnabled()
  await expect(text('Everything is off')).toBeVisible()
  // The lamps hang behind the zones, so turning them on while the zones are off has to bring up
  // this hint.
  await button('Pool lamps · Turn on').tap()
  await expect(text('Zones are off')).toBeVisible()
})

test('of thirty lamps and two controllers, one dead and one silent, all others obey', async ({
  page,
  garden,
}) => {
  const { switches, world } = garden
  const shedId = bindShedLights(world)
  // The world has to be complete before the garden is opened, because the page reads it from then
  // on.
  const ids = growGroup(world, 30)
  const deadId = ids[6] ?? ''
  // The dead lamp is left out, as its state says nothing about whether the command worked.
  const others = ids.filter((id) => id !== deadId)
  // Folds the states of 29 lamps into a set. One single value means that they agree, while a lamp
  // lagging behind adds a second one and a lamp without a state adds undefined.
  const isOn = () =>
    new Set(others.map((id) => stateOf(world, id)).map((state) => state && 'on' in state && state.on))
  // The lamp that can't be reached is on while the others are off. The toggle still has to turn
  // the others on.
  Object.assign(stateOf(world, deadId) ?? {}, { on: true })
  switches.offlineDeviceIds.add(deadId)

  await garden.openAs('owner')
  const { button, text, field } = onScreen(page)
  await button('Toggle Pool lamps').tap()
  await expect(text("“Lamp 7” didn't respond. The other lights did.")).toBeVisible()
  expect(isOn()).toEqual(new Set([true]))

  // Nobody knows of it before the press.
  await page.route(
    /controller-command/,
    (route) => {
      // The controller drops out while the command is already under way, so the page can't have
      // known before. The handler serves one request, then passes it on to the routes behind it.
      switches.offlineDeviceIds.add(shedId)
      return route.fallback()
    },
    { times: 1 },
  )
  await button('Shed lights, turn off').tap()
  // The rest of the message is left open; the start is enough to tell which device is meant.
  await expect(text(/^“Shed lights” didn't respond/)).toBeVisible()
  // Nobody knows what it has done since.
  await expect(text(/^Pool · As of /)).toBeVisible()
  // The page of the controller itself has to admit the same as the overview: offline, and values
  // that are as old as the last reading.
  await text('Shed lights').first().tap()
  await expect(text('Cloud offline')).toBeVisible()
  await expect(text(/^As of /)).toBeVisible()
  await button('Back').tap()

  await text('Pool lights').first().tap()
  const search = field('Search RGBTW lamp devices or groups')
  // A search for the dead lamp finds it among thirty and shows its connection in the result.
  await search.fill('lamp 7')
  await expect(text('Cloud offline')).toBeVisible()
  await search.fill('')
  await text('Pool lamps').tap()
  await expect(button('Lamp 7 Cloud offline')).toBeVisible()
  await button('Pool lamps · Turn off').tap()
  // Polled, since the 29 lamps may obey one after the other; the set shrinks to false once the
  // last of them is off.
  await expect.poll(isOn).toEqual(new Set([false]))

  // Behind a controller without a network nobody knows of any lamp.
  switches.offlineDeviceIds.add(controllerId)
  // The last known zones stay on show though the controller is offline now. Zone 3 is on from the
  // start and the other two are off, hence 1 of 3.
  await button('Back').tap()
  await expect(text(/^1 \/ 3 zones on$/)).toBeVisible()
})

test('a deleted controller leaves a word, and no page about it', async ({ page, garden }) => {
  bindShedLights(garden.world)
  await garden.openAs('owner')
  const { button, text, sheetButton } = onScreen(page)
  await text('Shed lights').first().tap()
  await button('Device settings').tap()
  await button('Delete device').tap()
  const sheet = page.getByRole('dialog')
  // Deleting asks for two things first: the name typed out and a switch turned on.
  await sheet.getByRole('textbox').fill('Shed lights')
  await sheet.getByRole('switch').tap()
  await sheetButton('Delete').tap()
  await expect(text('Device deleted')).toBeVisible()
  // The overview has to be back before the absence is checked, or the count of zero could be met
  // by a page in between.
  await expect(text('Pool lights')).toBeVisible()
  await expect(text('Shed lights')).toHaveCount(0)
})

test('a group is tried out in white, and keeps it once its lamps have answered', async ({ page, garden }) => {
  await garden.openAs('owner')
  const { button, tab, text } = await openController(page)
  // Gives the states in the order of lampIds, read afresh at each call.
  const lamps = () => lampIds.map((id) => stateOf(garden.world, id))
  await text('Pool lamps').tap()
  await tab('CCT white').tap()
  await expect(text('Draft; not saved')).toBeVisible()
  // Choosing a tab changes the draft alone; the lamps still have to be off at this point.
  expect(lamps()).toMatchObject([{ on: false }, { on: false }])

  await button('Preview lighting').tap()
  await expect(text('Lighting preview sent; not saved')).toBeVisible()
  // toMatchObject looks at the color mode and ignores the other fields, but the number of lamps
  // has to be right.
  await expect.poll(lamps).toMatchObject([{ colorMode: 'cct' }, { colorMode: 'cct' }])
  // A preview reaches the lamps without saving anything, so the draft has to outlive it.
  await expect(text('Draft; not saved')).toBeVisible()

  // The delay keeps the state of updating on screen long enough to be seen before the failure
  // replaces it.
  Object.assign(garden.switches, { delayMs: 3_000, outcome: 'failed' })
  await button('Save').tap()
  await expect(button(/^Current lighting configuration · Updating/)).toBeVisible()
  await expect(button(/^Current lighting configuration · Update incomplete/)).toBeVisible({ timeout: 15_000 })

  Object.assign(garden.switches, { delayMs: 0, outcome: 'succeeded' })
  // The same button serves as the second try; a failed sync mustn't lock the page.
  await button('Save').tap()
  await expect(text('Lighting saved and synced to the device')).toBeVisible()
  await expect(button('Refresh sync status')).toBeVisible()
})

test('whoever leaves while their light is tried out is asked nothing, and hears of it if it fails', async ({
  page,
  garden,
}) => {
  await garden.openAs('owner')
  const { button, tab, text } = await openController(page)
  // Two seconds leave time to go back before the failure arrives, so the message has to appear on
  // a page other than the one that sent the preview.
  Object.assign(garden.switches, { delayMs: 2_000, outcome: 'failed' })
  await text('Pool lamps').tap()
  await tab('CCT white').tap()
  await button('Preview lighting').tap()
  await button('Back').tap()
  await expect(text('Zone control')).toBeVisible()
  // An unsaved draft could be a reason to ask; after a preview there must be no question on the
  // way out.
  await expect(page.getByRole('alertdialog')).toHaveCount(0)
  await expect(text("Couldn't control “Pool lamps”. Try again.")).toBeVisible()
})

test('whoever comes back to a group’s page sees what its lamps do by now', async ({ page, garden }) => {
  await garden.openAs('owner')
  const { button, text } = await openController(page)
  await text('Pool lamps').tap()
  await expect(button('Right lamp Light is off')).toBeVisible()
  // Waits until the page is done with loading. Otherwise its first reading could pick up the
  // change below, and the return wouldn't be tested.
  await expect(button('Save')).toBeEnabled()
  await show(page, 'hidden')
  // Changed behind the page's back, without a command. Only the on flag is set, so the 80% come
  // from what the lamp's state held already.
  Object.assign(stateOf(garden.world, lampIds[1]) ?? {}, { on: true })
  await show(page, 'visible')
  await expect(button('Right lamp Brightness 80%')).toBeVisible()
})

test('a light is adjusted while the last command is on its way', async ({ page, garden }) => {
  await garden.openAs('owner')
  const { button, text } = await openController(page)
  await text('Pool lamps').tap()
  await text('Left lamp').tap()
  const brightness = page.getByRole('slider', { name: 'Brightness' }).filter({ visible: true })
  const wheel = page.getByRole('slider', { name: 'Color wheel' }).filter({ visible: true })
  // Either text ends the wait. The slider is measured after that, so that a line which comes in
  // late can't move it between the two measurements.
  await expect(text('Ungrouped device').or(text(/Currently in/))).toBeVisible()
  const place = await brightness.boundingBox()

  // The command stays open for three seconds, and the drag below has to work during that time.
  garden.switches.delayMs = 3_000
  await button('Left lamp · Turn on').tap()
  await expect(button(/^Recent operations/)).toBeVisible()
  // Position and size are compared: the entry about the running operation mustn't push the slider
  // away under a finger.
  expect(await brightness.boundingBox()).toEqual(place)
  await expect(brightness).toBeEnabled()
  await dragTo(brightness, 0.8)
  await expect(brightness).toHaveAttribute('aria-valuenow', '80')

  await wheel.scrollIntoViewIfNeeded()
  await dragTo(wheel, 0.9)
  await expect(button('Save')).toBeEnabled()
  // Choosing a color has to leave the brightness alone that was dragged to 80 before.
  await expect(brightness).toHaveAttribute('aria-valuenow', '80')
  await expect(text('#FF0000')).toHaveCount(0)
})

test('what couldn’t be read without a network is there once the cloud answers again', async ({
  page,
  garden,
}) => {
  await garden.openAs('owner')
  const { button, text } = await openController(page)
  // Set after the first visit, so it's the second opening of the controller that runs into dropped
  // requests.
  garden.switches.faults.set('*', 'dropped')
  await button('Back').tap()
  await text('Pool lights').first().tap()
  await expect(button(/^Updates need attention/)).toBeVisible()
  await text('Pool lamps').tap()
  await expect(text('Saved lighting could not be loaded')).toBeVisible()
  await expect(button(/^Group settings · Unable to read/)).toBeVisible()

  garden.switches.faults.clear()
  // No retry is tapped here. The page has to recover by itself, which is why it gets up to 15
  // seconds.
  await expect(button('Save')).toBeEnabled({ timeout: 15_000 })
  await expect(button(/^Group settings/)).toHaveCount(0)
})

test('lamps that were wired to the controller join the garden, each under a name of its own', async ({
  page,
  garden,
}) => {
  const { devices } = garden.world
  const lamp = devices.find(({ thingId }) => thingId === seeded.shelf.lamp.thingId)
  if (!lamp) throw new Error('No lamp waits')
  // A second waiting lamp of the same model, with its own thing id and serial number. Equal models
  // are what forces the import to tell the names apart, as GL-12W and GL-12W 2.
  devices.push({ ...structuredClone(lamp), thingId: 'thing-lamp-4', serialNumber: 'DEVICE-10' })
  await garden.openAs('owner')
  const { button, text, sheetButton } = await openController(page)
  await button('Device settings').tap()
  await button('Sync attached devices').tap()
  await sheetButton('Read attached devices').tap()
  await page.getByRole('checkbox', { name: 'GL-12W thing' }).tap()
  await page.getByRole('checkbox', { name: 'GL-12W 2 thing' }).tap()
  await sheetButton('Confirm import').tap()
  // One line for each of the two imported lamps.
  await expect(text(/Imported/)).toHaveCount(2)
  // The sheet stays until the controller was read again.
  await expect(sheetButton('Confirm import')).toBeEnabled()
  await page.keyboard.press('Escape')
  await button('Back').tap()
  // The number in the tab is the count of imported lamps of this kind.
  await page.getByRole('radio', { name: 'TW lamp 2', exact: true }).tap()
  await expect(button('GL-12W 2 · Turn on')).toBeVisible()
  await expect(text('GL-12W')).toHaveCount(2)
})

test('whoever leaves while a group is saved hears in one sentence that it failed', async ({
  page,
  garden,
}) => {
  await garden.openAs('owner')
  const { button, text, field } = await openController(page)
  await text('Pool lamps').tap()
  await button('Edit group').tap()
  await field('Group name').fill('Waterline')
  // The gate holds the save back until the test has left the editor. A fixed delay would leave it
  // to chance which of the two comes first.
  const groups = createGate()
  await page.route(/controller-groups-v1/, async (route) => {
    await groups.isOpen
    await route.abort()
  })
  await button('Save').tap()
  await page.goBack()
  // The editor has to be gone before the gate opens, or the failure could still be shown inside
  // it.
  await expect(field('Group name')).toHaveCount(0)
  groups.open()
  await expect(text("Couldn't save the light group: Could not connect.")).toBeVisible()
})

test('another phone has changed the group meanwhile', async ({ page, garden }) => {
  await garden.openAs('owner')
  const { button, text, field, sheetButton } = await openController(page)
  await text('Pool lamps').tap()
  await button('Edit group').tap()
  await field('Group name').fill('Pond lamps')

  const records = garden.world.controllers[controllerId]
  const [group] = records?.groups ?? []
  if (!records || !group) throw new Error('The controller has no group')
  // The editor was opened with the old revision. Counting up by one makes its save a stale one and
  // brings up the choice between both versions.
  Object.assign(group, { name: 'Lamps', revision: group.revision + 1 })
  records.groupsRevision += 1

  await button('Save').tap()
  // One's own version stands first, the other phone's second.
  await expect(page.getByRole('dialog').getByRole('radio')).toHaveText([/Pond lamps/, /^Lamps/])
  // Saved without touching a radio, so one's own version has to be the one chosen beforehand.
  await sheetButton('Save').tap()
  await expect(text('Group saved')).toBeVisible()
  // Reads the list again instead of the group from above, since a save may put a new object in its
  // place.
  await expect.poll(() => records.groups[0]?.name).toBe('Pond lamps')
})

test('what somebody sets of a group stays, whatever another phone makes of the group', async ({
  page,
  garden,
}) => {
  // The third lamp keeps two members in the group after the first is taken out below.
  growGroup(garden.world, 3)
  await garden.openAs('owner')
  const { button, text, field } = await openController(page)
  const records = garden.world.controllers[controllerId]
  const [group] = records?.groups ?? []
  if (!records || !group) throw new Error('The controller has no group')
  await text('Pool lamps').tap()
  const brightness = page.getByRole('slider', { name: 'Brightness' }).filter({ visible: true })
  await expect(brightness).toBeEnabled()
  const before = (await brightness.getAttribute('aria-valuenow')) ?? ''
  await brightness.press('ArrowRight')
  await expect(brightness).not.toHaveAttribute('aria-valuenow', before)
  // The value is read back after the key press, so the test doesn't depend on how large a step is.
  const chosen = (await brightness.getAttribute('aria-valuenow')) ?? ''

  /** While the user looks away from the group's editor. */
  const changeElsewhere = async (change: () => void) => {
    await show(page, 'hidden')
    change()
    records.groupsRevision += 1
    // The wait is set up before the page is shown again; the response could otherwise be over
    // before anybody listens. The count above it marks the list as changed.
    const isRead = page.waitForResponse(/controller-groups-v1/)
    await show(page, 'visible')
    await isRead
  }
  await button('Edit group').tap()
  await expect(field('Group name')).toHaveValue('Pool lamps')
  // Takes out the first member, the left lamp, while the editor is open. The brightness chosen on
  // the page behind it has to survive that.
  await changeElsewhere(() => group.memberIds.shift())
  await button('Back').tap()
  await expect(button(/^Left lamp/)).toHaveCount(0)
  await expect(brightness).toHaveAttribute('aria-valuenow', chosen)

  await button('Edit group').tap()
  await field('Group name').fill('Waterline')
  // This was the only group, so the list is empty and the first save finds nothing to change. The
  // second save creates the group again under the typed name.
  await changeElsewhere(() => records.groups.pop())
  await button('Save').tap()
  await expect(text('Somebody else has deleted this. Save again to keep yours.')).toBeVisible()
  await expect(field('Group name')).toHaveValue('Waterline')
  await button('Save').tap()
  await expect(text('Group saved')).toBeVisible()
  // An array has to match in length too, so this also rules out a duplicate.
  expect(records.groups).toMatchObject([{ name: 'Waterline' }])
})

test('a guest looks at everything and switches nothing', async ({ page, garden }) => {
  await garden.openAs('guest')
  const { button, text } = await openController(page)
  await expect(text('Guests can view only')).toBeVisible()
  // One zone is on at the start, so the main button offers to turn off; it's there for guests, but
  // disabled.
  await expect(button('Pool lights · Turn off')).toBeDisabled()
  await expect(button('Zone 1 · Turn on')).toBeDisabled()
  await text('Pool lamps').tap()
  await expect(button('Save')).toBeDisabled()
})
