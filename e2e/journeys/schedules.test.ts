/*
 * Drives the Automation tab as a signed-in owner and checks what the page shows against what the
 * test world behind it holds. The journeys share create, which leads from the tab to a new
 * schedule with its target chosen, and those that need clock times add setTime. Some read the
 * result straight from garden.world; others change that world or set a fault there to bring the
 * page into a state that tapping alone wouldn't reach. Reads of the world don't wait by
 * themselves, so they have to follow a visible sign that the page has finished.
 */
import type { Page } from '@playwright/test'
import { seeded } from '../../dev/cloud/seed'
import { expect, test } from './garden'
import { onScreen, saveNewEffect, tapGrey } from './on-screen'

/**
 * Has to be the strip that the page calls Fence strip: the test picks its target by that name but
 * looks up the stored calendar by this id.
 */
const fenceStrip = seeded.stripIds[1]

test('a strip goes on at sunset in a warm colour and off at 23:00', async ({ page, garden }) => {
  const { button, heading, text } = onScreen(page)
  // A function, not a value, so that every call reads the world as it is then. A strip without a
  // calendar counts as having no schedules.
  const inCalendar = () => garden.world.stripSchedules[fenceStrip]?.schedules ?? []
  const named = (name: string) => inCalendar().find((schedule) => schedule.name === name)
  await garden.openAs('owner')
  await text('Fence strip').waitFor()
  await page.getByRole('tab', { name: 'Automation' }).tap()

  await create(page, 'Sun', /^Fence strip/)
  await expect(button('Choose a target, Fence strip')).toBeVisible()
  // A solar time can't be combined with a date range, so the choice is grey and the text below it
  // says which repeats are left.
  await expect(page.getByRole('radio', { name: 'Date range' })).toBeDisabled()
  await expect(text('Use daily or weekly repeat for sunrise and sunset schedules.')).toBeVisible()
  await button('Set an effect for this schedule').tap()
  // Without exact, the name would match every tab whose name contains the word.
  await page.getByRole('tab', { name: 'Color', exact: true }).tap()
  await page.getByRole('radio', { name: /Warm gold/ }).tap()
  await button('Done').tap()
  await expect(text('70% · Static color')).toBeVisible()
  await page.getByRole('textbox', { name: 'Name' }).fill('Fence at dusk')
  await button('Save schedule').tap()
  await expect(heading('Automation')).toBeVisible()
  await expect(text('Fence at dusk')).toBeVisible()
  // This expectation reads the world once and doesn't retry. It relies on the two checks above,
  // which wait until the editor has closed and the list shows the new name.
  expect(named('Fence at dusk')?.transitions).toMatchObject([
    {
      time: { type: 'solar', event: 'sunset', offsetMinutes: 0 },
      state: { power: 'on', brightness: 70, effect: { kind: 'static-color' } },
    },
  ])

  // The new timer begins with an On and an Off action. The added one is a second On action, which
  // comes last and takes the focus.
  await create(page, 'Time', /^Fence strip/)
  await button('Add action').tap()
  await expect(button('Edit On time, Time not set').last()).toBeFocused()
  // Grey, it tells what is missing.
  await button('Save schedule').tap({ force: true })
  await expect(text("Set the action's time")).toBeVisible()
  // Two On actions stand here, so the first tap has to say which one it means. The second tap
  // finds a single match and needs no last().
  await button('Delete On action').last().tap()
  await button('Delete On action').tap()
  await setTime(page, 'Off', '23', '00')
  await page.getByRole('textbox', { name: 'Name' }).fill('Fence off')
  await button('Save schedule').tap()
  await expect(heading('Automation')).toBeVisible()
  // Arrays have to agree in length here too, so the one entry also proves that neither of the
  // deleted On actions was stored.
  expect(named('Fence off')?.transitions).toMatchObject([
    { time: { type: 'clock', hour: 23, minute: 0 }, state: { power: 'off' } },
  ])

  // Weekends may be longer, and one day nobody needs it any more.
  await text('Fence off').tap()
  await expect(heading('Edit timer')).toBeVisible()
  await button('Mon–Fri').tap()
  await button('Save schedule').tap()
  await expect(text(/^Weekdays · Fence strip/)).toBeVisible()
  expect(named('Fence off')?.repeat).toEqual({ type: 'weekly', weekdays: [1, 2, 3, 4, 5] })
  await page.getByRole('switch', { name: /Fence off/ }).tap()
  // The switch leaves the page as it is, with no heading to wait for, so the world is asked again
  // and again until the change has arrived.
  await expect.poll(() => named('Fence off')?.enabled).toBe(false)

  await text('Fence off').tap()
  await button('Delete schedule').tap()
  // The question's button is called just Delete. Without exact, Delete schedule would match as
  // well.
  await page.getByRole('button', { name: 'Delete', exact: true }).tap()
  await expect(heading('Automation')).toBeVisible()
  await expect(text('Fence off')).toHaveCount(0)
  // Two schedules were saved and one was deleted, so the one that remains is Fence at dusk.
  expect(inCalendar()).toHaveLength(1)
})

test('a save whose answer is lost is pressed again, and the zone has one schedule more', async ({
  page,
  garden,
}) => {
  const { button, text } = onScreen(page)
  const stored = () => garden.world.controllers[seeded.controllerId]?.schedules ?? []
  // Counted before anything is saved, so that the slice at the end holds just what this test
  // added, whatever the controller had at the start.
  const before = stored().length
  await garden.openAs('owner')
  await text('Pool lights').waitFor()
  await page.getByRole('tab', { name: 'Automation' }).tap()
  await create(page, 'Time', /^Pool lights · Zone 2/)
  await expect(page.getByRole('radio', { name: 'Date range' })).toBeDisabled()
  await expect(text('This device supports weekly repeats only')).toBeVisible()
  // Both actions still lack a time here, which is why the message below is looked up with first().
  await tapGrey(button('Save schedule'))
  await expect(text("Set the action's time").first()).toBeVisible()
  await setTime(page, 'On', '20', '30')
  await setTime(page, 'Off', '23', '30')

  garden.switches.faults.set('*', 'answer-lost')
  await button('Save schedule').tap()
  await expect(text('Your last schedule change is not confirmed. Retry the same change.')).toBeVisible()
  // The fault has to go before the second press, or that answer would be lost as well.
  garden.switches.faults.clear()
  await button('Save schedule').tap()
  await expect(text('Schedule submitted to the cloud device')).toBeVisible()
  // One entry is expected after two presses. Had the retry been stored as a schedule of its own,
  // the slice would hold two and the lengths wouldn't agree.
  expect(stored().slice(before)).toMatchObject([
    {
      transitions: [
        { time: { hour: 20, minute: 30 }, outputIds: ['2'], on: true },
        { time: { hour: 23, minute: 30 }, outputIds: ['2'], on: false },
      ],
    },
  ])
})

test('what a schedule takes from the strip itself is marked, and nobody leaves it behind unasked', async ({
  page,
  garden,
}) => {
  const { button, heading, text, sheetButton } = onScreen(page)
  await garden.openAs('owner')
  await text('Fence strip').waitFor()
  await page.getByRole('tab', { name: 'Automation' }).tap()
  await create(page, 'Time', /^Fence strip/)
  await button('Set an effect for this schedule').tap()
  // The filter passes over a tab of the same name that is in the page but not on screen.
  await page.getByRole('tab', { name: 'My effects' }).filter({ visible: true }).tap()
  await expect(text('No effects yet')).toBeVisible()
  await button('Choose a saved effect').tap()
  await sheetButton('Read default device effect').tap()
  await expect(text('Device scene snapshot')).toBeVisible()
  await expect(text('No effects yet')).toHaveCount(0)

  const question = page.getByRole('alertdialog')
  // Back is pressed at two levels. Here it would drop the effect that was just read; after Done
  // has handed that effect to the schedule, the next Back would drop the whole schedule. The same
  // locator finds the question both times.
  await button('Back').tap()
  await question.getByRole('button', { name: 'Keep editing' }).tap()
  await button('Done').tap()
  await expect(text('70% · Device scene snapshot')).toBeVisible()
  await button('Back').tap()
  await question.getByRole('button', { name: 'Discard' }).tap()
  await expect(heading('Automation')).toBeVisible()
})

test('a schedule takes no effect that was made for a strip of another length', async ({ page, garden }) => {
  const { button, heading, text } = onScreen(page)
  await garden.openAs('owner')
  await text('Patio strip').first().tap()
  await page.getByRole('tab', { name: 'My effects' }).tap()
  await saveNewEffect(page, 'Ripples')
  await expect(heading('Edit effect')).toBeVisible()
  // Changed in the world only, so the page has to reload to learn of it. The number has to differ
  // from the length of the Fence strip, or the effect would be allowed there.
  for (const effect of garden.world.effects) effect.activeSegmentCount = 30
  await expect(() => page.reload()).toPass()

  await text('Fence strip').waitFor()
  await page.getByRole('tab', { name: 'Automation' }).tap()
  await create(page, 'Time', /^Fence strip/)
  await button('Set an effect for this schedule').tap()
  await page.getByRole('tab', { name: 'My effects' }).filter({ visible: true }).tap()
  await expect(text('Made for a strip of a different length')).toBeVisible()
  await expect(button(/^Ripples/)).toBeDisabled()
})

test('a schedule names an effect that has changed since it was chosen', async ({ page, garden }) => {
  const { button, heading, text } = onScreen(page)
  const openMyEffects = async () => {
    await button('Set an effect for this schedule').tap()
    await page.getByRole('tab', { name: 'My effects' }).filter({ visible: true }).tap()
  }
  // Installed before the app opens, so that the app's timers run on the clock that is moved on
  // later.
  await page.clock.install()
  await garden.openAs('owner')
  await text('Patio strip').first().tap()
  await page.getByRole('tab', { name: 'My effects' }).tap()
  await saveNewEffect(page, 'Ripples')
  await expect(heading('Edit effect')).toBeVisible()
  await button('Back').tap()
  await button('Back').tap()
  await page.getByRole('tab', { name: 'Automation' }).tap()
  await create(page, 'Time', /^Fence strip/)
  await openMyEffects()
  await button(/^Ripples/).tap()
  await button('Done').tap()

  // The schedule still holds the revision it was given, say n, while the world now has n + 1.
  // Moving the clock on gives the page its occasion to notice; choosing the effect again takes the
  // newer one, and the mark goes.
  for (const effect of garden.world.effects) effect.revision += 1
  await page.clock.fastForward(31_000)
  await openMyEffects()
  await expect(text('Ripples · earlier version')).toBeVisible()
  await button(/^Ripples/).tap()
  await expect(text('Ripples · earlier version')).toHaveCount(0)
})

test('an action that goes off instead of on keeps its zones', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  await garden.openAs('owner')
  await text('Pool lights').waitFor()
  await page.getByRole('tab', { name: 'Automation' }).tap()
  await create(page, 'Time', /^Pool lights · Zone 2/)
  await button('Configure On').tap()
  await button(/Zone 3/).tap()
  // Zone 2 came with the target and Zone 3 was just tapped, which makes two. The count has to be
  // the same after the action is turned to Off.
  await expect(text('Selected')).toHaveCount(2)
  await page.getByRole('radio', { name: 'Off' }).filter({ visible: true }).tap()
  await expect(text('Selected')).toHaveCount(2)
})

/**
 * Starts on the Automation tab and ends in the editor of a new, unsaved schedule. The target is
 * matched against the whole label of its radio button, so a pattern can name a zone as well as a
 * device.
 */
async function create(page: Page, kind: 'Time' | 'Sun', target: RegExp) {
  const { button, sheetButton } = onScreen(page)
  await button('Create automation').first().tap()
  await sheetButton(new RegExp(`^${kind}`)).tap()
  await button('Start by choosing a target').tap()
  await page.getByRole('radio', { name: target }).tap()
  await button('Done').tap()
}

/**
 * Hour and minute are given as the wheels write them, with two digits: '20' and '30' end as "At
 * 20:30". The last check waits until the time has reached the action, so a save may follow at
 * once. The schedule should have one action of the given kind, since the button is found by that
 * alone.
 */
async function setTime(page: Page, action: 'On' | 'Off', hour: string, minute: string) {
  const { button } = onScreen(page)
  await button(new RegExp(`^Edit ${action} time`)).tap()
  await button(`Run time hours ${hour}`).tap()
  await button(`Run time minutes ${minute}`).tap()
  await button('Done').tap()
  await expect(button(`Edit ${action} time, At ${hour}:${minute}`)).toBeVisible()
}
