/*
 * Makes, plays, saves and deletes light effects for strips, and compares what the screen says with
 * the two places where an effect ends up: the records in garden.world.effects and the state of the
 * simulated strip. Most tests start at the patio's strip through openMyEffects; those that need a
 * strip in Bluetooth range bind one before they open the garden. Failures are arranged through
 * garden.switches right before the step they are meant for. Two helpers at the end make gestures
 * that a plain tap can't: a swipe by touch and a drag after a long press.
 */
import type { Page } from '@playwright/test'
import { seeded } from '../../dev/cloud/seed'
import type {
  StripBuiltInUnit,
  StripEffectRecord,
  StripRecipeDesign,
  StripSegmentDesign,
} from '../../src/domain'
import { expect, test } from './garden'
import { onScreen, saveNewEffect, tapGrey } from './on-screen'

/** From the home tab to the saved effects of the patio's strip. */
async function openMyEffects(page: Page) {
  await page.getByText('Patio strip').first().tap()
  await page.getByRole('tab', { name: 'My effects' }).tap()
}

test('an effect is made, played, changed and deleted', async ({ page, garden }) => {
  const { button, field, text, sheetButton } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await expect(text('No effects yet')).toBeVisible()
  await button('New effect').tap()

  await button(/^Choose effect/).tap()
  await sheetButton('Ocean wave').tap()
  await button('Add color').tap()
  // One added colour fills the sequence, so the effect came with seven of the eight it may have.
  await expect(text('Color sequence · 8/8')).toBeVisible()
  await page
    .getByRole('dialog')
    .getByRole('radio', { name: /Violet/ })
    .tap()
  await page.keyboard.press('Escape')
  // From red, orange, yellow the drag makes orange, red, yellow. The third colour then goes left
  // twice: orange, yellow, red, and at last yellow, orange, red, which is the order checked below.
  // The second key press goes to whatever has the focus, so the focus has to travel with the moved
  // colour.
  await swapFirstColors(page)
  await page.getByRole('radio', { name: 'Edit color 3' }).press('ArrowLeft')
  await page.keyboard.press('ArrowLeft')
  await button('Save').tap()
  await field('Effect name').fill('Pond at midnight')
  await sheetButton('Save effect').tap()
  await expect(text('Effect saved')).toBeVisible()
  await button('Apply to strip').tap()
  await expect(text(/^Device executed/)).toBeVisible()
  expect(garden.world.commands.at(-1)).toMatchObject({ isCarriedOut: true })
  // With a precision of 0 digits closeTo accepts less than half a degree of difference, which
  // leaves room for rounding between colour formats.
  const yellowOrangeRed = [60, 30, 0].map((hue) => ({ hueDegrees: expect.closeTo(hue, 0) }))
  const [{ content }] = garden.world.effects as [StripEffectRecord & { content: StripRecipeDesign }]
  const [unit] = content.recipe.units as [StripBuiltInUnit]
  expect(unit.parameters).toMatchObject({ effect: 'Wave', variant: 4 })
  expect(unit.parameters.colors.slice(0, 3)).toMatchObject(yellowOrangeRed)

  await button('Back').tap()
  await text('Pond at midnight').tap()
  await button('Edit effect name').tap()
  await field('Effect name').fill('Pond')
  await sheetButton('Done').tap()
  await page.getByRole('tab', { name: 'Play once' }).tap()
  await button('Save').tap()
  // The new name and the way of playing go out in a single save, so the revision rises by one
  // only. The record is polled because the page isn't asked for any sign that the save has ended.
  await expect.poll(() => garden.world.effects).toMatchObject([{ name: 'Pond', revision: 2 }])

  await button('Back').tap()
  await button('Delete effect').tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).tap()
  await expect(text('No effects yet')).toBeVisible()
  expect(garden.world.effects).toEqual([])
})

test('an effect whose save got no answer is there once after the second try', async ({ page, garden }) => {
  const { button, field, text, sheetButton } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('New effect').tap()
  // The first save reaches the records and only its answer is lost. The page can't know that, so
  // it offers to repeat the original save.
  garden.switches.faults.set('light-effects-v1', 'answer-lost')
  await button('Save').tap()
  await field('Effect name').fill('Evening')
  await sheetButton('Save effect').tap()
  await expect(button('Retry original save')).toBeEnabled()
  // The draft is changed before the second try, so that try is more than a repetition: it has to
  // settle the first save and bring the change along.
  await page.getByRole('tab', { name: 'Play once' }).tap()
  await expect(button('Save')).toBeEnabled()

  garden.switches.faults.clear()
  await button('Save').tap()
  await expect(text('Effect saved')).toBeVisible()
  // Matching against an array also compares its length, so a second record named Evening would
  // fail here. Revision 2 shows that the first save was kept and then changed.
  expect(garden.world.effects).toMatchObject([
    { name: 'Evening', revision: 2, content: { recipe: { loopType: 'Once' } } },
  ])
})

test('whoever plays an effect and leaves at once hears that the strip didn’t take it', async ({
  page,
  garden,
}) => {
  const { button, text } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await saveNewEffect(page, 'Evening')
  await expect(text('Effect saved')).toBeVisible()
  await button('Back').tap()

  const played = text(/^Device executed/)
  await button('Apply').tap()
  await expect(played).toBeVisible()
  // The first message has to be gone before the next try, or it could be taken for news about the
  // second one.
  await expect(played).toBeHidden()
  // With a delay of one second the failure comes when the user is already back at the list of
  // devices. The message must find them there and name the strip.
  Object.assign(garden.switches, { outcome: 'failed', delayMs: 1_000 })
  await button('Apply').tap()
  await button('Back').tap()
  await expect(page.getByRole('heading', { name: 'Devices' })).toBeVisible()
  await expect(text(/“Patio strip” didn't respond/)).toBeVisible()
})

/** What nobody has painted. */
const dark = { color: { brightness: 0 } }

test('segments are painted one by one, and the strip nearby shows them', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  // Without the exact match, "Segment 2" would also fit Segment 20 and its neighbours.
  const segment = (number: number) => page.getByRole('button', { name: `Segment ${number}`, exact: true })
  const preset = (name: string) => page.getByRole('radio', { name }).filter({ visible: true })
  garden.bindStripNearby()
  await garden.openAs('owner')
  await page.getByText('Hedge strip').first().tap()
  await expect(page.getByRole('img', { name: /Bluetooth/ })).toBeVisible()
  await button('Customize').tap()
  await button(/^Segments/).tap()

  await segment(2).tap()
  await preset('Coral').tap()
  // The second tap takes segment 2 out of the selection. Lake blue then reaches segment 5 alone,
  // and segment 2 keeps its coral.
  await segment(2).tap()
  await segment(5).tap()
  await preset('Lake blue').tap()
  await button('Apply to strip').tap()
  await expect(text(/^Device executed/)).toBeVisible()
  const shown = await garden.devices(({ strip }) => strip.state)
  // The strip counts from 0, so segments 2 and 5 start at 1 and 4. Between and around them lie
  // dark stretches: five ranges in all, and the order matters in this comparison.
  const ranges = [dark, { start: 1 }, dark, { start: 4 }, dark]
  expect(shown).toMatchObject({ isOn: true, show: { kind: 'static', ranges } })
})

test('without a network a painting is played once the strip is connected again', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  garden.bindStripNearby()
  await garden.openAs('owner')
  await page.getByText('Hedge strip').first().tap()
  await expect(page.getByRole('img', { name: /Bluetooth/ })).toBeVisible()
  // The requests are dropped only after the strip is connected by Bluetooth, so the painting can
  // get to it by that way alone.
  garden.switches.faults.set('*', 'dropped')
  await button('Customize').tap()
  await button(/^Segments/).tap()
  await page.getByRole('button', { name: 'Segment 2', exact: true }).tap()
  await page.getByRole('radio', { name: 'Coral' }).filter({ visible: true }).tap()

  // With the link gone as well, neither way to the strip is left. The painting must survive that:
  // after connecting again it is applied without being painted anew.
  await garden.devices(({ strip }) => strip.loseLink())
  await expect(text('Connect the strip to apply this effect')).toBeVisible()
  await expect(button('Apply to strip')).toBeDisabled()
  await button('Connect strip').tap()
  await button('Apply to strip').tap()
  await expect(text(/^Device executed/)).toBeVisible()
  const shown = await garden.devices(({ strip }) => strip.state.show)
  expect(shown).toMatchObject({ kind: 'static', ranges: [dark, { start: 1 }, dark] })
})

test('a painting keeps its colours when it is dimmed, and isn’t left behind unasked', async ({
  page,
  garden,
}) => {
  const { button, field, heading, text, sheetButton } = onScreen(page)
  const preset = (name: string) => page.getByRole('radio', { name }).filter({ visible: true })
  // Flattens the assignments of all saved effects into one list. It stands for a single painting
  // only because this test saves no more than one.
  const segments = () =>
    garden.world.effects.flatMap(({ content }) => (content as StripSegmentDesign).assignments)
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('New effect').tap()
  await page.getByRole('tab', { name: 'Segments' }).tap()
  await button('First half').tap()
  // Selecting segments must not pretend that they have a colour already. That is why saving at
  // this point asks for one.
  await expect(preset('Warm gold')).not.toBeChecked()
  await button('Save').tap()
  await expect(text('Choose a color for the segments first')).toBeVisible()

  await preset('Violet').tap()
  // Leaving by another tab and leaving by Back both have to ask. Each time the user stays, and the
  // violet must still be there to be saved afterwards.
  for (const wayOut of [page.getByRole('tab', { name: 'DIY' }), button('Back')]) {
    await wayOut.tap()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Keep editing' }).tap()
  }
  await button('Save').tap()
  await field('Effect name').fill('Violets')
  await sheetButton('Save effect').tap()
  await expect(heading('Edit effect')).toBeVisible()

  await button('Back').tap()
  await text('Violets').tap()
  await button('First half').tap()
  await expect(preset('Violet')).toBeChecked()
  await page.getByRole('slider', { name: 'Selected segment brightness' }).press('PageDown')
  await button('Save').tap()
  await expect.poll(() => garden.world.effects).toMatchObject([{ name: 'Violets', revision: 2 }])
  expect(segments()).toHaveLength(30)
  // Dimming changes relativeBrightness and leaves the violet's rgb as it was, so the preset can
  // still be recognised. Half the strip is 30 segments counted from 0, hence the last index is 29.
  expect(segments().at(-1)).toEqual({ index: 29, rgb: [119, 81, 216], relativeBrightness: 230 })
})

test('a change asks before another kind of effect replaces it, also while it is still being drawn', async ({
  page,
  garden,
}) => {
  const { button } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('New effect').tap()
  // The slider is fetched as a handle so that it can be handed into the page together with the
  // tab.
  const speed = await page.getByRole('slider', { name: 'Move speed' }).elementHandle()
  // Both events are sent within one call, so the tab is clicked before the page gets a chance to
  // draw the new speed. Two separate calls would leave time for drawing, and the case in question
  // would never occur.
  await page.getByRole('tab', { name: 'Segments' }).evaluate((tab: HTMLElement, slider) => {
    slider?.dispatchEvent(new KeyboardEvent('keydown', { key: 'PageUp', bubbles: true }))
    tab.click()
  }, speed)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Keep editing' }).tap()
  await expect(page.getByRole('slider', { name: 'Move speed' })).toBeVisible()
})

test('a strip of another length says why it can’t show a painting', async ({ page, garden }) => {
  const { button, field, text, sheetButton } = onScreen(page)
  // This strip has another length than the patio's, for which the effect is made. It is bound
  // before the garden is opened, so it is among the devices from the start.
  garden.bindStripNearby()
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('New effect').tap()
  await page.getByRole('tab', { name: 'Segments' }).tap()
  await button('All').tap()
  await page.getByRole('radio', { name: 'Coral' }).filter({ visible: true }).tap()
  await button('Save').tap()
  await field('Effect name').fill('Sixty')
  await sheetButton('Save effect').tap()
  await expect(text('Effect saved')).toBeVisible()
  // Once from the editor to the saved effects, and once more to the devices.
  await button('Back').tap()
  await button('Back').tap()

  await page.getByText('Hedge strip').first().tap()
  await expect(page.getByRole('img', { name: /Bluetooth/ })).toBeVisible()
  await page.getByRole('tab', { name: 'My effects' }).filter({ visible: true }).tap()
  await expect(text('Made for a strip of a different length')).toBeVisible()
  await text('Sixty').tap()
  // The reason is given in the list and again in the opened effect, where the button has to stay
  // disabled.
  await expect(button('Apply to strip')).toBeDisabled()
  await expect(text('Made for a strip of a different length')).toBeVisible()
})

test('a copy of what a strip plays says that it has more effects than are shown', async ({
  page,
  garden,
}) => {
  const { button, text, sheetButton } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('New effect').tap()
  await page.getByRole('tab', { name: 'Mixed' }).tap()
  // The mix holds a unit already, so with Lava the strip gets an effect of several units.
  await button('Add unit').tap()
  await sheetButton('Lava').tap()
  await button('Apply to strip').tap()
  await expect(text(/^Device executed/)).toBeVisible()
  await button('Back').tap()
  // The draft is thrown away but the strip goes on playing it. The copy can therefore come only
  // from what is read back from the strip.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).tap()
  await button('Read current device recipe').tap()
  // The button on the page and the one in the sheet bear the same name; the sheet's is the one
  // that starts the reading.
  await sheetButton('Read current device recipe').tap()
  await sheetButton('Save recipe copy').tap()
  await expect(text(/^This effect has several units/)).toBeVisible()
})

test('on a small phone a long doodle leaves room to scroll beside it', async ({ page, garden }) => {
  const { button } = onScreen(page)
  await page.setViewportSize({ width: 375, height: 667 })
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('New effect').tap()
  await page.getByRole('tab', { name: 'Doodle' }).tap()
  const segment = page.getByRole('button', { name: 'Segment 26', exact: true })
  await segment.scrollIntoViewIfNeeded()
  const place = await segment.boundingBox()
  if (!place) throw new Error('the strip is hidden')

  // The finger goes down 22 pixels from the right edge, at the height of segment 26, and moves 150
  // pixels up. More than 80 of them must arrive as scrolling, as a browser may use up the
  // beginning of a movement before it scrolls.
  await swipe(page, { x: 375 - 22, y: place.y }, -150)
  await expect.poll(async () => (await segment.boundingBox())?.y).toBeLessThan(place.y - 80)
  const painted = page.getByRole('button', { name: /^Segment/, pressed: true })
  await expect(painted).toHaveCount(0)

  await button('Clear').scrollIntoViewIfNeeded()
  const first = await page.getByRole('button', { name: 'Segment 2', exact: true }).boundingBox()
  // The same gesture on the strip itself, starting 5 pixels below the top of segment 2, must paint
  // and not scroll.
  await swipe(page, { x: first?.x ?? 0, y: (first?.y ?? 0) + 5 }, 90)
  await expect(painted).not.toHaveCount(0)
  // A single Undo takes back the whole stroke, however many segments it touched.
  await button('Undo').click()
  await expect(painted).toHaveCount(0)
})

test('an effect that can’t be applied says what to do: paint first, or look after the strip', async ({
  page,
  garden,
}) => {
  const { button, field, text, sheetButton } = onScreen(page)
  const silence = text("“Patio strip” didn't respond. Check its power and connection, then try again.")
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('New effect').tap()
  await page.getByRole('tab', { name: 'Doodle' }).tap()
  // An empty doodle can't be applied, but a tap must still say why instead of doing nothing.
  await tapGrey(button('Apply to strip'))
  await expect(text('Paint on the strip first')).toBeVisible()

  garden.switches.offlineDeviceIds.add(seeded.stripIds[0])
  await page.getByRole('tab', { name: 'DIY' }).tap()
  await button('Apply to strip').tap()
  await expect(silence).toBeVisible()
  await button('Save').tap()
  await field('Effect name').fill('Pond')
  await sheetButton('Save effect').tap()
  // The message has to disappear before the effect is applied from the list. Otherwise the last
  // check could be satisfied by the old message.
  await expect(silence).toHaveCount(0)
  await button('Back').tap()
  await button('Apply').tap()
  await expect(silence).toBeVisible()
})

test('units and colours stay until somebody means to remove them, and the keyboard keeps its place', async ({
  page,
  garden,
}) => {
  const { button, sheetButton, text } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('New effect').tap()
  // An effect with a single colour was only tried.
  for (const [effect, colors] of [
    ['Single color flow', 1],
    ['Multiple waves', 7],
  ] as const) {
    await button(/^Choose effect/).tap()
    await sheetButton(effect).tap()
    // The effect with one colour must not cut down the sequence for good: the one chosen after it
    // has seven again.
    await expect(text(`Color sequence · ${colors}/8`)).toBeVisible()
    // A sheet on its way out could still catch the next tap.
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }

  await page.getByRole('tab', { name: 'Mixed' }).tap()
  for (const effect of ['Ocean wave', 'Lava']) {
    await button('Add unit').tap()
    await sheetButton(effect).tap()
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }
  const choose = async (effect: string) => {
    await button(/^Choose effect/).tap()
    await sheetButton(effect).tap()
    await expect(page.getByRole('dialog')).toHaveCount(0)
  }
  // The unit that tries the single colour is left for another one, opened again and moved to
  // second place before it gets an effect with many colours. Its seven colours must return all the
  // same, so what is remembered has to belong to the unit and not to its position.
  await button(/^Edit effect 1/).tap()
  await choose('Single color flow')
  await button(/^Edit effect 2/).tap()
  await choose('Lava')
  await button(/^Edit effect 1/).tap()
  await button('Move unit down').tap()
  await choose('Multiple waves')
  await expect(text('Color sequence · 7/8')).toBeVisible()
  await button('Move unit up').tap()

  await button(/^Edit effect 3/).tap()
  // Pressed with the keyboard, since the focus is what counts here. The third unit becomes the
  // second, and its button must keep the focus although the unit has moved.
  await button('Move unit up').press('Enter')
  await expect(button('Move unit up')).toBeFocused()
  await button('Remove unit').press('Enter')
  await expect(button('Remove unit')).toBeFocused()
  await button('Color sequence · Delete').press('Enter')
  // The button for colour 7 vanishes together with its colour, so the focus goes to the last one
  // left, number 6.
  await button('Delete color 7').press('Enter')
  await expect(button('Delete color 6')).toBeFocused()

  // Simple has no place for several units, so the change has to be confirmed. After Cancel the two
  // units left from three must both be there.
  await page.getByRole('tab', { name: 'Simple' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).tap()
  await expect(page.getByText('Units · 2')).toBeVisible()
})

test('of hundreds of effects only those near the screen are drawn, down to the last', async ({
  page,
  garden,
}) => {
  const { text } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await saveNewEffect(page, 'Effect 1')
  await expect(text('Effect saved')).toBeVisible()
  // The saved record serves as the pattern for the other 299, which differ from it only in id and
  // name.
  const [first] = garden.world.effects as [StripEffectRecord]
  for (let number = 2; number <= 300; number++) {
    garden.world.effects.push({ ...first, id: crypto.randomUUID(), name: `Effect ${number}` })
  }
  // The sheet that has just closed may still take its step back in the browser's history, which ends a reload.
  await expect(() => page.reload()).toPass()
  await openMyEffects(page)
  await expect(text('Effects: 300')).toBeVisible()
  const drawn = page.getByRole('button', { name: 'Delete effect' })
  // Counting doesn't wait, so the list has to be on the screen before its buttons are counted.
  await expect(drawn.first()).toBeVisible()
  expect(await drawn.count()).toBeLessThan(60)

  // The wheel turns whatever lies under the pointer, so the pointer is put over the list first.
  await page.mouse.move(195, 600)
  await page.mouse.wheel(0, 6_000)
  await expect(text('Effect 100')).toBeInViewport()
  // Scrolls another 3,000 pixels and looks for 200 ms, again and again until the last effect is in
  // view. No distance has to be known in advance.
  await expect(async () => {
    await page.mouse.wheel(0, 3_000)
    await expect(text('Effect 300')).toBeInViewport({ timeout: 200 })
  }).toPass()
  // The rows passed on the way must have been taken out again, or the number would have grown with
  // the scrolling.
  expect(await drawn.count()).toBeLessThan(60)
})

test('a strip that plays no effect says so when it is asked for its recipe', async ({ page, garden }) => {
  const { button, text, sheetButton } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('Read current device recipe').tap()
  await sheetButton('Read current device recipe').tap()
  await expect(text("The strip isn't playing an effect now.")).toBeVisible()
})

/** With a real finger: the browser scrolls if it may. */
async function swipe(page: Page, from: { x: number; y: number }, down: number) {
  // Raw touch input goes through Chromium's DevTools protocol, so the browser itself decides
  // between scrolling and handing the movement to the page. Events dispatched by a script would
  // never scroll.
  const devtools = await page.context().newCDPSession(page)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints })
  await send('touchStart', [from])
  // Ten small moves instead of one jump: with -150 the finger goes up 15 pixels at a time and ends
  // exactly 150 above its start.
  for (let step = 1; step <= 10; step++)
    await send('touchMove', [{ ...from, y: from.y + (down * step) / 10 }])
  // No finger is left on the screen, so the list of touch points is empty.
  await send('touchEnd', [])
}

/** A long press lifts the first colour. */
async function swapFirstColors(page: Page) {
  const color = (number: number) => page.getByRole('radio', { name: `Edit color ${number}`, exact: true })
  const widthOf = async (number: number) => (await color(number).boundingBox())?.width
  const width = await widthOf(1)
  await color(1).hover()
  await page.mouse.down()
  // A lifted colour grows wider. Waiting for that sign replaces a fixed time for the long press; a
  // move made earlier would not carry the colour along.
  await expect.poll(() => widthOf(1)).toBeGreaterThan(width ?? 0)
  // Measured after the lift, because the wider first colour may have shifted the second. The move
  // in four steps gives the page movements to follow on the way.
  const place = await color(2).boundingBox()
  if (place) await page.mouse.move(place.x + place.width / 2, place.y + place.height / 2, { steps: 4 })
  await page.mouse.up()
}
