// In a browser at a desk.

import type { Locator } from '@playwright/test'
import { expect, test } from './garden'
import { onScreen } from './on-screen'

test.use({ viewport: { width: 1280, height: 800 } })

test('the browser’s Back takes one step in the app, and leaves only from its first page', async ({
  page,
  garden,
}) => {
  const { button, heading, sheetButton, tab } = onScreen(page)
  // Gives the browser a page from before the app, so the last step back has somewhere to land that
  // can be recognised.
  await page.goto('data:text/html,before')
  await garden.openAs('owner')

  await tab('Automation').click()
  await button('Create automation').click()
  await sheetButton(/^Time/).waitFor()
  // An open sheet takes up one step of its own, so Back closes it and stays on the tab.
  await page.goBack()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(heading('Automation')).toBeVisible()

  // The editor goes nowhere before its open page is closed.
  await button('Create automation').click()
  await sheetButton(/^Time/).click()
  await button('Start by choosing a target').click()
  await expect(heading('Select device')).toBeVisible()
  // From here three steps back undo one layer each: the target page, the editor, then the tab
  // itself, which gives way to the first page.
  await page.goBack()
  await expect(heading('Create timer')).toBeVisible()
  await page.goBack()
  await expect(heading('Automation')).toBeVisible()
  await page.goBack()
  await expect(heading('Favorites')).toBeVisible()

  // Neither the app's own arrow nor a reload leaves anything to go back to.
  await tab('Me').click()
  await button(/^Settings/).click()
  await expect(heading('Settings')).toBeVisible()
  await button('Back').click()
  await expect(heading('Me')).toBeVisible()
  await button(/^Settings/).click()
  await expect(heading('Settings')).toBeVisible()
  // The reload starts again at the first page. The single step back after it has to leave the app,
  // so the settings opened twice may leave no entries behind.
  await page.reload()
  await expect(heading('Favorites')).toBeVisible()
  await page.goBack()
  expect(page.url()).toBe('data:text/html,before')
})

test('what lies sideways comes with the held button and with the wheel', async ({ page, garden }) => {
  const { button, heading, text } = onScreen(page)
  const { mouse } = page
  await garden.openAs('owner')
  // Matched exactly, so that a longer text containing these words isn't taken for the card.
  const fifth = page.getByText('Good night', { exact: true }).first()
  const first = text('Fence and pool').first()

  const place = await first.boundingBox()
  if (!place) throw new Error('no favourite is shown')
  // The card has to be out of sight first, or finding it in view later would prove nothing.
  await expect(fifth).not.toBeInViewport()
  // The wheel acts on what lies under the pointer, so the pointer has to rest on the row before it
  // turns.
  await mouse.move(place.x + 40, place.y + 10)
  await mouse.wheel(0, 100)
  await expect(fifth).toBeInViewport({ ratio: 1 })
  await mouse.wheel(0, -100)
  await expect(first).toBeInViewport({ ratio: 1 })
  // The row has to be back at its start, so that the drag below is what brings the fifth card in.
  await expect(fifth).not.toBeInViewport()

  // A card that is dragged isn't pressed.
  await mouse.down()
  // From 40 to the right of the card's edge to 60 to the left of it is 100 pixels, as far as the
  // wheel was turned. The steps send moves in between, as a hand would.
  await mouse.move(place.x - 60, place.y + 10, { steps: 5 })
  await mouse.up()
  await expect(fifth).toBeInViewport({ ratio: 1 })
  await expect(heading('Favorites')).toBeVisible()

  await text('Pool lights').first().click()
  const third = button('Zone 3 · Turn off')
  // With a ratio of 1 this holds even if part of the zone shows already; it only may not be in
  // view as a whole.
  await expect(third).not.toBeInViewport({ ratio: 1 })
  const second = await text('Zone 2').first().boundingBox()
  if (!second) throw new Error('no zone is shown')
  await mouse.move(second.x, second.y)
  await mouse.down()
  await mouse.move(second.x - 150, second.y, { steps: 5 })
  await mouse.up()
  await expect(third).toBeInViewport({ ratio: 1 })
})

test('a time is set by dragging its wheels', async ({ page, garden }) => {
  const { button, sheetButton, tab } = onScreen(page)
  await garden.openAs('owner')
  await tab('Automation').click()
  await button('Create automation').click()
  await sheetButton(/^Time/).click()
  await button('Start by choosing a target').click()
  await page.getByRole('radio', { name: /^Fence strip/ }).click()
  await button('Done').click()
  await button(/^Edit Off time/).click()
  const seven = button('Run time hours 07')
  await seven.click()
  await expect(seven).toHaveAttribute('aria-pressed', 'true')
  // It glides to the middle, where the minutes are already.
  const heightOf = async (item: Locator) => (await item.boundingBox())?.y ?? 0
  const minutes = page.getByRole('button', { name: /^Run time minutes/, pressed: true })
  // The chosen hour and the chosen minutes are level once the glide is over. The wait matters,
  // because the place measured next would be wrong while the wheel still moves.
  await expect.poll(async () => (await heightOf(seven)) - (await heightOf(minutes))).toBe(0)

  const place = await seven.boundingBox()
  if (!place) throw new Error('the wheel is hidden')
  const [x, y] = [place.x + place.width / 2, place.y + place.height / 2]
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Dragging up by two item heights brings up the item two further down, so 07 becomes 09.
  await page.mouse.move(x, y - 2 * place.height, { steps: 8 })
  await page.mouse.up()
  await expect(button('Run time hours 09')).toHaveAttribute('aria-pressed', 'true')
})
