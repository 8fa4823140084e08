// Somebody who has never seen the app, in a slow network and with an impatient finger.

import type { Locator } from '@playwright/test'
import { seeded } from '../../dev/cloud/seed'
import { expect, test } from './garden'
import { onScreen, tapGrey } from './on-screen'

test.use({ permissions: ['geolocation'], geolocation: { longitude: 2.35, latitude: 48.85 } })

/**
 * The route handler in the test holds back every sign-in, data and function request by this many
 * milliseconds, which leaves room for a second tap before the first is answered.
 */
const answerMs = 200

/**
 * Both taps land on the place measured before the first. The second doesn't wait for the button to
 * be ready, so it also hits one that is disabled, covered or gone by then.
 */
async function tapTwice(button: Locator) {
  const press = await pressPlaceOf(button)
  await press()
  await press()
}

/** Goes on until the next button is there, and once more before anybody could have read it. */
async function tapUntil(next: Locator, button: Locator) {
  // `isVisible` answers at once instead of waiting, so the presses follow each other as fast as
  // the page takes them. The last one falls on the old place, whatever the next screen shows
  // there.
  const press = await pressPlaceOf(button)
  while (!(await next.isVisible())) await press()
  await press()
}

/**
 * The trial tap waits until the button could be pressed, without pressing it. The box is measured
 * only once: with x 20 and width 100, each later press lands at 70, even if the layout has moved.
 */
async function pressPlaceOf(button: Locator) {
  await button.tap({ trial: true })
  const box = await button.boundingBox()
  if (!box) throw new Error('the button is hidden')
  return () => button.page().touchscreen.tap(box.x + box.width / 2, box.y + box.height / 2)
}

test('from the sign-up to a lit strip, a watered bed and a partner', async ({ page, garden }) => {
  const { button, field, heading, tab, text } = onScreen(page)
  const { world } = garden
  await page.route(/\/(auth|rest|functions)\/v1\//, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, answerMs))
    // `fallback` passes the request on to the handler registered earlier, so the answer is late
    // but otherwise unchanged.
    await route.fallback()
  })
  await page.goto('/')
  await button('Create account').tap()
  await field('Email address').fill('nina@example.com')
  await field('Password').fill('garden12')
  await field('Confirm password').fill('garden12')
  await tapGrey(button('Create account'))
  await expect(text('Tick the box to agree to the documents')).toBeVisible()
  await page.getByRole('checkbox', { name: /I have read/ }).tap()
  await tapTwice(button('Create account'))
  await expect(heading('Check your email')).toBeVisible()
  // The code is read once, without polling, so the heading above has to be there first.
  await field('Enter code').fill(world.mails[0]?.code ?? '')
  await tapTwice(button('Verify'))

  await button('Create garden').tap()
  await field('Garden name').fill('Linden Garden')
  await button('Patio').tap()
  await expect(text('Still missing: Address')).toBeVisible()
  await field('Address').fill('12 Lime Walk')
  await tapTwice(button('Create garden'))
  await expect(text('Garden created')).toBeVisible()
  // The button was tapped twice, so a second request getting through would make this 2.
  expect(world.yards.filter(({ name }) => name === 'Linden Garden')).toHaveLength(1)

  await button('Add device').first().tap()
  await button('strip · Add').tap()
  await tapUntil(button('Confirm and bind'), button('Find and add'))
  await expect(button('Confirm and bind')).toBeEnabled()
  await tapUntil(button('Skip for now'), button('Confirm and bind'))
  await button('Skip for now').tap()
  await button('Garden strip, turn on').tap()
  await expect.poll(() => garden.devices(({ strip }) => strip.state.isOn)).toBe(true)

  await button('Back').tap()
  await button('Add device').first().tap()
  await button(/^RQ164.* · Add$/).tap()
  await tapTwice(button('Connect and add'))
  await button('Open Zone 1').tap()
  // Only the lowest bit is set: Zone 1 is open and no other.
  await expect.poll(() => garden.devices(({ irrigation }) => irrigation.openSiteMask)).toBe(0b0001)

  await button('Back').tap()
  await tab('Me').tap()
  await button('Members and roles').tap()
  await button('Add member').tap()
  await field('Registered email').fill('partner@example.com')
  await button('Add as User').tap()
  await expect(text(/Ask them to create an account first/)).toBeVisible()
  await field('Registered email').fill(seeded.member.email)
  await tapTwice(button('Add as User'))
  await expect(text('Added as User')).toBeVisible()
  // The whole list is compared, so a second entry from the double tap would fail here.
  expect(world.yards.at(-1)?.members.map(({ role }) => role)).toEqual(['owner', 'user'])
})
