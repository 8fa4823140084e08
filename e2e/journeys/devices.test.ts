/*
 * Takes devices into a garden and out of it again, through the app's own pages and against
 * simulated hardware. The tests reach that hardware through garden.devices, where they switch the
 * radio off, slow down the Wi-Fi or set a PIN, and they change the cloud's side through
 * garden.world and garden.switches. Joining is tried by Bluetooth scan, by a label held before a
 * pretended camera and by a typed serial number. Leaving is tried with scenes in the way, with a
 * lost answer and by somebody else's hand.
 */
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { seeded } from '../../dev/cloud/seed'
import { findChromium } from '../../scripts/chromium.mjs'
import { filmQrCode } from '../platform/recordings'
import { expect, test } from './garden'
import { onScreen, show } from './on-screen'

/**
 * The process id keeps workers that run side by side from overwriting or deleting each other's
 * film. The path is fixed when the module loads, because the launch options need it before the
 * film is made.
 */
const film = join(tmpdir(), `controller-label-${process.pid}.y4m`)

// Chromium pretends to have a camera, which sees the label of a light controller.
test.use({
  permissions: ['camera'],
  launchOptions: {
    executablePath: findChromium() ?? undefined,
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-video-capture=${film}`],
  },
})

// The film has to be written before a test opens the camera.
test.beforeAll(() => filmQrCode('SN: BOX-0002', film))
test.afterAll(() => rm(film, { force: true }))

test('a strip nearby joins the garden and its Wi-Fi, although the link breaks', async ({ page, garden }) => {
  const { button, field, text, heading } = onScreen(page)
  await garden.openAs('owner')
  await button('Add device').first().tap()
  await button('strip · Add').tap()
  // Emptying the field also leaves the focus in it, and the inserted text goes wherever the focus
  // is. The sentence has 39 characters, so five of them make 195, of which the field may keep 40.
  await field('Device name').fill('')
  // The cloud would refuse it, and not say why.
  await page.keyboard.insertText('Steps between the terrace and the pond '.repeat(5))
  expect(await field('Device name').inputValue()).toHaveLength(40)
  await field('Device name').fill('Steps')
  // With little room the button lies far down, and the next step begins at its top all the same.
  const usual = page.viewportSize()
  await page.setViewportSize({ width: 320, height: 300 })
  await button('Find and add').tap()
  await expect(text(/d4:c1:38:f0:1b:2e/)).toBeInViewport({ ratio: 1 })
  if (usual) await page.setViewportSize(usual)
  await button('Confirm and bind').tap()

  await field('Wi-Fi name (SSID)').fill('Garden')
  // Four seconds of joining leave time to see that the device is verifying and to cut Bluetooth
  // before it has finished.
  await garden.devices(({ strip }) => {
    strip.state.wifi.joinMs = 4_000
  })
  const password = field('Password (leave empty for open networks)')
  // Five characters, below the least of eight, so the form itself must object.
  await password.fill('short')
  await button('Connect').tap()
  await expect(text('Check the name and the password (8 to 63 characters)')).toBeVisible()
  await password.fill('long enough')
  await button('Connect').tap()
  await expect(text(/The device is verifying the network/)).toBeVisible()

  // The link breaks after the password was sent and before the network is confirmed. Retry must
  // then finish the setup without either field being filled in again.
  await garden.devices(({ radio }) => radio.setState('PoweredOff'))
  await expect(text('Setup did not finish')).toBeVisible({ timeout: 15_000 })
  await expect(text('Turn on Bluetooth and stay close to the device.')).toBeVisible()
  await garden.devices(({ radio }) => radio.setState('PoweredOn'))
  await button('Retry').tap()
  await expect(text('Wi-Fi connected')).toBeVisible({ timeout: 15_000 })
  await button('Done').tap()
  await expect(heading('Steps')).toBeVisible({ timeout: 15_000 })
})

test('devices nearby appear as soon as Bluetooth is switched on', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  await garden.openAs('owner')
  // Switched off before the sheet opens, so that the sheet has to notice the change to PoweredOn
  // by itself: nothing is tapped between that change and the first device in the list.
  await garden.devices(({ radio }) => radio.setState('PoweredOff'))
  await button('Add device').first().tap()
  await expect(text('Bluetooth is off').first()).toBeVisible()
  await garden.devices(({ radio }) => radio.setState('PoweredOn'))
  await expect(text(/LS-60/).first()).toBeVisible()
})

test('a controller is found by its label’s code or number, and bound under a new name', async ({
  page,
  garden,
}) => {
  const { button, field, text, heading, sheetButton } = onScreen(page)
  await garden.openAs('owner')
  await button('Add device').first().tap()
  await button('Scan to add device').tap()
  await expect(text(/SN BOX-0002/)).toBeVisible({ timeout: 15_000 })

  // The label stays in the camera's sight.
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toBeHidden()
  // An unknown number comes first, to show that the form can be used again after a refusal. The
  // second search is sent with Enter, so both the button and the key are covered.
  await field('Device SN').fill('BOX-9')
  await button('Find device').tap()
  await expect(text('Device not found. Check its serial number and registration.')).toBeVisible()
  await field('Device SN').fill('BOX-0002')
  await field('Device SN').press('Enter')
  await field('Device name').fill('Terrace')
  await page.getByRole('radio', { name: 'Pool' }).tap()
  await sheetButton('Confirm and bind').tap()
  await expect(text('Terrace was added to this garden')).toBeVisible({ timeout: 15_000 })
  await expect(heading('Terrace')).toBeVisible({ timeout: 15_000 })

  // No lights hang on it yet, so there is nothing to search.
  await expect(page.getByPlaceholder(/Search/).filter({ visible: true })).toHaveCount(0)
  await button('Sync attached devices').tap()
  await expect(sheetButton('Read attached devices')).toBeVisible()
})

test('whoever looks up the Wi-Fi’s password in another app finds the form as it was', async ({
  page,
  garden,
}) => {
  const { button, field, sheetButton, text } = onScreen(page)
  // The camera is allowed for the whole file. Here the permission is withdrawn, so that the number
  // typed below decides which device is found, and not the label in the film.
  await page.context().clearPermissions()
  await garden.openAs('owner')
  await button('Add device').first().tap()
  await button('Scan to add device').tap()
  await field('Device SN').fill(seeded.shelf.strip.serialNumber)
  await field('Device SN').press('Enter')
  await sheetButton('Confirm and bind').tap()
  // Waiting until the radio has no connections makes sure that the page has really let go of the
  // strip before it is shown again. Without that, a quick return could pass although the link was
  // never interrupted.
  const leaveAndReturn = async () => {
    await show(page, 'hidden')
    await expect.poll(() => garden.devices(({ radio }) => radio.connectedIds)).toEqual([])
    await show(page, 'visible')
  }

  await field('Wi-Fi name (SSID)').fill('Garden')
  // Away once with a half-filled form, which must keep the name, and below once more while the
  // strip is joining, which must still end in a connection.
  await leaveAndReturn()
  await expect(field('Wi-Fi name (SSID)')).toHaveValue('Garden')
  await field('Password (leave empty for open networks)').fill('long enough')
  await sheetButton('Connect').tap()
  await expect(text(/The device is verifying the network/)).toBeVisible()
  await leaveAndReturn()
  await expect(text('Wi-Fi connected')).toBeVisible({ timeout: 15_000 })
})

test('an irrigation controller wants its PIN', async ({ page, garden }) => {
  const { button, field, text, heading } = onScreen(page)
  await garden.openAs('owner')
  // The PIN is set in the simulated device before the app meets it, so 1111 is refused by the
  // device and 2468 is accepted.
  await garden.devices(({ irrigation }) => {
    irrigation.state.pin = '2468'
  })
  await button('Add device').first().tap()
  await button(/^RQ164.* · Add$/).tap()
  await field('Device name').fill('Vegetables')
  const pin = page.getByRole('textbox', { name: /device PIN/ })
  await pin.fill('1111')
  await button('Connect and add').tap()
  await expect(text('Wrong PIN')).toBeInViewport({ timeout: 15_000 })
  // The focus returns to the PIN, so it can be corrected at once, and the name typed before isn't
  // asked for again.
  await expect(pin).toBeFocused()
  await pin.fill('2468')
  await button('Connect and add').tap()
  await expect(heading('Vegetables')).toBeVisible({ timeout: 15_000 })
})

test('a strip leaves the garden with its schedules, once no scene needs it', async ({ page, garden }) => {
  const { button, field, text, tab, sheetButton } = onScreen(page)
  await garden.openAs('owner')
  await text('Patio strip').first().tap()
  await button(/^Schedules/).tap()
  await expect(text('Viewing: Patio strip')).toBeVisible()
  // The list was opened from the strip and is narrowed to it. The same schedule must be back at
  // the end of the test, when the strip that narrowed the list is gone.
  await expect(text('Pool in the evening')).toHaveCount(0)
  await tab('Me').tap()
  await button(/Device management/).tap()
  await button(/^Patio strip/).tap()
  await button(/settings/i).tap()
  await button('Delete device').tap()
  await expect(text(/Schedules 2/)).toBeVisible()
  await field('Enter “Patio strip” to confirm').fill('Patio strip')
  await page.getByRole('switch', { name: /I have disconnected/ }).tap()
  // The name is typed and the switch is on, yet Delete stays disabled: the scenes that use the
  // strip block it on their own.
  await expect(text('Take it out of its scenes first')).toBeVisible()
  await expect(text('Evening welcome, Dinner outside, Good night')).toBeVisible()
  await expect(sheetButton('Delete')).toBeDisabled()

  // Emptied in place, so whoever holds this array sees it empty. The open sheet learns of it
  // through the button that checks again.
  garden.world.scenes.length = 0
  await sheetButton('Check again').tap()
  await sheetButton('Delete').tap()
  await expect(text('Patio strip')).toHaveCount(0, { timeout: 15_000 })
  // Nobody looks at its schedules any more.
  await tab('Automation').tap()
  await expect(text('Pool in the evening')).toBeVisible()
})

test('a strip is gone although nobody answered its removal', async ({ page, garden }) => {
  const { button, field, text, sheetButton } = onScreen(page)
  // Scenes would keep Delete disabled, as the test above shows, and the lost answer could never be
  // reached.
  garden.world.scenes.length = 0
  await garden.openAs('owner')
  await text('Patio strip').first().tap()
  await button('Light strip settings').tap()
  await button('Delete device').tap()
  await field('Enter “Patio strip” to confirm').fill('Patio strip')
  await page.getByRole('switch', { name: /I have disconnected/ }).tap()
  // Set just before the deletion, so that the steps leading here get their answers. The strip does
  // go, only the reply is missing, and the page must still find out that it is gone.
  garden.switches.faults.set('device-settings-v1', 'answer-lost')
  await sheetButton('Delete').tap()
  await expect(text('“Patio strip” is no longer in this garden')).toBeVisible()
  await expect(button('Patio strip')).toHaveCount(0)
})

test('the next scan offers what somebody else took out of the garden', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  const patio = garden.bringPatioStripNearby()
  await garden.openAs('owner')
  // The wait is set up before the tap, or the request could be over before anybody listens for it.
  const reading = page.waitForRequest(/device-list-v1/)
  await button('Add device').first().tap()
  // The list must have arrived with the strip still bound, otherwise there would be no outdated
  // answer for the next scan to correct.
  await (await reading).response()
  await expect(text('Added')).toBeVisible()
  patio.binding = null
  // Ending the running scan with a failure brings up the button that starts another one.
  await garden.devices(({ radio }) => radio.failScan())
  await button('Scan again').first().tap()
  await expect(button('strip · Add')).toBeVisible()
})
