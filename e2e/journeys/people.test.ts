// Days of people who each need something else of the app.

import { randomUUID } from 'node:crypto'
import type { Page } from '@playwright/test'
import { seeded } from '../../dev/cloud/seed'
import type { World } from '../../dev/cloud/world'
import { enlargeText } from '../showroom/enlarge-text'
import { expect, test } from './garden'
import { onScreen } from './on-screen'

/**
 * The order counts: the patio strip comes first among the seeded ids, the fence strip second.
 */
const [patioStrip, fenceStrip] = seeded.stripIds

test('a family opens the app at dusk, taps once, and sees the garden lit', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  await garden.openAs('member')
  // Lets the first visit finish loading, so that the reload stands for opening the app again,
  // already signed in.
  await button('Run Evening welcome').waitFor()
  await page.reload()
  await button('Run Evening welcome').tap()
  await expect(text('Scene executed')).toBeVisible()
  await expect(button('Fence strip, turn off')).toBeVisible()
  // The page's word isn't enough: the cloud's record of the fence strip must be on too.
  expect(findStrip(garden.world, fenceStrip).state.on).toBe(true)
})

test('two people change one scene at the same time, and nobody’s work is lost', async ({ page, garden }) => {
  const otherPage = await garden.openAnother('owner')
  await garden.openAs('member')
  const [mine, other] = [onScreen(page), onScreen(otherPage)]
  // Both open the scene before either saves, so the second save starts from an outdated scene.
  for (const { text } of [mine, other]) await text('Dinner outside').tap()
  await other.button('Add action').tap()
  await other.sheetButton(/^Pool wall/).tap()
  await other.sheetButton('Save action').tap()
  await other.field('Scene name').fill('Dinner by the pool')
  await other.button('Save scene').tap()
  await expect(other.text('Scene saved')).toBeVisible()

  await page.getByRole('radio', { name: 'Moonlight' }).tap()
  await mine.field('Scene name').fill('Late dinner')
  await mine.button('Save scene').tap()
  const question = page.getByRole('dialog')
  // Both changed the name, so the app has to ask; one's own version stands first.
  await expect(question.getByRole('radio')).toHaveText([/Late dinner/, /Dinner by the pool/])
  await question.getByRole('radio', { name: /Dinner by the pool/ }).tap()
  await mine.sheetButton('Save').tap()
  await expect(mine.text('Scene saved')).toBeVisible()
  const scene = garden.world.scenes.find(({ revision }) => revision === 3)
  // Name and third action come from the other person, the moon icon from this one. An empty object
  // matches any action, but the array must hold exactly three.
  expect(scene).toMatchObject({ name: 'Dinner by the pool', icon: '☾', actions: [{}, {}, { on: true }] })
})

test('an installer switches one of forty lights in one of three gardens', async ({ page, garden }) => {
  const { button } = onScreen(page)
  // The gardens must exist before the app is opened and loads them.
  equipCustomers(garden.world)
  await garden.openAs('installer')
  await button('Garden by the pool').tap()
  await page.getByRole('textbox', { name: 'Search gardens' }).fill('rosa')
  await page.getByRole('radio', { name: /Villa Rosa/ }).tap()

  await page.getByRole('radio', { name: 'Terrace' }).tap()
  await button('Light 37, turn on').tap()
  // Looks in all gardens, but counts just the lights made for this test, since a seeded strip may
  // be on by itself. The exact list then shows that no neighbour was switched along.
  const litNames = () =>
    garden.world.devices.flatMap(({ kind, state, binding }) =>
      kind === 'light-strip' && state.on && binding?.name.startsWith('Light ') ? [binding.name] : [],
    )
  await expect.poll(litNames).toEqual(['Light 37'])
})

test('without a network the light nearby obeys, and the others say what they lack', async ({
  page,
  garden,
}) => {
  const { button, text } = onScreen(page)
  garden.bringPatioStripNearby()
  await garden.openAs('owner')
  // Waits for the devices to load before the cloud is cut off; after that they could no longer be
  // fetched.
  await button('Fence strip, turn on').waitFor()
  garden.switches.faults.set('*', 'dropped')
  // Its own screen looks for a light nearby.
  await text('Patio strip').tap()
  await page.getByLabel('Bluetooth', { exact: true }).filter({ visible: true }).waitFor()
  await button('Back').tap()
  // Opens the app anew without the cloud: the favorites fail to load, yet the lights must still be
  // there to tap.
  await page.reload()
  await expect(text("Couldn't load favorites")).toBeVisible()

  const isLit = () => garden.devices(({ strip }) => strip.state.isOn)
  // Remembers the state first, so the check asks for a change and holds whichever way the light
  // began.
  const wasLit = await isLit()
  await button(/^Patio strip, turn/).tap()
  await expect.poll(isLit).toBe(!wasLit)
  // One thing is switched at a time.
  await expect(button(/^Patio strip, turn/)).toBeEnabled()
  await button('Fence strip, turn on').tap()
  // The fence strip has neither the cloud nor Bluetooth, and the message must name it.
  await expect(text(/^“Fence strip” wasn't found nearby/)).toBeVisible()
  await expect(button('Fence strip, turn on')).toBeEnabled()

  garden.switches.faults.clear()
  await button('Fence strip, turn on').tap()
  await expect(button('Fence strip, turn off')).toBeVisible()
})

test('with text twice as large, keys and spoken names are enough', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  // Has to be set before the page is opened, as the script runs at the start of a page load.
  await page.addInitScript(enlargeText, 2)
  await page.goto('/')
  // Signs in through the form instead of openAs, so that this part is done by keyboard as well.
  await walkTo(page, 'textbox', 'Email address')
  await page.keyboard.type(seeded.owner.email)
  await walkTo(page, 'textbox', 'Password')
  await page.keyboard.type('garden-2026')
  await page.keyboard.press('Enter')

  await walkTo(page, 'button', 'Run Evening welcome')
  await page.keyboard.press('Enter')
  await expect(text('Scene executed')).toBeVisible()
  await walkTo(page, 'button', 'Patio strip, turn off')
  await page.keyboard.press('Enter')
  await expect.poll(() => findStrip(garden.world, patioStrip).state.on).toBe(false)

  await walkTo(page, 'button', 'Add device')
  await page.keyboard.press('Enter')
  await walkTo(page, 'button', 'Back')
  await page.keyboard.press('Enter')
  // Coming back must put the focus on the button that led away, or a keyboard user would start
  // over from the top.
  await expect(button('Add device')).toBeFocused()

  await walkTo(page, 'tab', 'Automation')
  await page.keyboard.press('Enter')
  await walkTo(page, 'switch', /Lights out/)
  // Nothing stands beside the page, where larger text would push it.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390)
})

/** Presses the Tab key until that element has the focus. */
async function walkTo(page: Page, role: 'button' | 'textbox' | 'tab' | 'switch', name: string | RegExp) {
  // Several visible elements can bear the name; the last one is taken.
  const goal = page.getByRole(role, { name }).filter({ visible: true }).last()
  await goal.waitFor()
  // Looks before it presses, so an element that already has the focus costs no key. After 60
  // presses without success the test fails instead of going round forever.
  for (let steps = 0; steps < 60; steps++) {
    if (await goal.evaluate((element) => element === document.activeElement)) return
    await page.keyboard.press('Tab')
  }
  throw new Error(`The Tab key doesn't lead to "${name}"`)
}

function findStrip({ devices }: World, deviceId: string) {
  const strip = devices.find(({ binding }) => binding?.deviceId === deviceId)
  // Throws for a missing device and for another kind, so callers can read a strip's state
  // directly. They get the world's own object, not a copy.
  if (strip?.kind !== 'light-strip') throw new Error('The garden lacks a strip')
  return strip
}

/** Two more gardens, one of them with forty lights. */
function equipCustomers(world: World) {
  const [first] = world.yards
  // The pattern for the forty lights. It is off at the start, and so are its copies.
  const strip = findStrip(world, fenceStrip)
  if (!first) throw new Error('There is no garden')
  const [villaId, cafeId] = [randomUUID(), randomUUID()]
  // The installer is the one member of both new gardens; their other details are copied from the
  // first garden.
  const members = [{ accountId: seeded.installer.id, role: 'owner' as const, joinedAt: first.createdAt }]
  world.yards.push({ ...first, id: villaId, code: 'CV-2026-0002', name: 'Villa Rosa', members })
  world.yards.push({ ...first, id: cafeId, code: 'CV-2026-0003', name: 'Harbour café', members })

  // The place in the list becomes the sort order: Driveway 0, Terrace 1.
  const areas = ['Driveway', 'Terrace'].map((name, sort_order) => ({
    id: randomUUID(),
    yard_id: villaId,
    name,
    sort_order,
    created_at: first.createdAt,
    updated_at: first.createdAt,
  }))
  world.areas.push(...areas)
  // Lights 1 to 34 go to the driveway and 35 to 40 to the terrace, where the test finds number 37.
  // The deep clone matters: with a shallow copy all lights would share one state, and switching
  // one would switch them all. Padding keeps the address well formed, so 7 ends in 07.
  for (let number = 1; number <= 40; number++) {
    world.devices.push({
      ...structuredClone(strip),
      thingId: `thing-villa-${number}`,
      serialNumber: `VILLA-${number}`,
      macAddress: `d4:c1:38:f0:02:${String(number).padStart(2, '0')}`,
      binding: {
        deviceId: randomUUID(),
        bindingId: randomUUID(),
        yardId: villaId,
        areaId: areas[number > 34 ? 1 : 0]?.id ?? null,
        name: `Light ${number}`,
        isVisible: true,
        boundAt: first.createdAt,
        location: null,
      },
    })
  }
}
