/*
 * Follows the upkeep of a strip over Bluetooth: measuring its cut length, setting up Wi-Fi, and
 * installing firmware from a local file. Each test enters through openSettings, which leaves the
 * page in the settings of a connected strip. From there the tests break the link or change the
 * strip's state through garden.devices, and check both what the page offers next and what the
 * strip has kept.
 */
import type { Page } from '@playwright/test'
import { expect, type Garden, test } from './garden'
import { onScreen } from './on-screen'

/** In the settings of the strip in the hedge, which is connected. */
async function openSettings(page: Page, garden: Garden) {
  const { button, text } = onScreen(page)
  garden.bindStripNearby()
  await garden.openAs('owner')
  await text('Hedge strip').first().tap()
  // The settings are opened after the Bluetooth sign appears, so the tests begin with a working
  // link.
  await expect(page.getByRole('img', { name: 'Bluetooth' }).filter({ visible: true })).toBeVisible({
    timeout: 15_000,
  })
  await button('Light strip settings').tap()
}

test('a strip that was cut learns where it ends', async ({ page, garden }) => {
  const { button, field, text } = onScreen(page)
  const strip = () => garden.devices((devices) => devices.strip.state)
  await openSettings(page, garden)
  await button(/^Strip Length/).tap()
  await expect(text('50 units · 5 m').first()).toBeVisible()
  await page.setViewportSize({ width: 320, height: 640 })
  const longer = await button('Add one cut unit').boundingBox()
  // On a page 320 wide the button's right edge must stay left of 292. A button without a box
  // yields null, which fails the comparison too.
  expect(longer && longer.x + longer.width).toBeLessThan(320 - 18 - 10)

  // What isn't a digit is dropped, so '4x2' becomes 42.
  await field('Cut units').fill('4x2')
  await expect(field('Cut units')).toHaveValue('42')
  await button('Preview end position').tap()
  await expect(text('Is the breathing light at the actual end of the strip?')).toBeVisible()
  // A preview is kept beside the saved length: the strip still counts 50 units while it shows the
  // end at 42.
  expect(await strip()).toMatchObject({ cutUnits: 50, preview: { cutUnits: 42 } })
  await button('Not at the end, keep adjusting').tap()
  // One less than 42 makes 41 units. With 50 units to 5 m, a unit is 0.1 m, hence 4.1 m.
  await button('Remove one cut unit').tap()
  await button('Preview end position').tap()
  await button('Correct position, save').tap()
  await expect(text('5 m → 4.1 m')).toBeVisible()
  expect(await strip()).toMatchObject({ cutUnits: 41, preview: null })

  // Previews 42 again, but this time leaves without saving. The first Back is taken back by
  // continuing, the second is confirmed, and the strip must keep 41 with no preview left over.
  await button('Add one cut unit').tap()
  await button('Preview end position').tap()
  await expect(button('Correct position, save')).toBeEnabled()
  await button('Back').tap()
  await button('Continue preview').tap()
  await button('Back').tap()
  await button('Cancel and exit').tap()
  await expect(text('Device firmware')).toBeVisible()
  expect(await strip()).toMatchObject({ cutUnits: 41, preview: null })
})

test('a preview whose connection was lost can only run out', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  await openSettings(page, garden)
  await button(/^Strip Length/).tap()
  await button('Preview end position').tap()
  await expect(button('Correct position, save')).toBeEnabled()
  // The link breaks while the preview runs. After connecting again the page may neither save that
  // position nor adjust it.
  await garden.devices(({ strip }) => strip.loseLink())
  await button('Connect strip').tap()
  await expect(text(/^A device preview is still active/)).toBeVisible()
  await expect(button('Correct position, save')).toHaveCount(0)
  await expect(button('Not at the end, keep adjusting')).toBeDisabled()
})

test('a strip that is unplugged while it is set up is connected again where its user is', async ({
  page,
  garden,
}) => {
  const { button, field, text, sheetButton } = onScreen(page)
  // From here until plugIn, an attempt to connect fails; the alert further down relies on that.
  const unplug = () =>
    garden.devices(({ strip }) => {
      strip.goSilent()
      strip.loseLink()
    })
  const plugIn = () => garden.devices(({ strip }) => strip.recover())
  await openSettings(page, garden)

  await button(/^Wi-Fi setup/).tap()
  await field('Wi-Fi name (SSID)').fill('Garden')
  await field('Password (leave empty for open networks)').fill('long enough')
  // The strip goes away and returns while the form is filled in, so the sheet's Connect has to
  // restore the link before it can send the network.
  await unplug()
  await plugIn()
  await sheetButton('Connect').tap()
  await expect(text('Device connected and saved the new network')).toBeVisible({ timeout: 30_000 })
  await sheetButton('Done').tap()

  await button(/^Strip Length/).tap()
  await unplug()
  // This attempt is made while the strip is still silent and must end in an alert; the same button
  // works after plugIn.
  await button('Connect strip').tap()
  await expect(page.getByRole('alert').filter({ visible: true })).toBeVisible({ timeout: 30_000 })
  await plugIn()
  await button('Connect strip').tap()
  await expect(text('50 units · 5 m').first()).toBeVisible({ timeout: 15_000 })
})

test('new firmware arrives at the second attempt', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  await openSettings(page, garden)
  await button(/^Local firmware update/).tap()
  // Starts listening before the tap, because the event could otherwise pass unnoticed.
  const picker = page.waitForEvent('filechooser')
  await button('Choose local firmware').tap()
  // 200,000 bytes divided by 1,024 are the 195.3 KB shown on the page.
  const file = { name: 'strip-1.5.bin', mimeType: 'application/octet-stream', buffer: Buffer.alloc(200_000) }
  await (await picker).setFiles(file)
  await expect(text('195.3 KB')).toBeVisible()

  await button('Start update').tap()
  await button('Update firmware').tap()
  await expect(text('Writing firmware')).toBeVisible()
  // Back doesn't leave the screen while firmware is being written; it brings up a message instead.
  await button('Back').tap()
  await expect(text(/^Firmware update in progress/)).toBeVisible()
  // Clearing the flag in the middle of writing breaks off the first attempt, which the page
  // reports as a lost connection.
  await garden.devices(({ strip }) => {
    strip.state.isUpdatingFirmware = false
  })
  await expect(text('Bluetooth disconnected during the update.')).toBeVisible()

  await garden.devices(({ strip }) => {
    strip.state.isUpdatingFirmware = true
  })
  await button('Restart update').tap()
  await button('Update firmware').tap()
  await expect(text(/^The new firmware is installed and the strip is connected/)).toBeVisible({
    timeout: 15_000,
  })
  // The version is the one the strip itself reports; the file's name, with its 1.5, has no say in
  // it.
  expect(await garden.devices(({ strip }) => strip.hardware.firmwareVersion)).toBe('1.4.1')
  await button('Back').tap()
  await expect(text('Device firmware')).toBeVisible()
})
