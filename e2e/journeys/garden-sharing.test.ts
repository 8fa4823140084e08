/*
 * Plays out what happens when people join, leave or change roles in a garden, mostly as seen on
 * one phone. A test signs in through `garden.openAs` and taps through the app, while direct
 * changes to `garden.world` stand for what others do meanwhile. The app isn't told of such a
 * change and learns of it with a later request, so it matters whether the world is changed before
 * or after the app has read it. Gates and routes hold a request back until the test has left the
 * page that sent it.
 */
import { randomUUID } from 'node:crypto'
import type { Page } from '@playwright/test'
import { seeded } from '../../dev/cloud/seed'
import type { HandoverRow } from '../../dev/cloud/world'
import { createGate, expect, test } from './garden'
import { onScreen } from './on-screen'

/**
 * Works from any screen that shows the tab bar. The second "Sign out" is the one in the sheet that
 * asks for confirmation, and without it the session would stay.
 */
async function signOut(page: Page) {
  const { button, sheetButton, tab } = onScreen(page)
  await tab('Me').tap()
  await button('Sign out').tap()
  await sheetButton('Sign out').tap()
}

/**
 * Looks inside the dialog that names the member, because the page beneath has a "Remove from
 * garden" button of its own. A dialog about somebody else would not match.
 */
const agreeToRemove = (page: Page, name: string) =>
  page
    .getByRole('alertdialog', { name: `Remove ${name}` })
    .getByRole('button', { name: 'Remove' })
    .tap()

test('the owner invites somebody by mail address, who then sees the garden', async ({ page, garden }) => {
  const { button, field, tab, text } = onScreen(page)
  const yard = garden.world.yards[0]
  // The guest has to be out before the app reads the garden, or the invitation below would end
  // with "already a member".
  if (yard) yard.members = yard.members.filter(({ accountId }) => accountId !== seeded.guest.id)

  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Members and roles').tap()
  await button('Add member').tap()
  await field('Registered email').fill('nobody@example.com')
  await button('Add as User').tap()
  await expect(text('No account found with this email address')).toBeVisible()
  await field('Registered email').fill(seeded.member.email)
  await button('Add as User').tap()
  await expect(text('This account is already a member')).toBeVisible()
  // Capital letters in the address still have to lead to the same account.
  await field('Registered email').fill(seeded.guest.email.toUpperCase())
  await page.getByRole('radio', { name: 'Guest' }).tap()
  // The button carries the chosen role in its name, so finding it under this name also shows that
  // the radio was taken over.
  await button('Add as Guest').tap()
  await expect(button(/Greta/)).toContainText('Guest')

  await button(/Marco/).tap()
  await page.getByRole('radio', { name: 'Guest' }).tap()
  // Leaving with an unsaved role brings up a question. "Keep editing" has to preserve the choice,
  // since the save that follows relies on Guest still being selected.
  await button('Back').tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Keep editing' }).tap()
  await button('Save role').tap()
  await expect(button(/Marco/)).toContainText('Guest')
  await button(/Marco/).tap()
  await button('Remove from garden').tap()
  await agreeToRemove(page, 'Marco')
  await expect(text('Member removed')).toBeVisible()
  await expect(button(/Marco/)).toBeHidden()

  await button('Back').tap()
  await signOut(page)
  // The same page is used by the next person, so this also covers an app that has just been used
  // by the owner.
  await garden.signIn('guest')
  await tab('Me').tap()
  await expect(button('Garden management')).toContainText('Garden by the pool')
  await button('Garden management').tap()
  await expect(text("You're a guest here")).toBeVisible()
  await expect(button('Delete garden')).toBeHidden()
})

test('whoever adds or removes a member and leaves at once may rely on it', async ({ page, garden }) => {
  const { button, field, tab, text } = onScreen(page)
  const [pool] = garden.world.yards
  if (!pool) throw new Error('the world lacks a garden')
  pool.members = pool.members.filter(({ accountId }) => accountId !== seeded.guest.id)
  // A deep copy, as a spread alone would let both gardens share one member list. It is made after
  // the guest was taken out, so she is missing from Cabin too.
  garden.world.yards.push({ ...structuredClone(pool), id: crypto.randomUUID(), name: 'Cabin' })
  // Declared with `let` because the handler below looks the variable up at each request. A new
  // gate put here later holds back later requests, while those that waited for the old one are
  // unaffected.
  let search = createGate()
  await page.route(/member-directory-v1/, async (route) => {
    await search.isOpen
    await route.fallback()
  })
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Members and roles').tap()
  await button('Add member').tap()
  await field('Registered email').fill(seeded.guest.email)
  await button('Add as User').tap()
  await button('Back').tap()
  // The page for adding is closed by now, so Greta can only turn up in the list if the request
  // outlives the page that sent it.
  search.open()
  await button(/Greta/).tap()

  const removal = createGate()
  await page.route(/remove_yard_member_v1/, async (route) => {
    await removal.isOpen
    // The request never gets to the backend, so Greta stays a member there and the app has to
    // report the failure after her page was left.
    await route.fulfill({ status: 503 })
  })
  await button('Remove from garden').tap()
  await agreeToRemove(page, 'Greta')
  await button('Back').tap()
  removal.open()
  await expect(text("Couldn't remove the member")).toBeVisible()

  // The first gate is open for good. A fresh one has to be in place before the next tap, or the
  // search would be answered before the owner has left.
  search = createGate()
  await button('Add member').tap()
  await field('Registered email').fill('nobody@example.com')
  await button('Add as User').tap()
  await button('Back').tap()
  await button('Back').tap()
  await tab('Home').tap()
  await button(/Switch garden/).tap()
  await page.getByRole('radio', { name: /^Cabin/ }).tap()
  // Waits until the other garden is really open. Only then is the search let go, so its failure
  // has to be reported although the screen now belongs to Cabin.
  await expect(button(/^Cabin/)).toBeVisible()
  search.open()
  await expect(text("Couldn't add the member")).toBeVisible()
})

test('whoever is added on two phones at once is a member already', async ({ page, garden }) => {
  const { button, field, tab, text } = onScreen(page)
  const [pool] = garden.world.yards
  if (!pool) throw new Error('the world lacks a garden')
  // Keeps the guest's own entry, so that it can be put back unchanged in the middle of the
  // request.
  const guest = pool.members.filter(({ accountId }) => accountId === seeded.guest.id)
  pool.members = pool.members.filter(({ accountId }) => accountId !== seeded.guest.id)
  await page.route(/member-directory-v1/, async (route) => {
    // The search still finds somebody who isn't a member. The entry is put back just before the
    // next request with another action goes on, as if a second phone had been quicker.
    if (route.request().postDataJSON().action !== 'find') pool.members.push(...guest)
    await route.fallback()
  })
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Members and roles').tap()
  await button('Add member').tap()
  await field('Registered email').fill(seeded.guest.email)
  await button('Add as User').tap()
  await expect(text('This account is already a member')).toBeVisible()
})

test('the page of a member who is gone meanwhile says so and closes', async ({ page, garden }) => {
  const { button, tab, text } = onScreen(page)
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Members and roles').tap()
  await button(/Marco/).tap()
  await page.getByRole('radio', { name: 'Guest' }).tap()
  // The choice of a role is made, and all reading has to be over before Marco disappears. A read
  // still under way could notice it first, and then "Save role" would not be what finds out.
  await garden.untilRead()
  const [yard] = garden.world.yards
  if (yard) yard.members = yard.members.filter(({ accountId }) => accountId !== seeded.member.id)
  await button('Save role').tap()
  await expect(text('“Marco” is no longer in this garden')).toBeVisible()
  await expect(button('Add member')).toBeVisible()
  await expect(button(/Marco/)).toBeHidden()
})

test('a guest whom the owner makes a user may switch once he is back on the home tab', async ({
  page,
  garden,
}) => {
  const { button, tab } = onScreen(page)
  await garden.openAs('guest')
  await expect(button('Run Evening welcome')).toBeDisabled()
  await tab('Me').tap()
  // The role changes while the guest is on another tab, and nothing tells the app. Coming back to
  // Home has to be enough to enable the button, with no reload.
  const guest = garden.world.yards[0]?.members.find(({ accountId }) => accountId === seeded.guest.id)
  if (guest) guest.role = 'user'
  await tab('Home').tap()
  await expect(button('Run Evening welcome')).toBeEnabled()
})

test('a user who was made the owner may add a device at once', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  await garden.openAs('member')
  // Makes sure that the app has read the garden with the old role. Without this wait it might see
  // the owner's role from the start, and the test would show nothing.
  await button('Run Evening welcome').waitFor()
  const member = garden.world.yards[0]?.members.find(({ accountId }) => accountId === seeded.member.id)
  if (member) member.role = 'owner'
  await button('Add device').first().tap()
  await button('strip · Add').tap()
  await button('Find and add').waitFor()
  await expect(text('Garden owner required')).toBeHidden()
})

test('nobody tells a guest to add devices', async ({ page, garden }) => {
  const { tab, text } = onScreen(page)
  // Emptied before signing in, so the very first picture is already the one without devices.
  garden.world.devices = []
  await garden.openAs('guest')
  await expect(text('No devices yet')).toBeVisible()
  await expect(text(/^Add a light/)).toBeHidden()
  await tab('Automation').tap()
  await expect(text('No time automations yet')).toBeVisible()
  await expect(text(/^Add a device first/)).toBeHidden()
})

test('a member who loses his rights is told so, and why there is no garden left', async ({
  page,
  garden,
}) => {
  const { button, text } = onScreen(page)
  await garden.openAs('member')
  // The switch is on the screen, so the app has taken him for a user before his role is lowered
  // below.
  await button('Fence strip, turn on').waitFor()
  const [yard] = garden.world.yards
  // This is the entry in the world itself and not a copy, so setting `me.role` changes what the
  // backend goes by.
  const me = yard?.members.find(({ accountId }) => accountId === seeded.member.id)
  if (!yard || !me) throw new Error('The garden has no member')
  me.role = 'guest'
  await button('Fence strip, turn on').tap()
  await expect(text("You're a guest in “Garden by the pool” now and can only view it")).toBeVisible()
  await expect(text("You're a guest here")).toBeVisible()

  me.role = 'user'
  // The app has just learned that he is a guest. Reading everything anew lets it find the role of
  // a user again.
  await page.reload()
  await button('Fence strip, turn on').tap()
  // The name alone could already have changed while the command is still running. Waiting for
  // `aria-busy=false` as well keeps the next tap from falling into the first one.
  await button('Fence strip, turn off').and(page.locator('[aria-busy=false]')).waitFor()
  // Compares the objects themselves, which works because `me` was taken from this very list and
  // never copied.
  yard.members = yard.members.filter((member) => member !== me)
  await button('Fence strip, turn off').tap()
  await text('No gardens yet').waitFor()
  // The message may stand in more than one place, and an expectation on several matches would fail
  // without `first`.
  await expect(text('You no longer have access to “Garden by the pool”').first()).toBeVisible()
})

test('a member sees beforehand that only the owner moves a device', async ({ page, garden }) => {
  const { button, tab, text } = onScreen(page)
  await garden.openAs('member')
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Areas and devices').tap()
  await button(/^Patio/).tap()
  await button(/^Patio strip/).tap()
  await expect(text('Only the garden owner can change these settings')).toBeVisible()
  await expect(page.getByRole('radio', { name: /^Lawn/ })).toBeDisabled()
  await expect(button('Save area')).toHaveCount(0)
})

test('an installer hands the garden over and takes it back', async ({ page, garden }) => {
  const { button, field, heading, sheetButton, tab, text } = onScreen(page)
  // The seeded roles are turned round before signing in: the installer owns the garden, and Olivia
  // is a guest to whom it can be handed.
  for (const member of garden.world.yards[0]?.members ?? []) {
    if (member.accountId === seeded.installer.id) member.role = 'owner'
    if (member.accountId === seeded.owner.id) member.role = 'guest'
  }
  await garden.openAs('installer')
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Hand over garden').tap()
  await field("Customer's email").fill(seeded.installer.email)
  await button('Find customer').tap()
  await expect(text("That's your own account")).toBeVisible()
  await field("Customer's email").fill(seeded.owner.email)
  await button('Find customer').tap()
  await expect(text('Olivia')).toBeVisible()
  await expect(text(`${seeded.owner.email} becomes the owner`)).toBeVisible()
  await button('Hand over').last().tap()
  await expect(text('Garden handed over')).toBeVisible()

  await button('Garden management').tap()
  await expect(text('24 h left to undo the handover')).toBeVisible()
  await button('Take the garden back').tap()
  const takeBack = sheetButton('Take back')
  // Differs from the real name only in its first letter, so the comparison has to respect
  // capitals, unlike the search for a mail address.
  await field('Type the name the garden had at handover').fill('garden by the pool')
  await expect(takeBack).toBeDisabled()
  await field('Type the name the garden had at handover').fill('Garden by the pool')
  await takeBack.tap()
  await expect(text('The garden is yours again')).toBeVisible()
  await expect(heading("Can't be undone")).toBeVisible()
})

test('a garden is deleted by typing its name', async ({ page, garden }) => {
  const { button, field, tab, text } = onScreen(page)
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Garden management').tap()
  await button('Delete garden').tap()
  // Only the beginning of the name, which must not be enough.
  await field('Garden name').fill('Garden')
  await expect(text("The name doesn't match")).toBeVisible()
  await field('Garden name').fill('Garden by the pool')
  // Submits with the keyboard, so the way without the button is covered as well.
  await field('Garden name').press('Enter')
  await expect(text('Garden deleted')).toBeVisible()
  await expect(button('Garden management')).toContainText('No gardens yet')
  // The backend's list is empty, so the garden is gone there and not just from the screen.
  expect(garden.world.yards).toEqual([])
})

test('after giving a garden away, its former owner opens another one, network or not', async ({
  page,
  garden,
}) => {
  const { button, heading, tab, text } = onScreen(page)
  const [yard] = garden.world.yards
  // The copy keeps its members and their roles, so the owner still owns this second garden after
  // giving away the first.
  if (yard) garden.world.yards.push({ ...structuredClone(yard), id: randomUUID(), name: 'Cabin by the lake' })
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Members and roles').tap()
  await button(/Marco/).tap()
  await button('Make owner').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Make owner' }).tap()
  await expect(text('The garden has a new owner')).toBeVisible()

  await button('Garden management').tap()
  await expect(button('Delete garden')).toBeHidden()
  await button('Switch garden').tap()
  await expect(page.getByRole('radio', { name: /Garden by the pool/ })).toContainText('Protected')
  // Capitals have to find "lake" too. The search leaves a single garden, which is why the radio
  // below can be tapped without a name; with two of them the tap would fail.
  await page.getByRole('textbox', { name: 'Search gardens' }).fill('LAKE')
  // Set only once the list is on the screen, so choosing from it has to work with what the phone
  // already knows.
  garden.switches.faults.set('*', 'dropped')
  await page.getByRole('radio').tap()
  await expect(text('Switched to Cabin by the lake')).toBeVisible()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(heading('Garden management')).toBeVisible()
  await expect(text('Cabin by the lake · Owner')).toBeVisible()

  // Whose garden it is, this phone knows by itself; who else is in it comes with the network.
  await button(/^Members/).tap()
  await expect(text("Garden data isn't available right now")).toBeVisible()
  garden.switches.faults.clear()
  await button('Reload').tap()
  await expect(button(/Marco/)).toBeVisible()
})

test('whoever was made the owner sees the roles, but can’t choose any while the garden is protected', async ({
  page,
  garden,
}) => {
  const { button, sheetButton, tab, text } = onScreen(page)
  await garden.openAs('owner')
  await tab('Me').tap()
  await button('Members and roles').tap()
  await button(/Marco/).tap()
  await button('Make owner').tap()
  await sheetButton('Make owner').tap()
  await expect(text('The garden has a new owner')).toBeVisible()

  // Both people use the same phone in turn. The one who signs in next has just been made the owner
  // by the other.
  await signOut(page)
  await garden.signIn('member')
  await tab('Me').tap()
  await button('Members and roles').tap()
  await button(/Olivia/).tap()
  await expect(text("Members can't be changed")).toBeVisible()
  // Giving the garden away has turned Olivia from owner into guest, and her page shows that role
  // even though it can't be changed now.
  await expect(page.getByRole('radio', { name: 'Guest' })).toBeChecked()
  await expect(page.getByRole('radio', { name: 'User' })).toBeDisabled()
})

test('a new owner adds members from the second day on, whatever the phone knew before', async ({
  page,
  garden,
}) => {
  const { button, field, sheetButton, text } = onScreen(page)
  const [yard] = garden.world.yards
  if (!yard) throw new Error('the world lacks a garden')
  // Signs in before the roles change, so the phone starts out knowing him as a mere user.
  await garden.openAs('member')
  for (const member of yard.members) {
    // The new owner is tested for first, so he can't be demoted by the second branch. Whatever the
    // order of the list, one owner is left.
    if (member.accountId === seeded.member.id) member.role = 'owner'
    else if (member.role === 'owner') member.role = 'guest'
  }
  // The record of the change, protected for 86,400,000 ms from now, which is 24 hours. It stays in
  // a variable because the test alters it further down.
  const row: HandoverRow = {
    id: randomUUID(),
    yard_id: yard.id,
    kind: 'member_owner_change',
    status: 'applied',
    from_owner_id: seeded.owner.id,
    to_owner_id: seeded.member.id,
    yard_name_snapshot: yard.name,
    initiated_at: new Date().toISOString(),
    protected_until: new Date(Date.now() + 86_400_000).toISOString(),
    revoked_at: null,
  }
  garden.world.handovers.push({ row, formerMembers: [] })
  await button(/Switch garden/).tap()
  await sheetButton('Add member').tap()
  await expect(text("Members can't be changed")).toBeVisible()

  // The world holds this same object, so the protection now ends at the moment it began, which has
  // passed. A day goes by without waiting or touching the clock.
  row.protected_until = row.initiated_at
  await button('Back').tap()
  // The sheet is opened again rather than the app reloaded, so the refusal seen a moment ago must
  // not stick.
  await button(/Switch garden/).tap()
  await sheetButton('Add member').tap()
  await expect(field('Registered email')).toBeVisible()
})
