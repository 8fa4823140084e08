/*
 * Journeys through things that go wrong: code that won't load, a screen that can't be drawn, a
 * second tab, a lost network, refused lists and full storage. Failures come from page routes, from
 * garden.switches.faults keyed by endpoint, or from the browser's storage quota. Most tests let
 * the app read what it needs, break something, check what is said meanwhile, then lift the failure
 * and expect the app to recover. Where recovery hangs on timers, a clock installed before openAs
 * is moved forward. Checks that a text is absent follow a wait for something visible, because they
 * would also pass on a screen that isn't drawn yet.
 */
import { expect, test } from './garden'
import { openScreen } from './inside-the-app'
import { onScreen } from './on-screen'

/**
 * Matches "/app.js" and "/app.js?v=1" but not "/app.json", since the ending must be followed by a
 * query or by nothing.
 */
const code = /\.(js|bundle)(\?|$)/

test('a screen whose code can’t be loaded says so, and comes with the next try', async ({ page, garden }) => {
  await garden.openAs('owner')
  await page.getByText('Patio strip').first().waitFor()
  // Blocked only once the home screen is there, so the app itself runs and just the code of the
  // next screen is refused.
  await page.route(code, (route) => route.abort())
  // Playwright runs openScreen inside the page and passes it a single serialised argument, which
  // is why name and parameters travel as a pair.
  await page.evaluate(openScreen, ['YardSwitch', undefined] as [string, undefined])
  const failure = page.getByText("Couldn't open this screen")
  // It tries for eight seconds.
  await expect(failure).toBeVisible({ timeout: 20_000 })

  // The block has to go before Retry is tapped, or the new attempt would fail as well.
  await page.unroute(code)
  await page.getByRole('button', { name: 'Retry' }).tap()
  await expect(failure).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Switch garden' })).toBeVisible()
})

test('a sheet whose code can’t be loaded comes once it can', async ({ page, garden }) => {
  await garden.openAs('owner')
  await page.getByText('Patio strip').first().waitFor()
  // The screen is opened while code still loads, so that only the sheet behind its button is
  // affected.
  await page.evaluate(openScreen, ['YardAreas', undefined] as [string, undefined])
  const add = onScreen(page).button('New area').first()
  await add.waitFor()
  // Listening starts before the tap, so the refusal can't be missed. It is awaited before the
  // block is lifted, which makes sure that a request really failed.
  const refused = page.waitForEvent('requestfailed', (request) => code.test(request.url()))
  await page.route(code, (route) => route.abort())
  await add.tap()
  await refused
  await page.unroute(code)
  // There is no second tap: the sheet must open from the first one.
  await expect(page.getByRole('dialog')).toBeVisible()
})

test('a language whose texts can’t be loaded is spoken once they can', async ({ page, garden }) => {
  let isBroken = true
  await page.route(code, async (route) => {
    // The address doesn't tell which file holds the Spanish texts, so each script is fetched and
    // searched for a Spanish phrase. Other scripts are passed on with the response already
    // fetched.
    const response = await route.fetch()
    const isSpanish = (await response.text()).includes('Condiciones de uso')
    await (isSpanish && isBroken ? route.abort() : route.fulfill({ response }))
  })
  await garden.openAs('owner')
  await page.evaluate(openScreen, ['Settings', undefined] as [string, undefined])
  await onScreen(page)
    .button(/^Language/)
    .tap()
  await page.getByRole('radio', { name: 'Español' }).tap()
  await expect(page.getByText(/^Couldn't load “Español” yet/)).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Settings' })).toBeVisible()

  // The handler reads this flag anew for every request, so changing it is enough and the route can
  // stay.
  isBroken = false
  // Nobody chooses Spanish again. The heading changes once the texts arrive.
  await expect(page.getByRole('heading', { name: 'Ajustes' })).toBeVisible()
})

test('a screen that can’t be drawn leaves the others alone', async ({ page, garden }) => {
  await garden.openAs('owner')
  await page.getByText('Patio strip').first().waitFor()
  // Its light is missing.
  await page.evaluate(openScreen, ['LightDevice', undefined] as [string, undefined])
  await expect(page.getByText('This screen stopped working')).toBeVisible()
  await onScreen(page).button('Back').tap()
  await expect(onScreen(page).text('Patio strip')).toBeVisible()
})

test('a second tab waits until the first is closed, and then has the phone’s copy', async ({
  page,
  garden,
  context,
}) => {
  await garden.openAs('owner')
  await page.getByText('Patio strip').first().waitFor()
  const second = await context.newPage()
  // The handler never connects to a server, so the second tab's sockets open but get no answers.
  // It must be in place before goto.
  await second.routeWebSocket(/./, () => {})
  await second.goto(page.url())
  await expect(second.getByText('Already open in another tab')).toBeVisible()
  await page.close()
  // The backend is out of its reach.
  await expect(second.getByText('Patio strip').first()).toBeVisible({ timeout: 20_000 })
})

test('a garden without a network is there after a restart, and whole again soon after the network is back', async ({
  page,
  garden,
}) => {
  await page.clock.install()
  await garden.openAs('owner')
  // Waits until a favorite is on the screen, so that there has been a good read before the network
  // goes.
  await page.getByRole('button', { name: 'Run Dinner outside' }).waitFor()
  garden.switches.faults.set('*', 'dropped')
  await page.reload()
  await expect(page.getByText("Couldn't load favorites")).toBeVisible()
  // The pattern leaves open whether it says on or off. Only after the network is back is "turn
  // off" expected in full.
  await expect(page.getByRole('button', { name: /^Patio strip, turn/ })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Pool lights' })).toBeVisible()
  await expect(page.getByText(/^Patio · As of /)).toBeVisible()
  await page.getByText('Patio strip').first().tap()
  await expect(onScreen(page).text(/^As of /)).toBeVisible()
  await onScreen(page).button('Back').tap()
  await page.getByText('Pool lights').first().tap()
  await expect(onScreen(page).text('Status unknown').first()).toBeVisible()
  // With the status unknown, no number of lit zones may be claimed.
  await expect(onScreen(page).text(/zones on/)).toHaveCount(0)
  await onScreen(page).button('Back').tap()
  await onScreen(page).tab('Automation').tap()
  await expect(onScreen(page).text("Couldn't load the controllers")).toBeVisible()
  await expect(onScreen(page).text(/Previously loaded/)).toHaveCount(0)
  await onScreen(page).tab('Home').tap()

  garden.switches.faults.clear()
  // Moves the timers on by ten seconds, so the recovery needs neither a reload nor a tap.
  await page.clock.fastForward(10_000)
  await expect(page.getByRole('button', { name: 'Run Dinner outside' })).toBeVisible()
  await expect(page.getByText("Couldn't load favorites")).toBeHidden()
  await expect(page.getByRole('button', { name: 'Patio strip, turn off' })).toBeVisible()
})

test('one refused list after another: everything comes by itself, wherever somebody waits for it', async ({
  page,
  garden,
}) => {
  const screen = onScreen(page)
  await page.clock.install()
  await garden.openAs('owner')
  await page.getByRole('button', { name: 'Patio strip, turn off' }).waitFor()

  // set() returns the map, so faults can be chained. The two lists fail in different ways, and
  // both must lead to the same notice and the same recovery.
  garden.switches.faults.set('device-list-v1', 'broken').set('app-scenes-v1', 'not-ok')
  await page.reload()
  const isPartlyUnread = screen.text('Not fully loaded')
  await expect(isPartlyUnread).toBeVisible()
  garden.switches.faults.clear()
  await page.clock.fastForward(10_000)
  await expect(page.getByRole('button', { name: 'Patio strip, turn off' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Run Dinner outside' })).toBeVisible()
  await expect(isPartlyUnread).toBeHidden()

  // Set just before the Automation tab is opened, so its reads of the schedules are the ones that
  // fail.
  garden.switches.faults.set('light-schedule-v1', 'token-expired').set('controller-schedule-v1', 'broken')
  await screen.tab('Automation').tap()
  await expect(screen.text(/^Devices needing attention/)).toBeVisible()
  garden.switches.faults.clear()
  await page.clock.fastForward(10_000)
  await expect(screen.text(/^Devices needing attention/)).toBeHidden()

  garden.switches.faults.set('light-effects-v1', 'unavailable')
  await screen.tab('Home').tap()
  await screen.text('Patio strip').first().tap()
  await screen.tab('My effects').tap()
  await expect(screen.text('Could not load. Please retry.')).toBeVisible()
  garden.switches.faults.clear()
  await page.clock.fastForward(10_000)
  await expect(screen.text('Could not load. Please retry.')).toBeHidden()
})

test('the second person on a full phone hears that devices are missing, and has them once there is room', async ({
  page,
  garden,
}) => {
  const screen = onScreen(page)
  await garden.openAs('owner')
  await garden.untilRead()
  // A DevTools session exists only in Chromium, so this test can't run in other browsers.
  const phone = await page.context().newCDPSession(page)
  const { origin } = new URL(page.url())
  // A quota of one byte leaves no room for anything new to be stored when the next person signs
  // in.
  await phone.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 })
  await screen.tab('Me').tap()
  await screen.button('Sign out').tap()
  await screen.sheetButton('Sign out').tap()
  await garden.signIn('member')
  // How many there is room for depends on the moment.
  const complaint = screen.text(/^(Not fully loaded|Couldn't load devices)$/)
  await expect(complaint).toBeVisible()

  // Leaving out quotaSize lifts the override. The devices must then appear without another sign-in
  // or reload.
  await phone.send('Storage.overrideQuotaForOrigin', { origin })
  await expect(screen.text('Patio strip')).toBeVisible({ timeout: 45_000 })
  await expect(complaint).toBeHidden()
})

test("what couldn't be read isn't said to be missing", async ({ page, garden }) => {
  const screen = onScreen(page)
  garden.switches.faults.set('device-list-v1', 'broken').set('light-groups-v1', 'broken')
  await garden.openAs('owner')
  await screen.tab('Scenes').tap()
  await expect(screen.text("Some groups couldn't be loaded")).toBeVisible()
  await screen.tab('Scenes').first().tap()
  await expect(screen.text(/^Light strip/).first()).toBeVisible()
  // An unread device keeps a general name, "Light strip". Calling it removed would draw a
  // conclusion from a failed read.
  await expect(screen.text('Removed device')).toHaveCount(0)
  await screen.button('Create').tap()
  await screen.button('New scene').tap()
  await screen.button('Add action').tap()
  await expect(screen.text("Garden data isn't available right now")).toBeVisible()

  // The device list can be read again, but the light groups are still broken and the controller
  // query now fails too. The reload starts from this mixture.
  garden.switches.faults.delete('device-list-v1')
  garden.switches.faults.set('controller-query-v1', 'broken')
  await page.reload()
  await screen.text('Pool lights').tap()
  await expect(screen.text(/^1 \/ 3 zones on$/)).toBeVisible()
  await screen.button('Back').tap()
  await screen.text('Patio strip').first().tap()
  await expect(screen.text('Lighting group')).toBeVisible()
  // The group list is still unread, so the strip may not be said to have no group.
  await expect(screen.text('Not in a group')).toHaveCount(0)
})

test("what couldn't be read isn't forgotten over what could", async ({ page, garden }) => {
  const screen = onScreen(page)
  const groups = ['Fence and pool', 'Pool lamps']
  await page.clock.install()
  await garden.openAs('owner')
  // Both groups must have been shown once, or there would be nothing to remember after the reload.
  for (const name of groups) await screen.button(`Toggle ${name}`).waitFor()

  garden.switches.faults.set('light-groups-v1', 'unavailable').set('controller-groups-v1', 'unavailable')
  await page.reload()
  // The device list is read anew after it.
  await screen.button('Pool lights, turn off').tap()
  await expect(screen.button('Pool lights, turn on')).toBeEnabled()
  for (const name of groups) await expect(screen.text(name)).toBeVisible()
  await screen.text('Patio strip').first().tap()
  await expect(screen.text('Lighting group')).toBeVisible()
  await expect(screen.text('Not in a group')).toHaveCount(0)
  await screen.button('Back').tap()

  garden.switches.faults.clear()
  await page.clock.fastForward(45_000)
  // The names stayed visible during the fault. The toggles becoming enabled shows that the groups
  // can be used again.
  for (const name of groups) await expect(screen.button(`Toggle ${name}`)).toBeEnabled()
})

test('nobody says what a group is made of before its strips are known', async ({ page, garden }) => {
  const screen = onScreen(page)
  garden.switches.faults.set('device-list-v1', 'unavailable')
  await garden.openAs('owner')
  await screen.text('Fence and pool').first().tap()
  // The group knows how many members it has even though the strips themselves are unread, so the
  // count may be shown.
  await expect(screen.text(/ 2 members /)).toBeVisible()
  await expect(screen.text("Garden data isn't available right now")).toBeVisible()
  // Which channels the members share depends on the strips, so nothing may be concluded about them
  // yet.
  await expect(screen.text('No shared color channels')).toHaveCount(0)
  await screen.button('Edit group').tap()
  await expect(screen.text('2 selected')).toBeVisible()
  await expect(screen.text('No matching eligible devices')).toHaveCount(0)
})
