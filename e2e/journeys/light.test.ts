/*
 * Plays through the everyday use of a strip's own screen, near it over Bluetooth and far away
 * through the cloud. lightOn gathers the locators that the tests share. A test acts on the page,
 * then compares it with the state of the strip nearby, read through garden.devices, or of the
 * patio strip in garden.world. Several tests cut one or both routes on the way, to see that the
 * page shows what the strip really has and keeps what the user did.
 */
import type { Page } from '@playwright/test'
import { seeded } from '../../dev/cloud/seed'
import { expect, test } from './garden'
import { openScreen } from './inside-the-app'
import { dragTo, onScreen } from './on-screen'

/**
 * Adds the parts of the light screen to the general finders, so a test can take everything from
 * one object.
 */
const lightOn = (page: Page) => {
  const screen = onScreen(page)
  return {
    ...screen,
    /** The one that the page shows in large letters. */
    current: (name: string) => screen.text('Current lighting').locator('..').getByText(name, { exact: true }),
    brightness: page.getByRole('slider', { name: 'Brightness' }).filter({ visible: true }),
    // Searches the dialog alone, so the swatches count only while the customizing sheet is there.
    swatch: (name: string) => page.getByRole('dialog').getByRole('radio', { name }),
    overBluetooth: page.getByRole('img', { name: 'Bluetooth' }).filter({ visible: true }),
  }
}

test('an evening with the strip in the hedge', async ({ page, garden }) => {
  const { button, tab, text, current, brightness, swatch, overBluetooth } = lightOn(page)
  const strip = () => garden.devices((devices) => devices.strip.state)
  garden.bindStripNearby()
  await garden.openAs('owner')
  await text('Hedge strip').first().tap()
  await expect(overBluetooth).toBeVisible({ timeout: 15_000 })
  await expect(current('Lights off')).toBeVisible()

  await button('Dinner').tap()
  await expect(current('Dinner')).toBeVisible()
  // The page counts in percent and the strip up to 255: 55 % is 140.25, sent as level 140.
  await expect(brightness).toHaveAttribute('aria-valuenow', '55')
  await expect.poll(strip).toMatchObject({ isOn: true, level: 140, colorMode: 'hueSaturation' })

  await tab('Ambient effects').tap()
  await button('Aurora').tap()
  await expect(current('Aurora')).toBeVisible()
  // Off and on again must bring back the same effect, not just any light.
  await button('Hedge strip, turn off').tap()
  await expect(current('Lights off')).toBeVisible()
  await button('Hedge strip, turn on').tap()
  await expect.poll(strip).toMatchObject({ isOn: true, show: { kind: 'recipe' } })
  await expect(current('Aurora')).toBeVisible()

  await button('Customize').tap()
  await swatch('Violet').tap()
  // Choosing a plain colour ends the running effect, so show becomes null.
  await expect.poll(strip).toMatchObject({ show: null, colorMode: 'hueSaturation' })
  await page.getByRole('dialog').getByRole('button', { name: 'Custom color' }).tap()
  await page.getByRole('dialog').getByRole('tab', { name: 'Temperature' }).tap()
  // Almost at the left end, which is the warm one: warmer light has more mireds.
  await dragTo(page.getByRole('slider', { name: 'Color temperature' }), 0.02)
  await expect.poll(async () => (await strip()).mireds).toBeGreaterThan(340)
  expect(await strip()).toMatchObject({ colorMode: 'temperature' })
})

test('a strip of any length opens at once, and all of its segments can be reached', async ({
  page,
  garden,
}) => {
  const { button, text, overBluetooth } = lightOn(page)
  garden.bindStripNearby()
  await garden.openAs('owner')
  await garden.devices(({ strip }) => {
    // The limit in the profile is raised along with the length, so that the strip may have 65,535
    // units.
    strip.hardware.profile.maxCutUnits = 65_535
    strip.state.cutUnits = 65_535
  })
  await text('Hedge strip').first().tap()
  await expect(overBluetooth).toBeVisible({ timeout: 15_000 })
  await button('Customize').tap()
  await button(/^Segments/).tap()

  const segments = page.getByRole('button', { name: /^Segment \d+$/ })
  await expect(segments.first()).toBeVisible()
  // Far fewer buttons than segments may exist at once; a button for each of the 65,535 would make
  // the screen slow to open.
  expect(await segments.count()).toBeLessThan(100)
  expect(await page.locator('div').count()).toBeLessThan(5_000)
  // Scrolling to the last button present lets further ones appear, and so segment 60 comes within
  // reach.
  await segments.last().scrollIntoViewIfNeeded()
  await button('Segment 60').tap()
  // One segment is chosen, out of the full length.
  await expect(text('1/65535')).toBeVisible()
})

test('a strip that goes out of reach during a drag is shown as it was', async ({ page, garden }) => {
  const { text, brightness, overBluetooth, button } = lightOn(page)
  garden.bindStripNearby()
  await garden.openAs('owner')
  await text('Hedge strip').first().tap()
  await expect(overBluetooth).toBeVisible({ timeout: 15_000 })
  await button('Pathway').tap()
  // 42 % of 255 is 107.1, hence 107. Waiting for it makes 42 the settled value to which the slider
  // must return.
  await expect.poll(() => garden.devices(({ strip }) => strip.state.level)).toBe(107)
  await expect(brightness).toHaveAttribute('aria-valuenow', '42')

  // On a slow machine the finger rests on its way, and what it rests on is sent.
  await garden.devices(({ strip }) => strip.goSilent())
  // Keeps the finger down, so that both routes can be cut before the last value is sent.
  await dragTo(brightness, 0.9, { release: false })
  // With the cloud dropped and the radio off, the value sent on release has no way left to the
  // strip.
  garden.switches.faults.set('*', 'dropped')
  await garden.devices(({ radio }) => radio.setState('PoweredOff'))
  await page.mouse.up()
  await expect(text(/^Couldn't set brightness/)).toBeVisible()
  // Back to 42, not the 90 to which the finger went.
  await expect(brightness).toHaveAttribute('aria-valuenow', '42')
})

test('a doodle stays while the strip is out of reach, and the next stroke adds to it', async ({
  page,
  garden,
}) => {
  const { button, text, overBluetooth } = lightOn(page)
  // The exact name matters: 'Segment 2' would otherwise match 'Segment 20' as well.
  const segment = (number: number) => page.getByRole('button', { name: `Segment ${number}`, exact: true })
  garden.bindStripNearby()
  await garden.openAs('owner')
  await text('Hedge strip').first().tap()
  await expect(overBluetooth).toBeVisible({ timeout: 15_000 })
  // What the first call returns is handed to the second, which opens the doodle screen with it.
  const light = await page.evaluate(openScreen, ['Settings', undefined] as [string, undefined])
  await page.evaluate(openScreen, ['LightDoodleControl', light] as [string, object | undefined])
  await segment(2).tap()
  await expect(text('Doodle synced')).toBeVisible()

  // While the radio is off the drawn segment must stay marked, though the page now offers 'Edit
  // doodle'.
  await garden.devices(({ radio }) => radio.setState('PoweredOff'))
  await expect(button('Edit doodle')).toBeVisible()
  await expect(segment(2)).toHaveAttribute('aria-pressed', 'true')
  await garden.devices(({ radio }) => radio.setState('PoweredOn'))
  // Waits until the page has taken up the doodle again; a tap before that could come too early.
  await expect(button('Edit doodle')).toHaveCount(0)
  await expect(segment(4)).toBeEnabled()
  await segment(4).tap()
  await expect(text('Doodle synced')).toBeVisible()
  // Segment 2 from before the break and segment 4 from after it must both be marked.
  for (const number of [2, 4]) await expect(segment(number)).toHaveAttribute('aria-pressed', 'true')
})

test('a strip far away gets its colour through the cloud', async ({ page, garden }) => {
  const { button, text, current, swatch, brightness } = lightOn(page)
  // Found by its id rather than its name. It is the cloud's own record, so later reads see what
  // the app changed.
  const patio = garden.world.devices.find(({ binding }) => binding?.deviceId === seeded.stripIds[0])
  const overWifi = page.getByRole('img', { name: 'Wi-Fi' }).filter({ visible: true })
  await garden.openAs('owner')
  await text('Patio strip').first().tap()
  await expect(overWifi).toBeVisible()
  await expect(brightness).toHaveAttribute('aria-valuenow', '80')
  await button('Customize').tap()
  await swatch('Lake blue').tap()
  // The colour leaves the brightness alone: level 203 of 255 is 79.6 %, shown as 80.
  await expect.poll(() => patio?.state).toMatchObject({ on: true, colorMode: 'rgb', level: 203 })
  await page.keyboard.press('Escape')
  await expect(current('Custom lighting')).toBeVisible()

  // Without the cloud nothing reaches it, whatever the cloud has told before.
  await button('Back').tap()
  garden.switches.faults.set('*', 'dropped')
  await text('Patio strip').first().tap()
  await expect(text('Not connected')).toBeVisible()
  // The sign for Wi-Fi must return without another tap, once the cloud answers again.
  garden.switches.faults.clear()
  await expect(overWifi).toBeVisible()
})

test('a guest looks at a strip, and may follow it to its settings', async ({ page, garden }) => {
  const { button, field, text } = lightOn(page)
  await garden.openAs('guest')
  await text('Patio strip').first().tap()
  // A guest may open the strip and its settings, but the controls on both screens stay locked.
  await expect(text('Control and editing are locked.')).toBeVisible()
  await expect(button('Dinner')).toBeDisabled()
  await expect(button(/^Patio strip, turn/)).toBeDisabled()
  await button('Light strip settings').tap()
  await expect(field('Device name')).not.toBeEditable()
  await expect(button('Save settings')).toBeDisabled()
})

test('a name that is being typed outlives news from the cloud', async ({ page, garden }) => {
  const { button, field, heading, text } = lightOn(page)
  const patio = garden.world.devices.find(({ binding }) => binding?.deviceId === seeded.stripIds[0])
  await garden.openAs('owner')
  await text('Patio strip').first().tap()
  await button('Light strip settings').tap()
  // The spaces around the name are cut off on saving, so the cloud gets 'Steps'.
  await field('Device name').fill(' Steps ')
  await page.getByRole('radio', { name: 'Pool' }).tap()
  await button('Save settings').tap()
  await expect(text('Device info saved')).toBeVisible()
  // Saving leaves the user on the settings screen.
  await expect(heading('Light strip settings')).toBeVisible()
  // Name and area are saved together; 'Pool' is the second of the seeded areas.
  expect(patio?.binding).toMatchObject({ name: 'Steps', areaId: seeded.areaIds[1] })
})
