/*
 * Browser journeys through the Automation tab and the device screens that lead into it: looking at
 * schedules, creating them, and retrying updates that failed to reach a device. The tests arrange
 * their starting point in garden.world, in garden.switches or with page routes, and then open the
 * app with garden.openAs. What the first load must meet is therefore set before openAs, while
 * changes made afterwards stand for things that happen while somebody is looking. Because the
 * world objects are held by reference, a test can set a delivery's outcome and later read what a
 * retry made of it.
 */
import { seeded } from '../../dev/cloud/seed'
import { createGate, expect, test } from './garden'
import { onScreen, show } from './on-screen'

/**
 * Taken by position, so the order of seeded.stripIds decides which strip is which. Both serve as
 * keys into garden.world.stripSchedules.
 */
const [patioStrip, fenceStrip] = seeded.stripIds

test('a guest sees the schedules and changes nothing', async ({ page, garden }) => {
  const screen = onScreen(page)
  await garden.openAs('guest')
  await screen.tab('Automation').tap()
  const ofPool = page.getByRole('switch', { name: 'Pool in the evening' })
  await ofPool.waitFor()
  await expect(ofPool).toBeDisabled()
  // Playwright would wait until it is enabled.
  await ofPool.tap({ force: true })
  // The notice shows that the forced tap was noticed, and the switch still being checked shows
  // that it changed nothing.
  await expect(screen.text('Guests can view only')).toBeVisible()
  await expect(ofPool).toBeChecked()
  // A count of zero would also pass on an empty screen. It means something here because the switch
  // was waited for first.
  await expect(screen.button('Create automation')).toHaveCount(0)
})

test('an automation can be begun before the devices are known', async ({ page, garden }) => {
  const screen = onScreen(page)
  const devices = createGate()
  // The route has to exist before openAs, or the first device list would slip past it. fallback()
  // then hands the request on to handlers registered earlier instead of sending it straight to the
  // network.
  await page.route(/device-list-v1/, async (route) => {
    await devices.isOpen
    await route.fallback()
  })
  await garden.openAs('owner')
  await screen.tab('Automation').tap()
  await screen.button('Create automation').tap()
  await screen.sheetButton(/^Time/).tap()
  // The gate is still shut here, so the editor must have opened without a device list.
  await expect(screen.heading('Create timer')).toBeVisible()
  devices.open()
  await screen.button('Start by choosing a target').tap()
  await expect(page.getByRole('radio', { name: /^Fence strip/ })).toBeVisible()
})

test('what somebody reads stays in its place while other schedules come in', async ({ page, garden }) => {
  const screen = onScreen(page)
  const ofControllers = createGate()
  // Only the controllers' schedules are held back, so the strip's switch is drawn first and can be
  // measured alone.
  await page.route(/controller-schedule-v1/, async (route) => {
    await ofControllers.isOpen
    await route.fallback()
  })
  await garden.openAs('owner')
  await screen.tab('Automation').tap()
  const ofStrip = page.getByRole('switch', { name: 'Lights out' })
  await ofStrip.waitFor()
  const place = await ofStrip.boundingBox()
  ofControllers.open()
  // The position is compared once, without retries, so the late schedule has to be on the screen
  // before it is measured again.
  await page.getByRole('switch', { name: 'Pool in the evening' }).waitFor()
  expect(await ofStrip.boundingBox()).toEqual(place)
})

test('devices that missed their schedules get them again, all at once', async ({ page, garden }) => {
  const screen = onScreen(page)
  const strip = garden.world.stripSchedules[patioStrip]
  const controller = garden.world.controllers[seeded.controllerId]
  if (!strip || !controller) throw new Error('the garden has no schedules')
  // One failed strip and one failed controller make up the 2 in both button labels below. They are
  // set before openAs so that the first read already reports them.
  strip.delivery = { settlesAt: 0, outcome: 'failed' }
  controller.schedulesDelivery = { settlesAt: 0, outcome: 'failed' }

  await garden.openAs('owner')
  await screen.tab('Automation').tap()
  await screen.button('Devices needing attention: 2, view device updates').tap()
  await screen.sheetButton('Retry failed devices (2)').tap()
  await expect(screen.text('Device updates confirmed')).toBeVisible()
  // The outcomes are read through strip and controller again, which holds whether a retry changes
  // the delivery object or puts a new one in its place.
  expect([strip.delivery.outcome, controller.schedulesDelivery.outcome]).toEqual(['succeeded', 'succeeded'])
  await screen.sheetButton('Close').tap()
  await expect(screen.text('Device update unconfirmed')).toHaveCount(0)
})

test('whoever retries after a long look still sees what comes of it', async ({ page, garden }) => {
  const screen = onScreen(page)
  const strip = garden.world.stripSchedules[patioStrip]
  const controller = garden.world.controllers[seeded.controllerId]
  if (!strip || !controller) throw new Error('the garden has no schedules')
  strip.delivery = { settlesAt: 0, outcome: 'failed' }
  // Installed before the app loads, so that the timers it starts can be moved by the test.
  await page.clock.install()
  await garden.openAs('owner')
  await screen.tab('Automation').tap()
  await expect(screen.text('Device update unconfirmed')).toBeVisible()
  await page.clock.fastForward(61_000)
  // An hour's delay keeps the retry from settling during the test. The "Updating schedules" state
  // can then be seen, and the test itself decides when the outcome arrives.
  garden.switches.delayMs = 3_600_000
  await screen.button('Patio strip, view schedule update status').tap()
  await screen.sheetButton('Patio strip: Retry schedule update').tap()
  await expect(screen.text(/^Updating schedules/)).toBeVisible()
  strip.delivery = { settlesAt: 0, outcome: 'succeeded' }
  // The jump brings the page's timers forward, so the new outcome shows up without five real
  // seconds of waiting.
  await page.clock.fastForward(5_000)
  await expect(screen.text('Device updates confirmed')).toBeVisible()
  await screen.sheetButton('Close').tap()

  // The same again for a controller, this time from its own screen instead of the Automation tab.
  // The failure is set only now, so that the first half deals with the strip alone.
  controller.schedulesDelivery = { settlesAt: 0, outcome: 'failed' }
  await screen.tab('Home').tap()
  await screen.button('Pool lights').first().tap()
  await page
    .getByRole('button', { name: /Update incomplete/ })
    .first()
    .waitFor()
  await page.clock.fastForward(61_000)
  // Several buttons can carry this label, and Playwright refuses to tap a locator that matches
  // more than one, hence first() and last().
  await page
    .getByRole('button', { name: /Update incomplete/ })
    .last()
    .tap()
  // Looked up inside the dialog, so a button of the same name on the screen behind it can't be
  // meant.
  await page.getByRole('dialog').getByRole('button', { name: 'Retry schedule update' }).tap()
  await expect(screen.text(/^Updating schedules/)).toBeVisible()
  controller.schedulesDelivery = { settlesAt: 0, outcome: 'succeeded' }
  await page.clock.fastForward(5_000)
  await expect(screen.text('Device updates confirmed')).toBeVisible()
})

test('a garden without contacts gets its first one on the way to a state automation', async ({
  page,
  garden,
}) => {
  const screen = onScreen(page)
  await garden.openAs('owner')
  await screen.tab('Automation').tap()
  await screen.tab('State').tap()
  await screen.button('Create state automation').tap()
  await screen.button('Choose trigger device').tap()
  await screen.sheetButton('Channel settings').tap()
  // The word boundary matters: "CH1" followed by a space matches, "CH10" doesn't.
  await screen.button(/^CH1\b/).tap()
  await page.getByRole('textbox', { name: 'Channel name' }).fill('Gate')
  await page.getByRole('switch', { name: 'Show on the Devices home' }).tap()
  await screen.button('Save channel').tap()
  await screen.button('Back').tap()

  // The first pass picks Gate and On for the trigger, the second Gate and Off for the action,
  // which gives "When Gate On" and "then Gate Off" further down.
  for (const end of ['trigger', 'action']) {
    await screen.button(`Choose ${end} device`).tap()
    await page.getByRole('radio', { name: /^Gate/ }).tap()
    // Without exact, "On" would match any radio whose name contains those letters in either case.
    await page.getByRole('radio', { name: end === 'trigger' ? 'On' : 'Off', exact: true }).tap()
  }
  await screen.button('Save state automation').tap()
  await expect(screen.text('Linkage saved until the app is closed')).toBeVisible()
  await expect(screen.text('When Gate On')).toBeVisible()
  await expect(screen.text('then Gate Off')).toBeVisible()
  await expect(screen.text("Doesn't run yet")).toBeVisible()

  // Nothing is bound to it yet, so nothing moves.
  await screen.tab('Home').tap()
  await screen.button('Gate, turn on').tap()
  await expect(screen.text('No controller is bound to Gate yet')).toBeVisible()
  // The button still offers to turn on, so the refused tap hasn't left the contact shown as on.
  await expect(screen.button('Gate, turn on')).toBeVisible()
})

test("a device's schedules are found whatever was looked at before, and a new one for another device shows", async ({
  page,
  garden,
}) => {
  const screen = onScreen(page)
  await garden.openAs('owner')
  await screen.tab('Automation').tap()
  // Leaves the Automation tab on State. The link from the pool lights must still arrive at the
  // schedules.
  await screen.tab('State').tap()
  await screen.tab('Home').tap()
  await screen.button('Pool lights').first().tap()
  await screen.button('View all schedules for Pool lights').tap()
  await expect(screen.text(/^Viewing: Pool lights$/)).toBeVisible()
  await expect(screen.text('Pool in the evening')).toBeVisible()

  await screen.button('Create automation').tap()
  await screen.sheetButton(/^Sun/).tap()
  await screen.button('Start by choosing a target').tap()
  // Whoever looks for the controller learns why it isn't there.
  const byClock = screen.text(/^Light controllers follow clock times only/)
  await expect(byClock).toBeVisible()
  // Even a search for the controller by name finds nothing, and the explanation has to stay
  // visible beside the empty result.
  await page.getByRole('textbox', { name: 'Search devices or controllers' }).fill('pool lights')
  await expect(screen.text('No matching devices')).toBeVisible()
  await expect(byClock).toBeVisible()
  await screen.button('Clear search').tap()
  await page.getByRole('radio', { name: /^Fence strip/ }).tap()
  await screen.button('Done').tap()
  await page.getByRole('textbox', { name: 'Name' }).fill('Fence at dusk')
  await screen.button('Save schedule').tap()
  await expect(screen.heading('Automation')).toBeVisible()
  // The list was last narrowed to Pool lights, yet the new schedule for the fence strip has to be
  // visible after saving.
  await expect(screen.text('Fence at dusk')).toBeVisible()
})

test('a phone that hasn’t read any schedules yet finds those of a device', async ({ page, garden }) => {
  const screen = onScreen(page)
  const ofPatio = garden.world.stripSchedules[patioStrip]
  if (!ofPatio) throw new Error('the garden has no schedules')
  // Keeps a single known schedule, and the test then goes from Home straight to the device,
  // without opening the Automation tab first.
  ofPatio.schedules = ofPatio.schedules.filter(({ name }) => name === 'From dusk')
  await garden.openAs('owner')
  await screen.button('Patio strip').first().tap()
  await screen.button(/^Schedules/).tap()
  await expect(screen.text('From dusk')).toBeVisible()
})

test('whoever comes back sees a device by its new name, and connected again', async ({ page, garden }) => {
  const screen = onScreen(page)
  const strip = garden.world.stripSchedules[patioStrip]
  // This is the live object in the world, so setting its name later renames the strip for the next
  // read.
  const binding = garden.world.devices.find((device) => device.binding?.deviceId === patioStrip)?.binding
  if (!strip || !binding) throw new Error('the garden has no schedules')
  strip.delivery = { settlesAt: 0, outcome: 'failed' }
  garden.switches.offlineDeviceIds.add(patioStrip)
  await garden.openAs('owner')
  await screen.tab('Automation').tap()
  await screen.button('Patio strip, view schedule update status').tap()
  await expect(screen.text('Device offline')).toBeVisible()
  await screen.sheetButton('Close').tap()

  await show(page, 'hidden')
  // Both changes happen while the page is hidden, so it has to find them out on its return.
  garden.switches.offlineDeviceIds.clear()
  binding.name = 'Terrace'
  await show(page, 'visible')
  await expect(screen.text('Daily · Terrace')).toBeVisible()
  await screen.button('Terrace, view schedule update status').tap()
  // The delivery is still failed, but with the strip reachable again the reason is no longer
  // "Device offline".
  await expect(screen.text('Update incomplete')).toBeVisible()
})

test('a holiday that is over promises no light', async ({ page, garden }) => {
  const screen = onScreen(page)
  // Replaces whatever the fence strip had. The schedule is enabled and its last day is 2020-07-14,
  // so it is the dates, and not a switched-off schedule, that bring up the notice.
  garden.world.stripSchedules[fenceStrip] = {
    revision: 1,
    delivery: { settlesAt: 0, outcome: 'succeeded' },
    schedules: [
      {
        schemaVersion: 2,
        id: '00000000-0000-4000-8000-000000000069',
        revision: 1,
        name: 'Holiday',
        enabled: true,
        repeat: { type: 'date-range', startDate: '2020-07-01', endDate: '2020-07-14' },
        transitions: [{ id: 'off', time: { type: 'clock', hour: 23, minute: 0 }, state: { power: 'off' } }],
      },
    ],
  }
  await garden.openAs('guest')
  await screen.tab('Automation').tap()
  await expect(screen.text('Holiday')).toBeVisible()
  await expect(screen.text('These dates have passed')).toBeVisible()
})
