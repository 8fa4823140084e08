import type { Page } from '@playwright/test'
import type { StripBuiltInUnit, StripEffectRecord, StripRecipeDesign } from '../../src/domain'
import { expect, test } from './garden'
import { onScreen } from './on-screen'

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
  await expect(text('Color sequence · 8/8')).toBeVisible()
  await page
    .getByRole('dialog')
    .getByRole('radio', { name: /Violet/ })
    .tap()
  await page.keyboard.press('Escape')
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
  garden.switches.faults.set('light-effects-v1', 'answer-lost')
  await button('Save').tap()
  await field('Effect name').fill('Evening')
  await sheetButton('Save effect').tap()
  await expect(button('Retry original save')).toBeEnabled()
  await expect(button(/^Choose effect/)).toBeDisabled()

  garden.switches.faults.clear()
  await button('Retry original save').tap()
  await expect(text('Effect saved')).toBeVisible()
  await expect(button(/^Choose effect/)).toBeEnabled()
  expect(garden.world.effects).toMatchObject([{ name: 'Evening', revision: 1 }])
})

test('segments are painted one by one, and the strip nearby shows them', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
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
  await segment(2).tap()
  await segment(5).tap()
  await preset('Lake blue').tap()
  await button('Apply to strip').tap()
  await expect(text(/^Device executed/)).toBeVisible()
  const shown = await garden.devices(({ strip }) => strip.state)
  expect(shown).toMatchObject({ isOn: true, show: { kind: 'static', ranges: [{ start: 1 }, { start: 4 }] } })
})

/** A long press lifts the first colour. */
async function swapFirstColors(page: Page) {
  const color = (number: number) => page.getByRole('radio', { name: `Edit color ${number}`, exact: true })
  await color(1).hover()
  await page.mouse.down()
  await page.waitForTimeout(400)
  const place = await color(2).boundingBox()
  if (place) await page.mouse.move(place.x + place.width / 2, place.y + place.height / 2, { steps: 4 })
  await page.mouse.up()
}
