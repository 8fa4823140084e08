/*
 * Follows gardens through their life in the app: creating, renaming, switching between them and
 * moving devices among their areas. The tests prepare `garden.world` before signing in, or change
 * it afterwards to play somebody else. Requests are held at a gate or made to fail through
 * `garden.switches`, so that an answer comes late or not at all. Most then compare what the screen
 * says, and some also look at what the backend has stored.
 */
import { createGate, expect, test } from './garden'
import { onScreen, show } from './on-screen'

// Holds for the whole file, except where a test takes the permission away again.
test.use({ permissions: ['geolocation'], geolocation: { longitude: 2.35, latitude: 48.85 } })

test('the owner moves the garden and adds an area', async ({ page, garden }) => {
  const { button, field, tab, text } = onScreen(page)
  const [yard] = garden.world.yards
  // Set before the app reads the garden. Further down this zone must still be on offer after
  // another was picked, so that the user can return to it.
  if (yard) yard.timeZone = 'America/Lima'
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Garden profile').tap()
  // Nothing has been edited yet, so there is nothing to save.
  await expect(button('Save profile')).toBeDisabled()
  await field('Garden name').fill(' Roof garden ')
  await field('Address').fill('Calle Mayor 12')
  await button('Time zone').tap()
  await page.getByRole('radio', { name: 'Asia/Tokyo' }).tap()
  await button('Time zone').tap()
  await expect(page.getByRole('radio', { name: 'America/Lima' })).toBeVisible()
  await page.getByRole('radio', { name: 'Europe/Berlin' }).tap()
  await button('Save profile').tap()
  await expect(text('Garden profile saved')).toBeVisible()
  await expect(text('Roof garden · Owner')).toBeVisible()
  // The place on the map stays.
  expect(garden.world.yards[0]).toMatchObject({ timeZone: 'Europe/Berlin', longitude: 121.47 })

  await button('Areas and devices').tap()
  await expect(button(/^Pool/)).toContainText('Devices: 2')
  await button('New area').tap()
  // The spaces around the name must not get it past the check for duplicates.
  await field('Area name').fill(' Pool ')
  await field('Area name').press('Enter')
  await expect(text('This area already exists')).toBeVisible()
  await field('Area name').fill('Terrace')
  await field('Area name').press('Enter')
  await expect(text('Area created')).toBeVisible()
  await button(/^Terrace/).tap()
  await expect(text('No devices in this area yet')).toBeVisible()
})

test('a very long name hides neither its page nor the way to a shorter one', async ({ page, garden }) => {
  const { button, field, tab } = onScreen(page)
  const [yard] = garden.world.yards
  // 36 characters, 20 times over, make 720. It is put straight into the world, past any limit of
  // the input field.
  if (yard) yard.name = 'The garden behind the old farmhouse '.repeat(20)
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Garden management').tap()
  await expect(button('Garden profile')).toBeInViewport()
  await button('Garden profile').tap()
  // Clearing the field also leaves the focus in it, and that is where the inserted text goes.
  await field('Garden name').fill('')
  await page.keyboard.insertText('The garden behind the new farmhouse '.repeat(20))
  // Of the 720 characters inserted, the field keeps the first 100.
  expect(await field('Garden name').inputValue()).toHaveLength(100)
})

test('whoever moves a device and leaves hears that it has failed', async ({ page, garden }) => {
  const { button, heading, tab, text } = onScreen(page)
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Areas and devices').tap()
  await button(/^Patio/).tap()
  await button(/^Patio strip/).tap()
  await page.getByRole('radio', { name: /^Lawn/ }).tap()
  // The fault has to be set before the gate opens, because the request reaches the backend only
  // then.
  garden.switches.faults.set('device-settings-v1', 'broken')
  const answer = createGate()
  await page.route(/device-settings-v1/, async (route) => {
    await answer.isOpen
    await route.fallback()
  })
  await button('Save area').tap()
  await button('Back').tap()
  // Waits until the page with the choice is really left. Opening the gate earlier could let the
  // failure show up while it is still there.
  await expect(heading('Patio')).toBeVisible()
  answer.open()
  await expect(text("Couldn't save")).toBeVisible()
})

test('whoever moves a device into an area that somebody has just deleted isn’t told that it’s there', async ({
  page,
  garden,
}) => {
  const { button, heading, tab, text } = onScreen(page)
  await garden.openAs('owner')
  await tab('Me').tap()
  await button(/^Garden management/).tap()
  await button(/^Areas and devices/).tap()
  await button(/^Lawn/).tap()
  await button(/^Fence strip/).tap()
  await page.getByRole('radio', { name: /^Patio/ }).tap()
  // Patio disappears after it was chosen, so the page still offers an area that the backend no
  // longer has.
  garden.world.areas = garden.world.areas.filter(({ name }) => name !== 'Patio')
  await button('Save area').tap()
  await expect(text('“Patio” is no longer in this garden')).toBeVisible()
  await expect(heading('Device area')).toBeVisible()
  // The app has to drop the choice along with the area. Leaving Patio checked would look as if the
  // move had worked.
  await expect(page.getByRole('radio', { name: /^Unassigned/ })).toBeChecked()
  await expect(page.getByRole('radio', { name: /^Patio/ })).toHaveCount(0)
})

test('a garden is created once, though its user looked elsewhere meanwhile', async ({ page, garden }) => {
  const { button, field, heading, tab, text } = onScreen(page)
  const requestIds: string[] = []
  const firstAnswer = createGate()
  await page.route(/rpc\/create_yard_v1/, async (route) => {
    requestIds.push(route.request().postDataJSON().request_id)
    // Only the first request waits. The second finds two ids in the list and goes straight
    // through, so it is answered while the first still hangs.
    if (requestIds.length === 1) await firstAnswer.isOpen
    await route.fallback()
  })
  garden.world.yards = []
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Create garden').tap()
  await field('Garden name').fill('Linden Garden')
  await field('Address').fill('12 Lime Walk')
  // Without the plus.
  await field('Your own').fill('Jetty')
  await button('Patio').tap()
  await button(/^Back$/).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Keep editing' }).tap()
  await button('Create garden').tap()
  await expect(button('Creating garden…')).toBeVisible()

  // Going away and coming back has to free the button, which was stuck at "Creating garden…"
  // because its answer is held back.
  await show(page, 'hidden')
  await show(page, 'visible')
  await button('Create garden').tap()
  await expect(text('Garden created')).toBeVisible()
  await expect(heading('Garden management')).toBeVisible()
  firstAnswer.open()
  expect(requestIds).toHaveLength(2)
  // Two requests with one id between them, [a, a], give a length of 2 and a set of 1. The repeated
  // id marks the second as the same wish, not as another garden.
  expect(new Set(requestIds).size).toBe(1)
  expect(garden.world.yards).toHaveLength(1)
  const [yard] = garden.world.yards
  // Emptying the list of gardens at the start left the areas of the old one in the world, so they
  // have to be filtered out.
  const areas = garden.world.areas.filter(({ yard_id }) => yard_id === yard?.id)
  expect(areas.map(({ name }) => name)).toEqual(['Patio', 'Jetty'])
})

test('on a small phone the button says that the location is missing', async ({ page, context, garden }) => {
  const { button, field, tab, text } = onScreen(page)
  // Undoes the permission granted at the top, before the app is opened and can ask for the place.
  await context.clearPermissions()
  await page.setViewportSize({ width: 320, height: 568 })
  garden.world.yards = []
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Create garden').tap()
  await field('Garden name').fill('Linden Garden')
  await field('Address').fill('12 Lime Walk')
  await button('Patio').tap()
  // Being in the page is not enough here: on 320 by 568 pixels the text has to be visible without
  // scrolling.
  await expect(text('Still missing: Your location')).toBeInViewport()
})

test('a garden that somebody has just shared can be chosen', async ({ page, garden }) => {
  const { button, heading } = onScreen(page)
  await garden.openAs('member')
  // The app has read its gardens by now, and Cabin wasn't among them. It can only appear if
  // opening the switch reads the list again.
  await button('Fence strip, turn on').waitFor()
  const [pool] = garden.world.yards
  if (!pool) throw new Error('the world lacks a garden')
  garden.world.yards.push({ ...structuredClone(pool), id: crypto.randomUUID(), name: 'Cabin' })
  await button(/Switch garden/).tap()
  await page.getByRole('radio', { name: /^Cabin/ }).tap()
  await expect(heading('Cabin · Switch garden')).toBeVisible()
})

test('a garden opened without a network claims nothing, and is read once there is one', async ({
  page,
  garden,
}) => {
  const { button, tab, text } = onScreen(page)
  const [pool] = garden.world.yards
  if (!pool) throw new Error('the world lacks a garden')
  // Added before signing in, so the phone knows of Cabin but has not opened it. The copy has a new
  // id, and areas belong to a garden by its id, so Cabin has none.
  garden.world.yards.push({ ...structuredClone(pool), id: crypto.randomUUID(), name: 'Cabin' })
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Switch garden').tap()
  garden.switches.faults.set('*', 'dropped')
  await page.getByRole('radio', { name: /^Cabin/ }).tap()
  await expect(text('Cabin · Owner')).toBeVisible()
  // A zero would claim that the garden is empty, while the app merely couldn't ask.
  await expect(button('Areas and devices')).not.toContainText('0')
  await button('Areas and devices').tap()
  await expect(text("Garden data isn't available right now")).toBeVisible()
  await expect(button('New area')).toBeHidden()

  garden.switches.faults.clear()
  // The app may have asked again by itself by then.
  await button('Reload')
    .tap({ timeout: 3_000 })
    .catch(() => {})
  // The same emptiness may be stated now, because it has been read.
  await expect(text('No areas yet')).toBeVisible()
})
