import { seeded } from '../../dev/cloud/seed'
import { expect, test } from './garden'
import { onScreen } from './on-screen'

const [patioStrip] = seeded.stripIds

test('a guest sees the schedules and changes nothing', async ({ page, garden }) => {
  const screen = onScreen(page)
  await garden.openAs('guest')
  await screen.tab('Automation').tap()
  await page.getByRole('switch', { name: 'Pool in the evening' }).tap()
  await expect(screen.text('Guests can view only')).toBeVisible()
  await expect(page.getByRole('switch', { name: 'Pool in the evening' })).toBeChecked()
  await expect(screen.button('Create automation')).toHaveCount(0)
})

test('devices that missed their schedules get them again, all at once', async ({ page, garden }) => {
  const screen = onScreen(page)
  const strip = garden.world.stripSchedules[patioStrip]
  const controller = garden.world.controllers[seeded.controllerId]
  if (!strip || !controller) throw new Error('the garden has no schedules')
  strip.delivery = { settlesAt: 0, outcome: 'failed' }
  controller.schedulesDelivery = { settlesAt: 0, outcome: 'failed' }

  await garden.openAs('owner')
  await screen.tab('Automation').tap()
  await screen.button('Devices needing attention: 2, view device updates').tap()
  await screen.sheetButton('Retry failed devices (2)').tap()
  await expect(screen.text('Device updates confirmed')).toBeVisible()
  expect([strip.delivery.outcome, controller.schedulesDelivery.outcome]).toEqual(['succeeded', 'succeeded'])
  await screen.sheetButton('Close').tap()
  await expect(screen.text('Device update unconfirmed')).toHaveCount(0)
})
