import { seeded } from '../../dev/cloud/seed'
import { expect, test } from './garden'
import { dragTo, onScreen } from './on-screen'

const fenceStrip = seeded.stripIds[1]

test('a strip is switched over Bluetooth, and through the cloud once the radio is gone', async ({
  page,
  garden,
}) => {
  const screen = onScreen(page)
  const patio = garden.bringPatioStripNearby()
  patio.state.on = false

  await garden.openAs('owner')
  await screen.text('Patio strip').tap()
  await screen.button('Back').waitFor()
  await page.getByLabel('Bluetooth', { exact: true }).filter({ visible: true }).waitFor()
  await screen.button('Back').tap()

  const isLit = () => garden.devices(({ strip }) => strip.state.isOn)
  const wasLit = await isLit()
  await screen.button(/^Patio strip, turn/).tap()
  await expect.poll(isLit).toBe(!wasLit)
  expect(patio.state.on).toBe(false)
  await expect(screen.button(/^Patio strip, turn/)).toHaveAttribute('aria-busy', 'false')

  await garden.devices(({ radio }) => radio.setState('PoweredOff'))
  // What the strip would have told the cloud by now.
  patio.state.on = !wasLit
  await screen.button(/^Patio strip, turn/).tap()
  await expect.poll(() => patio.state.on).toBe(wasLit)
})

test('a scene gets its star and is run from the home tab', async ({ page, garden }) => {
  const screen = onScreen(page)
  await garden.openAs('owner')
  await screen.tab('Scenes').tap()
  await screen.text('Groups · 2').waitFor()
  await screen.tab('Scenes').first().tap()
  await screen.button('Remove Dinner outside from favorites').tap()
  await screen.tab('Home').tap()
  await expect(screen.button('Run Evening welcome')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Run Dinner outside' })).toHaveCount(0)

  await screen.tab('Scenes').last().tap()
  await screen.button('Add Dinner outside to favorites').tap()
  await screen.tab('Home').tap()
  await screen.button('Run Dinner outside').tap()
  await expect(screen.text('Scene executed')).toBeVisible()
  await expect(screen.button('Patio strip, turn off')).toBeVisible()
})

test('whoever comes back to the home tab sees what another phone has changed', async ({ page, garden }) => {
  const screen = onScreen(page)
  await garden.openAs('owner')
  await screen.button('Fence strip, turn on').waitFor()
  await screen.button('Run Dinner outside').waitFor()
  await screen.tab('Me').tap()
  await expect(screen.button('Garden management')).toBeVisible()

  const { devices, scenes } = garden.world
  const fence = devices.find(({ binding }) => binding?.deviceId === fenceStrip)
  if (fence?.kind === 'light-strip') fence.state.on = true
  garden.bindStripNearby()
  scenes.splice(
    scenes.findIndex(({ name }) => name === 'Dinner outside'),
    1,
  )
  await screen.tab('Home').tap()
  await expect(screen.button('Fence strip, turn off')).toBeVisible()
  await expect(screen.text('Hedge strip')).toBeVisible()
  await expect(screen.text('Dinner outside')).toHaveCount(0)
})

test('a group of which one light is out of reach stands among the updates', async ({ page, garden }) => {
  const screen = onScreen(page)
  await garden.openAs('owner')
  await screen.button('Toggle Fence and pool').waitFor()
  garden.switches.offlineDeviceIds.add(fenceStrip)
  await screen.button('Toggle Fence and pool').tap()
  await expect(screen.text('Some actions are incomplete')).toBeVisible()

  await screen.button(/View execution status.*Devices to check: 1/).tap()
  const sheet = page.getByRole('dialog')
  await expect(sheet.getByText('Fence strip')).toBeVisible()
  await expect(sheet.getByText('On · Failed or not sent')).toBeVisible()
})

test('lamps that take a second to answer leave nothing open', async ({ page, garden }) => {
  const screen = onScreen(page)
  await garden.openAs('owner')
  garden.switches.delayMs = 1_000
  await screen.button('Toggle Pool lamps').tap()
  await expect(screen.text('Group executed')).toBeVisible()
  await expect(screen.button(/View execution status/)).toHaveCount(0)
})

test('a guest sees everything and switches nothing', async ({ page, garden }) => {
  const screen = onScreen(page)
  await garden.openAs('guest')
  const before = JSON.stringify(garden.world.devices)
  await expect(screen.text("You're a guest here")).toBeVisible()
  await screen.button('Patio strip, turn off').tap()
  await expect(screen.text('Guests can view only')).toBeVisible()
  await expect(screen.button('Run Evening welcome')).toBeDisabled()
  await expect(screen.button('Toggle Fence and pool')).toBeDisabled()
  await expect(screen.button('Pool lights, turn off')).toBeDisabled()
  await expect(screen.button('Add device')).toHaveCount(0)

  await screen.tab('Scenes').tap()
  await screen.text('Groups · 2').waitFor()
  await expect(screen.button(/^Fence and pool · Turn on/)).toBeDisabled()
  await expect(screen.button('Create')).toHaveCount(0)
  expect(JSON.stringify(garden.world.devices)).toBe(before)
})

test('a command that fails says so, and the button goes back', async ({ page, garden }) => {
  const screen = onScreen(page)
  garden.switches.outcome = 'failed'
  await garden.openAs('owner')
  await screen.button('Fence strip, turn on').tap()
  await expect(page.getByText(/^“Fence strip” didn't respond/)).toBeVisible()
  await expect(screen.button('Fence strip, turn on')).toBeEnabled()
})

test('lights tapped in a row all obey, and the last tap of each counts', async ({ page, garden }) => {
  const screen = onScreen(page)
  const isOn = () =>
    ['Patio strip', 'Fence strip', 'Pool wall'].map((name) => {
      const device = garden.world.devices.find(({ binding }) => binding?.name === name)
      return device?.kind === 'light-strip' && device.state.on
    })
  await garden.openAs('owner')
  await screen.button('Patio strip, turn off').waitFor()
  const before = isOn()
  garden.switches.delayMs = 1_000
  await screen.button('Patio strip, turn off').tap()
  await screen.button(/^Fence strip, turn/).tap()
  await screen.button(/^Pool wall, turn/).tap()
  await screen.button('Patio strip, turn on').tap()
  await screen.button('Patio strip, turn off').tap()
  await expect(screen.button('Patio strip, turn on')).toHaveAttribute('aria-busy', 'true')
  await expect.poll(isOn).toEqual(before.map((wasOn) => !wasOn))
  await expect(screen.button('Patio strip, turn on')).toHaveAttribute('aria-busy', 'false')
})

test('a controller that is switched off and on again in one go ends on', async ({ page, garden }) => {
  const screen = onScreen(page)
  const controller = garden.world.devices.find(({ binding }) => binding?.deviceId === seeded.controllerId)
  await garden.openAs('owner')
  await screen.button('Pool lights, turn off').waitFor()
  garden.switches.delayMs = 1_000
  // The second press comes while the first is on its way.
  let answer = () => {}
  const arePressed = new Promise<void>((resolve) => {
    answer = resolve
  })
  await page.route(/controller-command-v1/, async (route) => {
    await arePressed
    await route.fallback()
  })
  await screen.button('Pool lights, turn off').tap()
  await screen.button('Pool lights, turn on').tap()
  answer()
  await expect(screen.button('Pool lights, turn off')).toHaveAttribute('aria-busy', 'true')
  await expect.poll(() => controller?.state).toEqual({ '1': true, '2': true, '3': true })
  await expect(screen.button('Pool lights, turn off')).toBeEnabled()
})

test('a controller without power is switched where somebody waits for it, once it has power again', async ({
  page,
  garden,
}) => {
  const { button } = onScreen(page)
  garden.switches.offlineDeviceIds.add(seeded.controllerId)
  await garden.openAs('owner')
  await expect(button('Pool lights, turn off')).toBeDisabled()
  garden.switches.offlineDeviceIds.clear()
  await expect(button('Pool lights, turn off')).toBeEnabled({ timeout: 15_000 })
  await expect(button('Toggle Pool lamps')).toBeEnabled()
})

test('whoever taps a light after the session is over is asked to sign in again', async ({ page, garden }) => {
  const screen = onScreen(page)
  const alert = page.getByRole('alertdialog')
  await garden.openAs('owner')
  for (const service of ['light-command-v1', 'controller-command-v1']) {
    garden.switches.faults.set(service, 'token-expired')
  }
  for (const name of ['Patio strip', 'Pool lights']) {
    await screen.button(`${name}, turn off`).tap()
    await expect(alert.getByRole('button', { name: 'Sign in again' })).toBeVisible()
    await alert.getByRole('button', { name: 'Cancel' }).tap()
    await expect(alert).toHaveCount(0)
  }
})

test('a tap without a network changes nothing later on', async ({ page, garden }) => {
  const screen = onScreen(page)
  const fence = garden.world.devices.find(({ binding }) => binding?.deviceId === fenceStrip)
  if (fence?.kind !== 'light-strip') throw new Error('the garden lacks a strip')
  fence.state.on = true
  await garden.openAs('owner')
  await screen.button('Fence strip, turn off').waitFor()
  garden.switches.faults.set('*', 'dropped')
  for (const _ of ['first', 'second']) {
    await screen.button('Fence strip, turn off').tap()
    await expect(screen.text(/^“Fence strip” wasn't found nearby/).first()).toBeVisible()
    await expect(screen.button('Fence strip, turn off')).toHaveAttribute('aria-busy', 'false')
  }

  garden.switches.faults.clear()
  await screen.text('Fence strip').first().tap()
  const brightness = page.getByRole('slider', { name: 'Brightness' }).filter({ visible: true })
  await expect(brightness).toBeEnabled()
  await dragTo(brightness, 0.7)
  await expect.poll(() => fence.state.level).toBeGreaterThan(150)
  expect(fence.state.on).toBe(true)
  await expect(screen.button('Fence strip, turn off')).toBeVisible()
})

test('a scene is made, changed after a lost answer, and stored once', async ({ page, garden }) => {
  const screen = onScreen(page)
  await garden.openAs('owner')
  await screen.tab('Scenes').tap()
  await screen.button('Create').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'New scene' }).tap()
  await screen.field('Scene name').fill('Barbecue')
  await screen.button('Add action').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Pool wall' }).tap()
  await screen.button('Save action').tap()
  garden.switches.faults.set('app-scenes-v1', 'answer-lost')
  await screen.button('Save scene').tap()
  await expect(screen.button('Save scene')).toBeEnabled()
  garden.switches.faults.clear()

  await screen.field('Scene name').fill('Barbecue by the pool')
  await screen.button('Save scene').tap()
  await expect(screen.text('Scene saved')).toBeVisible()
  const names = garden.world.scenes.map(({ name }) => name).filter((name) => name.startsWith('Barbecue'))
  expect(names).toEqual(['Barbecue by the pool'])
})
