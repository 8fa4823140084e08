import type { Page } from '@playwright/test'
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
  await button('Create effect').tap()

  await button(/^Choose effect/).tap()
  await sheetButton('Ocean wave').tap()
  await button('Add color').tap()
  await expect(text('Color sequence · 8/8')).toBeVisible()
  await page.getByRole('dialog').getByRole('radio', { name: /Violet/ }).tap()
  await sheetButton('Close sheet').tap()
  await button('Save').tap()
  await field('Effect name').fill('Pond at midnight')
  await sheetButton('Save effect').tap()
  await expect(text('Effect saved')).toBeVisible()
  await button('Apply to strip').tap()
  await expect(text(/^Device executed/)).toBeVisible()
  expect(garden.world.commands.at(-1)).toMatchObject({ isCarriedOut: true })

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
  await sheetButton('Delete').tap()
  await expect(text('No effects yet')).toBeVisible()
  expect(garden.world.effects).toEqual([])
})

test('an effect whose save got no answer is there once after the second try', async ({ page, garden }) => {
  const { button, field, text, sheetButton } = onScreen(page)
  await garden.openAs('owner')
  await openMyEffects(page)
  await button('Create effect').tap()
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
