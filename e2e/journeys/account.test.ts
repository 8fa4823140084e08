/*
 * Drives the app in a browser through everything that concerns an account: registering, a
 * forgotten password, signing out, changing the language and deleting. Each test acts through what
 * is on the screen and reads or changes the cloud behind it through the garden, whose world holds
 * mails, accounts and yards. Faults switched on there make requests fail until they are cleared,
 * which is how the tests reach lost answers and second tries.
 */
import type { Page } from '@playwright/test'
import { seeded, seededPassword } from '../../dev/cloud/seed'
import { expect, type Garden, test } from './garden'
import { onScreen, tapGrey } from './on-screen'

// The position is granted beforehand, so no question from the browser gets in the way. The first
// test finds the longitude again in its new garden.
test.use({ permissions: ['geolocation'], geolocation: { longitude: 2.35, latitude: 48.85 } })

test('somebody new registers, confirms the mail and creates a garden', async ({ page, garden }) => {
  const { button, field, heading, tab, text } = onScreen(page)
  await page.goto('/')
  await button('Create account').tap()
  // Typed with spaces around it and a capital on purpose; further down the same account is found
  // by the plain address in small letters.
  await field('Email address').fill(' Nina@example.com ')
  await field('Password').fill('garden12')
  await field('Confirm password').fill('garden12')
  await page.getByRole('checkbox', { name: /I have read/ }).tap()
  await button('Create account').tap()

  await expect(heading('Check your email')).toBeVisible()
  // Another mail can't be asked for right after the first.
  await expect(button(/Send again/)).toBeDisabled()
  // The phone may close the app while they look for the mail.
  await page.goto('/')
  // Signing in with an address that isn't confirmed yet has to lead back to the code, not to an
  // error.
  await field('Email address').fill('nina@example.com')
  await field('Password').fill('garden12')
  await button('Sign in').tap()
  await expect(heading('Check your email')).toBeVisible()
  const code = garden.world.mails[0]?.code ?? ''
  // Surely a wrong code: zeros, unless the mailed one happens to be just that, and then ones.
  await field('Enter code').fill(code === '000000' ? '111111' : '000000')
  await button('Verify').tap()
  await expect(text("Couldn't verify the code")).toBeVisible()
  // Entered as people copy it, with a gap in the middle: 123456 becomes '123 456' and must still
  // count.
  await field('Enter code').fill(`${code.slice(0, 3)} ${code.slice(3)}`)
  await button('Verify').tap()

  await tab('Me').tap()
  await expect(text('Nina@example.com'.toLowerCase())).toBeVisible()
  await button('Garden management').tap()
  await button('Create garden').tap()
  await field('Garden name').fill('Linden Garden')
  await field('Address').fill('12 Lime Walk')
  // Name and address are there but no area, so the button stays grey. A tap on it has to say what
  // is missing.
  await expect(button('Create garden')).toBeDisabled()
  await tapGrey(button('Create garden'))
  await expect(text('Still missing: Areas').first()).toBeVisible()
  await button('Patio').tap()
  // The space at the end has to be gone in the saved name, which is compared below.
  await field('Your own').fill('Roof ')
  await field('Your own').press('Enter')
  await button('Create garden').tap()

  await expect(text('Garden created')).toBeVisible()
  await expect(heading('Garden management')).toBeVisible()
  await expect(text('12 Lime Walk')).toBeVisible()
  // New yards and areas are added at the end, so the last entries are the ones made here.
  expect(garden.world.yards.at(-1)).toMatchObject({ name: 'Linden Garden', longitude: 2.35 })
  expect(garden.world.areas.slice(-2).map(({ name }) => name)).toEqual(['Patio', 'Roof'])
})

// Registers three times with one address: the second password is refused while the first code is
// pending, and the first password leads back to that code.
test('a code that was mailed a moment ago counts for the password of then only', async ({ page, garden }) => {
  const { button, field, heading, tab, text } = onScreen(page)
  // Fills in the passwords only. The address and the ticked box have to survive going back, or the
  // later calls couldn't succeed.
  const register = async (password: string) => {
    await field('Password').fill(password)
    await field('Confirm password').fill(password)
    await button('Create account').tap()
  }
  await page.goto('/')
  await button('Create account').tap()
  await field('Email address').fill('Nina@example.com')
  await page.getByRole('checkbox', { name: /I have read/ }).tap()
  await register('garden12')
  await expect(heading('Check your email')).toBeVisible()
  // By default a name matches any button that contains it, so the exact one is asked for.
  await page.getByRole('button', { name: 'Back', exact: true }).tap()
  await register('garden13')
  await expect(text("Couldn't create the account")).toBeVisible()
  await register('garden12')

  const code = garden.world.mails[0]?.code ?? ''
  await field('Enter code').fill(code === '000000' ? '111111' : '000000')
  await button('Verify').tap()
  await expect(text("Couldn't verify the code")).toBeVisible()
  // Tapping the field after a wrong code has to select its six digits, so that typing replaces
  // them instead of adding to them.
  await field('Enter code').tap()
  // Nobody types as fast as a test, which would begin before the old code is selected.
  await expect.poll(() => page.evaluate(() => getSelection()?.toString())).toHaveLength(6)
  await page.keyboard.type(code)
  await button('Verify').tap()
  await expect(tab('Home')).toBeVisible()
})

test('a forgotten password is replaced by a code from the mail', async ({ page, garden }) => {
  const { button, field, heading, tab, text } = onScreen(page)
  await forgetPassword(page, garden)
  // The code is already used up, so a reload has to come back to this step and not to the
  // beginning.
  await page.reload()
  await expect(heading('Choose a new password')).toBeVisible()

  await field('New password').fill('short')
  await field('Confirm new password').fill('short')
  await expect(button('Save and sign in')).toBeDisabled()
  await field('New password').fill('better-garden-1')
  await field('Confirm new password').fill('better-garden-1')
  // The request gets through but its answer doesn't, so the app can't know whether the password
  // was changed. Saving the same one again must then lead to the home page.
  garden.switches.faults.set('user', 'answer-lost')
  await button('Save and sign in').tap()
  await expect(text(/connect to the network/)).toBeVisible()

  garden.switches.faults.clear()
  await button('Save and sign in').tap()
  await expect(tab('Home')).toBeVisible()
})

test('whoever turns back from a new password signs in with the old one', async ({ page, garden }) => {
  const { button, field, heading, tab } = onScreen(page)
  await forgetPassword(page, garden)
  await button('Back').tap()
  await expect(heading('Which account is it?')).toBeVisible()
  // The code is used up, and nobody gets another one so soon.
  await button('Send code').tap()
  await expect(heading('Choose a new password')).toBeVisible()
  // The first step back leads to the question about the account, the second to signing in.
  await button('Back').tap()
  await button('Back').tap()

  await field('Email address').fill(seeded.owner.email)
  await field('Password').fill(seededPassword)
  await button('Sign in').tap()
  await tab('Me').tap()
  await expect(page.getByText(seeded.owner.email)).toBeVisible()
})

// Goes the whole way with the Enter key, without a tap on any button after the first.
test("a forgotten password is replaced with the keyboard's own key", async ({ page, garden }) => {
  const { button, field, tab } = onScreen(page)
  await page.goto('/')
  await button('Forgot password?').tap()
  await field('Email address').fill(seeded.owner.email)
  await field('Email address').press('Enter')
  // Five digits are too few, so Enter must not use up the code or leave the field; the full code
  // is entered there next.
  await field('Enter code').fill('12345')
  await field('Enter code').press('Enter')
  await field('Enter code').fill(garden.world.mails[0]?.code ?? '')
  await field('Enter code').press('Enter')
  await field('New password').fill('better-garden-1')
  await field('New password').press('Enter')
  // Enter in the first field moves on to the second one. The password is then typed without
  // tapping, so it lands wherever the focus really is.
  await expect(field('Confirm new password')).toBeFocused()
  await page.keyboard.type('better-garden-1')
  await page.keyboard.press('Enter')
  await expect(tab('Home')).toBeVisible()
})

test('a code that was sent again counts, although the answer got lost', async ({ page, garden }) => {
  const { button, field, heading, text } = onScreen(page)
  // Has to come before the page is opened, so that its timers run on the clock that is moved
  // below.
  await page.clock.install()
  await page.goto('/')
  await button('Forgot password?').tap()
  await field('Email address').fill(seeded.owner.email)
  await button('Send code').tap()
  await expect(heading('Check your email')).toBeVisible()
  // The page's clock doesn't reach the cloud, so the mails there are made old by hand. Otherwise
  // they would still count as just sent when the page allows another.
  for (const mail of garden.world.mails) mail.sentAt = new Date(0).toISOString()
  await page.clock.fastForward(60_000)
  garden.switches.faults.set('otp', 'answer-lost')
  await button('Send again').tap()
  await expect(text(/connect to the network/)).toBeVisible()

  garden.switches.faults.clear()
  await button('Send again').tap()
  // The mail went out the first time, though the page never heard of it. The second try must end
  // in the usual countdown and not in an error.
  await expect(button(/Send again in/)).toBeDisabled()
  await expect(text(/Couldn't send the code/)).toHaveCount(0)
})

test('signing out works without a network, and lasts', async ({ page, garden }) => {
  const { button, heading, sheetButton, tab } = onScreen(page)
  await garden.openAs('owner')
  // Waits until the home page is filled before the network goes, so that only the signing out has
  // to do without it.
  await button('Run Dinner outside').waitFor()
  await tab('Me').tap()
  garden.switches.faults.set('*', 'dropped')
  await button('Sign out').tap()
  await expect(page.getByText('To sign in again you need a network')).toBeVisible()
  await sheetButton('Sign out').tap()
  await expect(heading('Sign in')).toBeVisible()
  garden.switches.faults.clear()
  // With the network back, a session that had merely been hidden would show itself after the
  // reload.
  await page.reload()
  await expect(heading('Sign in')).toBeVisible()
})

test('another language reaches what was drawn before', async ({ page, garden }) => {
  const { button, tab, text } = onScreen(page)
  await garden.openAs('owner')
  await tab('Automation').tap()
  // The list has to be drawn once in English first; only then does the end show that text already
  // drawn is translated too.
  await expect(text(/^Daily · Patio strip/)).toBeVisible()
  await tab('Me').tap()
  await button(/^Settings/).tap()
  await button(/^Language/).tap()
  await page.getByRole('radio', { name: 'Español' }).tap()
  // From here on the buttons go by their Spanish names, since the choice takes effect at once. The
  // name of the strip is the user's own and stays.
  await button('Atrás').tap()
  await tab('Automatización').tap()
  await expect(text(/^Cada día · Patio strip/)).toBeVisible()
})

test('whoever was just made the owner hears which garden goes with the account', async ({ page, garden }) => {
  const { button, tab, text } = onScreen(page)
  await garden.openAs('member')
  await button('Fence strip, turn on').waitFor()
  await tab('Me').tap()
  await expect(button(/^Account details/)).toContainText('User')
  // Changed in the cloud while the app still shows the old role, so the question about deleting
  // has to find out anew who owns the garden.
  for (const each of garden.world.yards[0]?.members ?? [])
    each.role = each.accountId === seeded.member.id ? 'owner' : 'guest'
  await button('Delete account').tap()
  await expect(text('Deleted for everyone: Garden by the pool')).toBeVisible()
})

test('whoever deletes an account hears that its gardens are unknown', async ({ page, garden }) => {
  const { button, tab } = onScreen(page)
  // Set before the app opens, so it never gets a list of gardens that it could fall back on.
  garden.switches.faults.set('list_yards_v1', 'broken')
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Delete account').tap()
  await expect(page.getByRole('dialog').getByText("Couldn't load gardens")).toBeVisible()
})

test('an account is deleted with one request, however often it is tried', async ({ page, garden }) => {
  const { button, heading, sheetButton, tab, text } = onScreen(page)
  // Collects what each request to delete carries, so that the tries can be compared at the end.
  const requests: string[] = []
  page.on('request', (request) => {
    if (request.url().includes('account-delete')) requests.push(request.postData() ?? '')
  })
  await garden.openAs('guest')
  await tab('Me').tap()
  await button('Delete account').tap()
  // Switched on only once the question is open, so that nothing but the deletion itself fails.
  garden.switches.faults.set('*', 'unavailable')
  const confirm = sheetButton('Delete account')
  await confirm.tap()
  await expect(text("Couldn't delete the account")).toContainText("Your account hasn't changed")

  garden.switches.faults.clear()
  await confirm.tap()
  await expect(heading('Sign in')).toBeVisible()
  expect(garden.world.accounts.some(({ id }) => id === seeded.guest.id)).toBe(false)
  // A set keeps equal bodies once. However many tries there were, they must all have carried the
  // same request.
  expect(new Set(requests).size).toBe(1)
})

test('an account is gone at the second try when the answer to the first got lost', async ({
  page,
  garden,
}) => {
  const { button, heading, sheetButton, tab } = onScreen(page)
  await garden.openAs('guest')
  await tab('Me').tap()
  await button('Delete account').tap()
  await page.route(/account-delete/, (route) => {
    // The fault begins with the deletion itself, so whatever was asked before still gets its
    // answer. The request is then passed on as usual.
    garden.switches.faults.set('*', 'answer-lost')
    return route.fallback()
  })
  await sheetButton('Delete account').tap()
  await expect(page.getByRole('dialog').getByText(/Check your network/)).toBeVisible()
  // Taken away before the second try, which would otherwise switch the fault on again.
  await page.unroute(/account-delete/)

  // Not sooner, or whatever else asks the cloud learns first that the account is gone.
  await page.route(/auth\/v1\/user/, (route) => {
    // The network comes back only when the app asks about the user.
    garden.switches.faults.clear()
    return route.fallback()
  })
  // Now and then it does all the same, and the question closes by itself.
  await sheetButton('Delete account')
    .tap({ timeout: 5_000 })
    .catch(() => {})
  await expect(heading('Sign in')).toBeVisible()
})

/** Ends where a new password is chosen. */
async function forgetPassword(page: Page, { world }: Garden) {
  const { button, field, heading } = onScreen(page)
  await page.goto('/')
  await button('Forgot password?').tap()
  await field('Email address').fill(seeded.member.email)
  await button('Send code').tap()
  await expect(heading('Check your email')).toBeVisible()
  // Whoever goes back to check the address gets no second mail so soon, and the first code still works.
  await button('Back').tap()
  await button('Send code').tap()
  await expect(heading('Check your email')).toBeVisible()
  // Two mails were asked for but only one was sent, so the first entry still has the code that
  // counts.
  await field('Enter code').fill(world.mails[0]?.code ?? '')
  await button('Verify').tap()
  await expect(heading('Choose a new password')).toBeVisible()
}
