/*
 * Checks that adding a device without a camera says so, and that a serial number typed by hand
 * still finds the device.
 */
import { expect, test } from './garden'
import { onScreen } from './on-screen'

test('a computer without a camera isn’t told to allow it, and takes the number by hand', async ({
  page,
  garden,
}) => {
  const { button, field, text } = onScreen(page)
  await garden.openAs('owner')
  await button('Add device').first().tap()
  await button('Scan to add device').tap()
  await expect(text('No camera found')).toBeVisible()
  await field('Device SN').fill('BOX-0002')
  await button('Find device').tap()
  await expect(text(/SN BOX-0002/)).toBeVisible()
})
