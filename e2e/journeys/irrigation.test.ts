// A controller with four valves in the raised beds.

import type { Page } from '@playwright/test'
import { expect, test } from './garden'
import { onScreen } from './on-screen'

const pin = '2468'

/** Ends on the controller's own screen. */
async function addController(page: Page, name: string, model = 'RQ164') {
  await page.getByRole('button', { name: 'Add device' }).first().tap()
  await page.getByPlaceholder('Search by model or name').fill(model)
  await page.getByRole('button', { name: '· Add' }).tap()
  await page.getByRole('textbox', { name: 'Device name' }).fill(name)
  await page.getByRole('textbox', { name: /device PIN/ }).fill(pin)
  await page.getByRole('button', { name: 'Connect and add' }).tap()
  // Connecting and reading take a while, and so does the first look at a screen.
  await expect(page.getByRole('button', { name: 'Open Zone 2' })).toBeEnabled({ timeout: 15_000 })
}

test('zone 2 waters while the app is closed, and is stopped after the link was lost', async ({
  page,
  garden,
}) => {
  await garden.openAs('owner')
  await garden.devices(({ irrigation }) => {
    irrigation.state.pin = '2468'
  })
  await addController(page, 'Raised beds')
  await page.getByRole('button', { name: 'Open Zone 2' }).tap()
  await expect(page.getByText(/Irrigating · 4:\d\d left/)).toBeVisible()
  await expect(page.getByRole('button', { name: 'Open Zone 3' })).toBeDisabled()
  expect(await garden.devices(({ irrigation }) => irrigation.openSiteMask)).toBe(0b0010)

  await page.reload()
  await page.getByText('Raised beds').first().tap()
  // A browser forgets PINs with its page.
  await page.getByRole('textbox', { name: '4-digit PIN' }).fill('1111')
  await page.getByRole('button', { name: 'Connect device' }).last().tap()
  await expect(page.getByText('Wrong PIN')).toBeVisible()
  await page.getByRole('textbox', { name: '4-digit PIN' }).fill(pin)
  await expect(page.getByText('Wrong PIN')).toHaveCount(0)
  await page.getByRole('button', { name: 'Connect device' }).last().tap()
  await expect(page.getByText(/Irrigating · 4:\d\d left/)).toBeVisible({ timeout: 15_000 })

  await garden.devices(({ irrigation, radio }) => {
    irrigation.loseLink()
    radio.remove(irrigation.id)
  })
  await expect(page.getByText('Device not connected')).toBeVisible()
  await expect(page.getByText('closed')).toHaveCount(0)
  await garden.devices(({ irrigation, radio }) => radio.add(irrigation))
  // The sheet for the PIN, with a button of the same name, may still be on its way out.
  await page.getByRole('button', { name: 'Connect device' }).first().tap()

  await page.getByRole('button', { name: 'Stop running zones' }).tap()
  await expect(page.getByText('Zone 2 · closed')).toBeVisible()
  expect(await garden.devices(({ irrigation }) => irrigation.openSiteMask)).toBe(0)
  await page.getByRole('tab', { name: 'History' }).tap()
  await expect(page.getByText('Cancelled manually')).toBeVisible()
})

test('out of reach a zone waters until its time is up, then nobody claims to know', async ({
  page,
  garden,
}) => {
  const { button, text } = onScreen(page)
  await page.clock.install()
  await garden.openAs('owner')
  await addController(page, 'Raised beds')
  await button('Open Zone 2').tap()
  await expect(text(/^Remaining 4:\d\d/)).toBeVisible()
  await garden.devices(({ irrigation, radio }) => {
    irrigation.loseLink()
    radio.remove(irrigation.id)
  })
  await expect(text('Device not connected')).toBeVisible()
  await expect(text(/^Remaining 4:\d\d/)).toBeVisible()

  await page.clock.fastForward(300_000)
  await expect(text(/^Remaining/)).toHaveCount(0)
  await expect(button('Open Zone 2')).toBeDisabled()
})

test('a controller leaves the home tab, and comes back in another area', async ({ page, garden }) => {
  const { button, tab } = onScreen(page)
  const card = button('Raised beds: Control')
  const homeSwitch = page.getByRole('switch', { name: 'Show on the Devices home' })
  await garden.openAs('owner')
  await addController(page, 'Raised beds')
  await button('Device settings').tap()
  await homeSwitch.tap()
  await expect(homeSwitch).not.toBeChecked()
  await button('Back').tap()
  await button('Back').tap()
  await expect(tab('Home')).toBeVisible()
  await expect(card).toHaveCount(0)

  await button('Devices · Manage').tap()
  await button(/^Raised beds/).tap()
  await button('Device settings').tap()
  await homeSwitch.tap()
  await expect(homeSwitch).toBeChecked()
  await page.getByRole('radio', { name: 'Lawn' }).tap()
  await expect(page.getByRole('radio', { name: 'Lawn' })).toBeChecked()
  await button('Back').tap()
  await button('Back').tap()
  await button('Back').tap()
  await page.getByRole('radio', { name: 'Lawn' }).tap()
  await expect(card).toBeVisible()
})

test('whoever deletes the garden hears that its controller goes on watering', async ({ page, garden }) => {
  const { button, tab, text } = onScreen(page)
  await garden.openAs('owner')
  await addController(page, 'Raised beds')
  await button('Back').tap()
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Delete garden').tap()
  await expect(text('Irrigation goes on')).toBeVisible()
})

test('a bed gets its name and its minutes, and another one a rest', async ({ page, garden }) => {
  await garden.openAs('owner')
  await garden.devices(({ irrigation }) => {
    irrigation.state.pin = '2468'
  })
  await addController(page, 'Raised beds')
  await page.getByRole('tab', { name: 'Sites' }).tap()

  await page.getByRole('button', { name: 'View Zone 1 details' }).tap()
  await page.getByRole('textbox', { name: 'Zone name' }).fill('Tomatoes')
  await page.getByRole('button', { name: /Manual duration/ }).tap()
  await page.getByRole('button', { name: 'Min 04' }).tap()
  await page.getByRole('button', { name: 'Save', exact: true }).tap()
  await page.getByRole('button', { name: 'Save zone details' }).tap()
  await expect(page.getByText('Zone details saved')).toBeVisible()
  await onScreen(page).button('Back').tap()
  await expect(page.getByText('Manual 4:00')).toBeVisible()

  await page.getByRole('button', { name: 'Zone 3 actions' }).tap()
  await page.getByRole('button', { name: 'Disable zone' }).tap()
  await expect(page.getByText('Zone 3 disabled')).toBeVisible()
  expect(await garden.devices(({ irrigation }) => irrigation.state.settings.disabledSiteMask)).toBe(0b0100)
  const disabledZone = 'View Zone 3 details, Disabled, No upcoming run, Manual 5:00'
  await expect(page.getByRole('button', { name: disabledZone })).toBeVisible()

  await page.getByRole('tab', { name: 'Control' }).tap()
  await expect(page.getByRole('button', { name: 'Open Tomatoes' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Open Zone 3' })).toHaveCount(0)
})

test('where only the master valve is left, nobody looks for a button in vain', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  await garden.openAs('owner')
  await addController(page, 'Raised beds')
  await garden.devices(({ irrigation: { state } }) => {
    Object.assign(state.settings, { site1Mode: 2, disabledSiteMask: 0b1110 })
  })
  await button('Back').tap()
  await page.getByText('Raised beds').first().tap()
  await expect(text('Master valve · follows irrigation zones')).toBeVisible()
  await expect(text('Re-enable zones on the Sites tab.')).toBeVisible()
})

test('the history finds a zone that was watered long ago, and says that there is nothing only after all was read', async ({
  page,
  garden,
}) => {
  const { button, text, tab } = onScreen(page)
  const filterBy = async (zone: string) => {
    await button(/^Zone filter/).tap()
    await button(`Zone filter ${zone}`).tap()
    await button('Save').tap()
  }
  await garden.openAs('owner')
  await garden.devices(({ irrigation: { state } }) => {
    const now = Math.floor(Date.now() / 1000)
    state.records = Array.from({ length: 250 }, (_, index) => ({
      ...(index === 249 ? { siteNumber: 2, durationSeconds: 60 } : { siteNumber: 1, durationSeconds: 300 }),
      startedAtSeconds: now - (index + 1) * 3_600,
      mode: 0,
      resultCode: 0,
    }))
  })
  await addController(page, 'Raised beds')
  await tab('History').tap()
  await expect(text('Irrigation history · 100 loaded')).toBeVisible()

  await filterBy('Zone 2')
  await expect(text(/App manual · 1:00$/)).toBeVisible()
  await filterBy('Zone 3')
  await expect(text('No matching local records')).toBeVisible()
  await garden.devices(({ irrigation }) => irrigation.faults.set('read records', 'ignore'))
  await button('Refresh device').tap()
  await expect(text('No matching local records')).toHaveCount(0)
})

test('a run that ends while the history is being filtered changes nothing of the choice', async ({
  page,
  garden,
}) => {
  const { button, text, tab } = onScreen(page)
  await garden.openAs('owner')
  await garden.devices(({ irrigation: { state } }) => {
    const run = { siteNumber: 1, startedAtSeconds: 1_700_000_000, durationSeconds: 60, resultCode: 0 }
    state.records = [{ ...run, mode: 3 }]
  })
  await addController(page, 'Raised beds')
  await tab('History').tap()
  await expect(text('Irrigation history · 1 loaded')).toBeVisible()
  await button(/^Run mode/).tap()
  await button('Run mode Unknown mode 3').tap()
  await garden.devices(({ irrigation }) => {
    irrigation.useKeypad(2, true)
    irrigation.useKeypad(2, false)
  })
  await expect(text('Irrigation history · 2 loaded')).toBeVisible()
  await button('Save').tap()
  await expect(button('Run mode · Unknown mode 3')).toBeVisible()
})

test('a program is planned, checked and written, changed by another phone, and brought back', async ({
  page,
  garden,
}) => {
  const { button, text, tab } = onScreen(page)
  const atController = () => garden.devices(({ irrigation }) => irrigation.state.program)
  await page.clock.install()
  await garden.openAs('owner')
  await addController(page, 'Raised beds')
  await tab('Schedules').tap()

  await button(/^A Weekly Mon, Wed, Fri/).tap()
  await expect(text('Draft is incomplete')).toBeVisible()
  await button('Add').first().tap()
  await button('Hour 02').tap()
  await button('Save').tap()
  await page.getByRole('switch', { name: 'Zone 1' }).tap()
  await page.getByRole('switch', { name: 'Zone 3' }).tap()
  await page.getByRole('switch', { name: 'Zone 3' }).tap()
  await page.getByRole('switch', { name: 'Zone 1' }).tap()
  await expect(text('At least one zone must run.')).toBeVisible()
  await page.getByRole('checkbox', { name: 'Sun' }).tap()
  await button('Back').tap()
  await expect(button(/^A Weekly Mon, Wed, Fri, Sun 02:00 Zone 1 Waiting to sync/)).toBeVisible()
  expect(await atController()).toBeNull()

  await button('Preview and sync').tap()
  await expect(text('02:00').first()).toBeVisible()
  await garden.devices(({ irrigation, radio }) => {
    irrigation.loseLink()
    radio.remove(irrigation.id)
  })
  await expect(text('Device not connected')).toBeVisible()
  await expect(button('Sync to device')).toBeDisabled()
  await garden.devices(({ irrigation, radio }) => radio.add(irrigation))
  await button('Connect device').tap()
  await button('Sync to device').tap()
  await expect(text('Program A confirmed by device')).toBeVisible()
  await expect(button(/^A .* On device$/)).toBeVisible()
  expect(await atController()).toMatchObject({ tag: 'A', startTimesSeconds: [7200] })

  await button('Save backup').tap()
  await garden.devices(({ irrigation: { state } }) => {
    state.program = state.program && { ...state.program, startTimesSeconds: [72_000] }
  })
  await button('Read from device').tap()
  await button('Replace').tap()
  await expect(button(/^A .* 20:00 Zone 1 On device$/)).toBeVisible()
  await button('Import backup').tap()
  await button('Import').tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Import' }).tap()
  await expect(button(/^A .* 02:00 Zone 1 Waiting to sync$/)).toBeVisible()
  expect(await atController()).toMatchObject({ startTimesSeconds: [72_000] })

  await button('Read from device').tap()
  await expect(text('Replace program A on this phone?')).toBeVisible()
  await button('Cancel').tap()
  await expect(button(/^A .* 02:00 Zone 1 Waiting to sync$/)).toBeVisible()

  await tab('Sites').tap()
  const nextRun = await text(/^Next/).innerText()
  await page.clock.fastForward(3 * 24 * 3_600_000)
  await expect(text(/^Next/)).not.toHaveText(nextRun)
})

test('eight zones that water in turn go on after a stop, and whoever stops them hears of it', async ({
  page,
  garden,
}) => {
  const { button, text, tab } = onScreen(page)
  await page.clock.install({ time: new Date('2027-01-04T01:50:00') })
  await garden.openAs('owner')
  await garden.devices(({ irrigation, radio }) => {
    const Controller = irrigation.constructor as new (options: object) => typeof irrigation
    radio.remove(irrigation.id)
    radio.add(new Controller({ model: 'RQ168TN' }))
  })
  await addController(page, 'Vegetables', 'RQ168')
  await tab('Schedules').tap()
  await button(/^A Weekly Mon, Wed, Fri/).tap()
  await button('Add').first().tap()
  await button('Hour 02').tap()
  await button('Save').tap()
  for (const zone of [1, 2, 3]) await page.getByRole('switch', { name: `Zone ${zone}` }).tap()
  await button('Back').tap()
  await button('Preview and sync').tap()
  await expect(text('Syncing also replaces what another phone may have written.')).toBeVisible()
  await button('Sync to device').tap()
  await expect(text('Program A confirmed by device')).toBeVisible()
  await tab('Sites').tap()
  await expect(text('Times as written from this phone')).toBeVisible()

  await tab('Control').tap()
  await page.clock.runFor(Date.parse('2027-01-04T02:00:20') - (await page.evaluate(() => Date.now())))
  await button('Stop running zones').tap()
  await expect(text(/^Next: Zone 2/)).toBeVisible()
  await button('Disable coming zones').tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Disable' }).tap()
  await expect(text(/^Next: Zone 2/)).toHaveCount(0)
  await expect(text('Coming zones disabled')).toBeVisible()
})

test('the controller takes new settings and a new PIN, and its diagnostics can be saved', async ({
  page,
  garden,
}) => {
  const { button, field, text, tab, heading, sheetButton } = onScreen(page)
  const atController = () => garden.devices(({ irrigation }) => irrigation.state)
  await garden.openAs('owner')
  await addController(page, 'Raised beds')
  await button('Device settings').tap()

  const name = button(/^Device name/)
  await name.press('Enter')
  await expect(field('Device name')).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(name).toBeFocused()

  await button('Soil threshold Off').press('Enter')
  await expect(sheetButton('Soil threshold 99%')).toBeAttached()
  await sheetButton('Soil threshold Off').press('End')
  const isChosen = { pressed: true }
  await expect(page.getByRole('button', { name: 'Soil threshold 99%', ...isChosen })).toBeFocused()
  await page.keyboard.press('Home')
  await expect(page.getByRole('button', { name: 'Soil threshold Off', ...isChosen })).toBeFocused()
  await button('Soil threshold 1%').tap()
  await button('Save').tap()
  await expect(text('Device settings confirmed')).toBeVisible()
  await expect(button('Soil threshold 1%')).toBeVisible()
  expect(await atController()).toMatchObject({ settings: { soilSensorThreshold: 1 } })

  await button(/^Device PIN/).tap()
  await field('New PIN').fill('8642')
  await page.keyboard.press('Escape')
  await button(/^Device PIN/).tap()
  await expect(field('New PIN')).toHaveValue('')
  await field('New PIN').fill('13x5')
  await field('Enter again').fill('135')
  await expect(button('Update device PIN')).toBeDisabled()
  await field('New PIN').fill('1357')
  // News from the controller takes nothing away that is being typed.
  await garden.devices(({ irrigation }) => irrigation.useKeypad(2, true))
  await field('Enter again').fill('1375')
  await expect(text("The two PINs don't match")).toBeVisible()
  await field('Enter again').fill('1357')
  await button('Update device PIN').tap()
  await expect(text('Device PIN updated and stored securely')).toBeVisible()
  expect(await atController()).toMatchObject({ pin: '1357' })

  await garden.devices(({ irrigation, radio }) => {
    irrigation.loseLink()
    radio.remove(irrigation.id)
  })
  await expect(button('Connect Bluetooth device')).toBeVisible()
  await expect(button('Soil threshold 1%')).toHaveCount(0)
  await tab('Diagnostics').tap()
  const download = page.waitForEvent('download')
  await button('Save diagnostic file').tap()
  expect((await download).suggestedFilename()).toMatch(/^TIDRO-RQ164TN-\d{8}-\d{6}\.zip$/)

  await tab('Settings').tap()
  await button(/^Delete device/).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete device' }).tap()
  await expect(text('Local device and related data deleted')).toBeVisible()
  await expect(heading('Raised beds')).toHaveCount(0)
})
