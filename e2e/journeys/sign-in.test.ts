/*
 * Follows a session from the first sign-in to its end, along with the forms for signing in and for
 * a new account. Tests that need a session get it from garden.openAs or garden.signIn, while those
 * about the forms just open the start page. A session is brought to its end by two separate means:
 * a fault makes the service's answers fail, and emptying garden.world.sessions takes the sessions
 * themselves away. Which of them is in force when the page asks again decides whether the user
 * ends at the sign-in screen or keeps the garden.
 */
import { createGate, expect, test } from './garden'
import { onScreen, show } from './on-screen'

test('from the splash to the sign-in screen to the four tabs', async ({ page, garden }) => {
  // The listeners are attached before the first page opens, so complaints during the start count
  // too. The list is checked after every tab has been open once.
  const complaints: string[] = []
  page.on('console', (message) => {
    if (message.type() === 'error' || message.type() === 'warning') complaints.push(message.text())
  })
  page.on('pageerror', (error) => complaints.push(error.message))

  await page.goto('/')
  await expect(page.getByRole('heading', { name: 'Sign in' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Sign in' })).toBeDisabled()
  await garden.signIn('owner')

  // Pages may have tabs of their own, which stand before the bar.
  const tab = (name: string) => onScreen(page).tab(name).last()
  const names = ['Home', 'Scenes', 'Automation', 'Me']
  // Given a list, toHaveText checks number and order as well: on Home, these four are the only
  // tabs.
  await expect(page.getByRole('tab')).toHaveText(names)
  await expect(tab('Home')).toHaveAttribute('aria-selected', 'true')
  for (const name of names) {
    await tab(name).tap()
    await expect(tab(name)).toHaveAttribute('aria-selected', 'true')
  }
  expect(complaints).toEqual([])
})

test('whoever comes back sees the splash until the session is read, and is still signed in', async ({
  page,
  garden,
}) => {
  await garden.openAs('member')
  // By now the session has to be renewed first.
  await page.clock.setFixedTime(Date.now() + 24 * 3_600_000)
  // Holds back the answer that renews the session, so the splash stays for as long as the test
  // looks at it. The route has to be in place before the reload that sends the request.
  const answers = createGate()
  await page.route(/\/auth\/v1\/token/, async (route) => {
    await answers.isOpen
    // Hands the request on to the handlers registered earlier, which continue() would pass by.
    await route.fallback()
  })
  await page.reload()
  const splash = page.getByRole('img', { name: 'Tidro Rudidev logo' })
  await expect(splash).toBeVisible()
  expect(await splash.boundingBox()).toMatchObject({ width: 180, height: 180 })

  answers.open()
  await expect(page.getByRole('tab', { name: 'Home' })).toHaveAttribute('aria-selected', 'true')
  await expect(page.getByRole('textbox', { name: 'Password' })).toBeHidden()
})

test('a wrong password is told, and what was typed stays', async ({ page }) => {
  await page.goto('/')
  await page.getByRole('textbox', { name: 'Email address' }).fill(' owner@example.com ')
  const password = page.getByRole('textbox', { name: 'Password' })
  await password.fill('x')
  // Enter sends the form, without the button.
  await password.press('Enter')
  await expect(page.getByText("Couldn't sign in")).toContainText('The account or password is incorrect')
  await expect(password).toHaveValue('x')
  await expect(page.getByRole('dialog')).toBeHidden()
})

test('a new account needs a good password, twice, and the agreement', async ({ page }) => {
  await page.goto('/')
  await page.getByRole('button', { name: 'Create account' }).tap()
  // The sign-in screen has a button of the same name. The locator is resolved anew at each use, so
  // after the tap it finds the one on the screen in front.
  const create = page.getByRole('button', { name: 'Create account' }).filter({ visible: true })

  await page.getByRole('textbox', { name: 'Email address' }).filter({ visible: true }).fill('new@example.com')
  await page
    .getByRole('textbox', { name: 'Password', exact: true })
    .filter({ visible: true })
    .fill('garden12')
  const unmetRule = page.getByRole('img', { name: 'Not met yet' })
  // The one rule still open is met by typing the same password again, so the count goes from 1 to
  // 0 without a change to the first field.
  await expect(unmetRule).toHaveCount(1)
  await page.getByRole('textbox', { name: 'Confirm password' }).fill('garden12')
  await expect(unmetRule).toHaveCount(0)
  await expect(create).toBeDisabled()
  await page.getByRole('checkbox', { name: /I have read/ }).tap()
  await expect(create).toBeEnabled()
})

test('a session that ended elsewhere asks once, and signing in again starts anew', async ({
  page,
  garden,
}) => {
  await garden.openAs('owner')
  const run = page.getByRole('button', { name: 'Run Evening welcome' })
  await run.waitFor()
  // Set only once the garden is loaded, so that running the scene is what meets the expired token.
  garden.switches.faults.set('*', 'token-expired')
  await run.tap()

  const alert = page.getByRole('alertdialog', { name: 'Sign in required' })
  await expect(alert).toHaveCount(1)
  // Both lines have to come before the tap. With the service answering again and the session gone
  // from the world, the app gives up the session; with the fault still on, it would stay in the
  // garden.
  garden.switches.faults.clear()
  garden.world.sessions = []
  await alert.getByRole('button', { name: 'Sign in again' }).tap()
  await expect(page.getByRole('heading', { name: 'Sign in' })).toBeVisible()
  await expect(page.getByText('Your session has expired.')).toBeVisible()
  // The notice belongs to the moment the session ended and doesn't outlast a reload.
  await page.reload()
  await expect(page.getByText('Your session has expired.')).toBeHidden()
  await garden.signIn('guest')
})

test('a garden whose session is over closes for whoever reads anew', async ({ page, garden }) => {
  const { button, heading } = onScreen(page)
  await garden.openAs('owner')
  await button('Run Evening welcome').waitFor()
  // A lost connection is no end of a session: after the reload the page says that favourites
  // couldn't be loaded, but stays signed in.
  garden.switches.faults.set('*', 'dropped')
  await page.reload()
  await button("Couldn't load favorites").waitFor()
  // The sessions go while the fault is still on, so no request in between can succeed with the old
  // one. The tap that reads again is then the first to learn that it is over.
  garden.world.sessions = []
  garden.switches.faults.clear()
  await button("Couldn't load favorites").tap()
  await expect(heading('Sign in')).toBeVisible()
})

test('a service that refuses everything takes no garden away', async ({ page, garden }) => {
  await garden.openAs('owner')
  const run = page.getByRole('button', { name: 'Run Evening welcome' })
  await run.waitFor()
  garden.switches.faults.set('*', 'token-expired')
  await run.tap()
  await page.getByRole('button', { name: 'Sign in again' }).tap()
  // The fault is still on here, so the app can't tell whether the session is over, and it keeps
  // the garden.
  await expect(page.getByText('Could not connect.')).toBeVisible()
  await expect(run).toBeVisible()
})

test('a password that was made visible is hidden again once the app leaves the front', async ({ page }) => {
  const { button, field } = onScreen(page)
  await page.goto('/')
  await field('Password').fill('garden-2026')
  await button(/Show password/).tap()
  await expect(field('Password')).not.toHaveAttribute('type', 'password')
  // Hiding and showing are both needed: the first makes the password unreadable again, the second
  // lets the test look at the field as the returning user sees it.
  await show(page, 'hidden')
  await show(page, 'visible')
  await expect(page.getByLabel('Password', { exact: true })).toHaveAttribute('type', 'password')
  await expect(button(/Show password/)).toBeVisible()
})
