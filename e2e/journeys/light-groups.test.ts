/*
 * Tries out groups of light strips in a browser: making, renaming and dissolving them, lighting
 * them as one, and playing effects on them through the cloud or Bluetooth. The tests prepare
 * strips and groups in garden.world before opening the garden, act on the page, and then compare
 * the screen with the states of the strips. Faults, delays and offline strips are set on
 * garden.switches just before the step that should meet them. Edits made in the world in the
 * middle of a test play the part of somebody else.
 */
import type { Page } from '@playwright/test'
import { seeded } from '../../dev/cloud/seed'
import type { World } from '../../dev/cloud/world'
import { expect, type Garden, test } from './garden'
import { onScreen, saveNewEffect, show } from './on-screen'

/**
 * Finds bound strips by name. They come in the order of the world's devices, not of the names
 * given, and a name that fits no bound strip is left out without an error.
 */
function stripsNamed(world: World, ...names: string[]) {
  const strips = world.devices.flatMap((device) =>
    device.kind === 'light-strip' && device.binding && names.includes(device.binding.name) ? device : [],
  )
  // The ids are fixed at the time of the call, while states reads the strips again whenever it's
  // called. The states aren't copied, so a test can also change a strip through them.
  return {
    ids: strips.flatMap(({ binding }) => binding?.deviceId ?? []),
    states: () => strips.map(({ state }) => state),
  }
}

/**
 * Puts a group straight into the world, at the end of the list, where tests find it again with
 * at(-1). It begins at revision 1 in the first seeded area. Call it before the garden is opened.
 */
const addGroup = (world: World, name: string, memberIds: string[]) =>
  world.lightGroups.push({
    id: crypto.randomUUID(),
    yardId: seeded.yardId,
    name,
    areaId: seeded.areaIds[0],
    memberIds,
    homeVisible: true,
    revision: 1,
  })

test('two strips become a group and are lit as one', async ({ page, garden }) => {
  const { button, field, text, tab } = onScreen(page)
  const { states } = stripsNamed(garden.world, 'Patio strip', 'Fence strip')
  await garden.openAs('owner')
  await text('Patio strip').first().tap()
  // The patio strip has no group yet, so this leads to the form for a new one.
  await button(/^Lighting group/).tap()
  await expect(button('Save')).toBeDisabled()
  await field('Search eligible devices').fill('fence')
  // The search leaves the fence strip as the result to select. Clearing the search keeps it
  // selected, and the patio strip ticked afterwards makes two members.
  await button('Select results').tap()
  await page.getByRole('button', { name: 'Clear', exact: true }).tap()
  await page.getByRole('checkbox', { name: 'Patio strip' }).tap()
  await field('Group name').fill('Stairs')
  // The cloud stores the group, but its answer gets lost, so the page has to take the save for a
  // failed one.
  garden.switches.faults.set('light-groups-v1', 'answer-lost')
  await button('Save').tap()
  await expect(text(/Check your network/)).toBeVisible()

  garden.switches.faults.clear()
  // Counted after the lost answer, when the group already exists. The second save therefore has to
  // change that group and must not add another.
  const groupCount = garden.world.lightGroups.length
  // The spaces around the name are gone later, where the button is called “Terrace · Turn off”.
  await field('Group name').fill('  Terrace ')
  await button('Save').tap()
  await expect(text(/2 members/)).toBeVisible()
  expect(garden.world.lightGroups).toHaveLength(groupCount)
  await page.getByRole('radio', { name: 'Violet' }).filter({ visible: true }).tap()
  await expect(text('2/2 all succeeded').first()).toBeVisible()
  expect(states()).toMatchObject([{ colorMode: 'rgb' }, { colorMode: 'rgb' }])
  await tab('Ambient effects').last().tap()
  await button('Aurora').tap()
  // Waits until the effect has been dealt with, so that turning off is a step of its own.
  await expect(button('Aurora')).toBeEnabled()
  await button('Terrace · Turn off').tap()
  await expect(button('Terrace · Turn on')).toBeEnabled()
  await expect.poll(() => states().map(({ on }) => on)).toEqual([false, false])
})

test('a group names the strip that doesn’t answer, and goes on switching the others', async ({
  page,
  garden,
}) => {
  const { button, text } = onScreen(page)
  const { ids, states } = stripsNamed(garden.world, 'Pool wall', 'Fence strip')
  // Both strips start out on, which makes turning off a visible change.
  for (const state of states()) state.on = true
  await garden.openAs('member')
  await text('Fence and pool').first().tap()
  // Which of the two strips is the dead one depends on the order of the devices, so the messages
  // below are matched without its name.
  const [deadId = ''] = ids
  garden.switches.offlineDeviceIds.add(deadId)
  for (const [press, on] of [
    ['Turn off', false],
    ['Turn on', true],
  ] as const) {
    await button(`Fence and pool · ${press}`).tap()
    await expect(text(/^1\/2 succeeded · no response: /).first()).toBeVisible()
    await expect(button(/· Didn't respond$/)).toBeVisible()
    // One strip with the wanted state is enough, since the dead one keeps what it had: after
    // turning off, the states are true for the dead strip and false for the other.
    await expect.poll(() => states().map((state) => state.on)).toContain(on)
  }
  // Opening the strip and coming back replaces the missed answer by what is known of its
  // connection.
  await button(/· Didn't respond$/).tap()
  await button('Back').tap()
  await expect(button(/· Not connected$/)).toBeVisible()
})

test('a group keeps its colours while its strips can’t be asked anew', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  const violet = page.getByRole('radio', { name: 'Violet' }).filter({ visible: true })
  await garden.openAs('owner')
  await text('Fence and pool').first().tap()
  await expect(violet).toBeEnabled()
  await button('Edit group').tap()
  await expect(button('Save')).toBeVisible()

  // Set while the editor covers the group, so it's the reading on return that fails and not the
  // first one.
  garden.switches.faults.set('light-command-v1', 'dropped')
  // The listener has to exist before the tap, because the request may fail right away.
  const missed = page.waitForEvent('requestfailed', (request) => request.url().endsWith('light-command-v1'))
  await button('Back').tap()
  await missed
  await expect(violet).toBeVisible()
  // The colours could still vanish shortly after the failure. Half a second gives the page time
  // for that, and the check after it looks once instead of waiting for a good moment.
  await page.waitForTimeout(500)
  expect(await violet.isVisible()).toBe(true)
})

test('an effect that no strip of a group took isn’t shown as playing', async ({ page, garden }) => {
  const { button, tab, text } = onScreen(page)
  // Returns the assertion's promise, so callers have to await it.
  const isPlayed = (name: string) => expect(button(name)).toHaveAttribute('aria-pressed', 'true')
  await garden.openAs('member')
  await text('Fence and pool').first().tap()
  await tab('Ambient effects').last().tap()
  await button('Fire').tap()
  // Fire has to be playing on both strips first; it's what the page must go on showing below.
  await expect(text('2/2 all succeeded').first()).toBeVisible()
  // From here on neither strip answers. A new effect and the stop both reach 0 of 2, so Fire has
  // to stay marked after each of them.
  garden.switches.offlineDeviceIds = new Set(stripsNamed(garden.world, 'Pool wall', 'Fence strip').ids)
  for (const name of ['Aurora', 'Stop effect']) {
    await button(name).tap()
    await expect(text(/^0\/2 succeeded · no response: /).first()).toBeVisible()
    await isPlayed('Fire')
  }
  // Asking again mustn't turn the failure into a success while the strips are still offline.
  await button('Check latest group result').tap()
  await expect(button('Check latest group result')).toBeEnabled()
  await expect(text(/^0\/2 succeeded · no response: /).first()).toBeVisible()
})

test('a renamed group keeps its area, and a dissolved one leaves its strips', async ({ page, garden }) => {
  const { button, field, text, heading } = onScreen(page)
  // The group is made in the first area, and the form for its name says nothing of that. A rename
  // that dropped the area would show in the check below.
  addGroup(garden.world, 'Terrace', stripsNamed(garden.world, 'Patio strip', 'Fence strip').ids)
  await garden.openAs('member')
  await text('Patio strip').first().tap()
  await button(/^Lighting group/).tap()
  await button('Edit group').tap()
  await field('Group name').fill('Steps')
  await button('Save').tap()
  await expect(heading('Steps')).toBeVisible()
  // The group was pushed last and a rename keeps its place, so at(-1) is still the same one.
  expect(garden.world.lightGroups.at(-1)).toMatchObject({ name: 'Steps', areaId: seeded.areaIds[0] })

  await button('Edit group').tap()
  await button('Dissolve group').tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).tap()
  // Polled, because the world changes only after the confirmed request has come through.
  await expect.poll(() => garden.world.lightGroups.map(({ name }) => name)).not.toContain('Steps')
  await expect(text('Fence strip').first()).toBeVisible()
})

test('a group that scenes switch can’t be dissolved, and they are named', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  await garden.openAs('owner')
  await text('Fence and pool').tap()
  await button('Edit group').tap()
  await button('Dissolve group').tap()
  const dialog = page.getByRole('alertdialog')
  await expect(dialog).toContainText('Evening welcome, Good night')
  // The locator allows a single button, so this also proves that the dialog offers no way to
  // delete.
  await dialog.getByRole('button').tap()

  // Somebody else takes it out of them.
  garden.world.scenes = []
  await button('Dissolve group').tap()
  await expect(dialog).toContainText('Delete “Fence and pool”?')
})

/** Of a group whose only strip is nearby, and connected. Gives what shows that it is. */
async function openEffectsOfGroup(page: Page, garden: Garden) {
  const { button, text, tab } = onScreen(page)
  // Has to come before the group is made: stripsNamed skips strips without a binding, and the
  // group would end up without members.
  garden.bindStripNearby()
  addGroup(garden.world, 'Hedge', stripsNamed(garden.world, 'Hedge strip').ids)
  await garden.openAs('owner')
  await text('Hedge strip').first().tap()
  const bluetooth = page.getByRole('img', { name: 'Bluetooth' }).filter({ visible: true })
  // Effects are sent to a group like this over Bluetooth, so nothing goes on before the connection
  // stands. Finding and connecting the strip may take a while.
  await expect(bluetooth).toBeVisible({ timeout: 15_000 })
  await button(/^Lighting group/).tap()
  await tab('My effects').last().tap()
  return bluetooth
}

test('a group of strips nearby plays an effect of its own, also one that is made while somebody renames the group', async ({
  page,
  garden,
}) => {
  const { button, field, text, sheetButton } = onScreen(page)
  await openEffectsOfGroup(page, garden)
  await button('New effect').tap()
  // An effect has to be saved before a group can play it.
  await expect(button('Apply to light group')).toBeDisabled()

  // Made with revision 1, the group goes to 2 together with its new name, as if another phone had
  // saved it.
  Object.assign(garden.world.lightGroups.at(-1) ?? {}, { name: 'Hedge and hall', revision: 2 })
  // Listening starts before the page is hidden and shown, which is what makes it read the groups
  // again. The draft of the effect has to survive that reading.
  const groups = page.waitForResponse(/light-groups/)
  await show(page, 'hidden')
  await show(page, 'visible')
  await groups
  await button('Save').tap()
  await field('Effect name').fill('Ripples')
  await sheetButton('Save effect').tap()
  await button('Apply to light group').tap()
  await expect(text('Hedge strip · Execution confirmed')).toBeVisible()
  // Asks the strip itself what it plays, so the confirmation on the page isn't the only witness.
  const played = await garden.devices(({ strip }) => strip.state.show)
  expect(played).toMatchObject({ kind: 'recipe' })
})

test('a group plays an effect that somebody else has changed once that is seen, and tells when it can’t', async ({
  page,
  garden,
}) => {
  const { button, text } = onScreen(page)
  const confirmed = text('Hedge strip · Execution confirmed')
  // Changes the name and counts the revision up, which makes the page's copy stale. It takes the
  // first effect of the garden and does nothing if there is none.
  const renameElsewhere = (name: string) => {
    const [effect] = garden.world.effects
    if (effect) garden.world.effects = [{ ...effect, name, revision: effect.revision + 1 }]
  }
  const bluetooth = await openEffectsOfGroup(page, garden)
  await saveNewEffect(page, 'Ripples')
  await button('Apply to light group').tap()
  await expect(confirmed).toBeVisible()

  renameElsewhere('Waves')
  // In the editor a stale effect isn't played. The earlier confirmation has to go as well, or it
  // would seem to belong to this try.
  await button('Apply to light group').tap()
  await expect(text('Somebody else has changed this too. Check it, then save again.')).toBeVisible()
  await expect(confirmed).toHaveCount(0)
  // Nothing was edited here, so saving takes over the other name, and the effect can be applied
  // again.
  await button('Save').tap()
  await expect(text('Waves')).toBeVisible()
  await button('Apply to light group').tap()
  await expect(confirmed).toBeVisible()

  await button('Back').tap()
  // The same from the list of effects, which has an Apply button and a message of its own.
  await button('Apply').tap()
  await expect(confirmed).toBeVisible()
  renameElsewhere('Streams')
  await button('Apply').tap()
  await expect(text('Somebody else has just changed this. Check it, then try again.')).toBeVisible()
  await expect(text('Streams')).toBeVisible()
  // The list has taken in the new name by now, so the second press goes through without a save.
  await button('Apply').tap()
  await expect(confirmed).toBeVisible()

  // The strip stops answering without leaving the garden. The page needs some time to notice,
  // hence the longer wait.
  await garden.devices(({ strip }) => strip.goSilent())
  await button('Apply').tap()
  await expect(text('Connect the device before trying again.')).toBeVisible({ timeout: 15_000 })
  await expect(confirmed).toHaveCount(0)

  await garden.devices(({ strip }) => strip.recover())
  // Opening the strip's own page brings the connection back; the list of effects is tried again
  // after that.
  await text('Hedge strip').last().tap()
  await expect(bluetooth).toBeVisible({ timeout: 15_000 })
  await button('Back').tap()
  // Now the effect is gone altogether. The message still uses the last name the page knew, and the
  // list ends up empty.
  garden.world.effects = []
  await button('Apply').tap()
  await expect(text('“Streams” is no longer in this garden')).toBeVisible()
  await expect(text('No effects yet')).toBeVisible()
})

test('a strip names all its groups, and one of too many strips for Bluetooth says so', async ({
  page,
  garden,
}) => {
  const { button, text, tab } = onScreen(page)
  garden.bindStripNearby()
  // Taken after the nearby strip was bound, so all four count. That is more than a group may have
  // here for effects over Bluetooth.
  const { ids } = stripsNamed(garden.world, 'Hedge strip', 'Patio strip', 'Fence strip', 'Pool wall')
  addGroup(garden.world, 'Everything', ids)
  await garden.openAs('owner')
  await text('Fence strip').first().tap()
  // The fence strip is in the seeded group and in the new one, and the button has to name both.
  await button('Lighting group Fence and pool, Everything').tap()
  await page.getByRole('button', { name: 'Everything', exact: true }).last().tap()
  await tab('My effects').last().tap()
  await expect(text('Make a smaller group for them')).toBeVisible()
})

test('a guest only looks at a group', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  addGroup(garden.world, 'Terrace', stripsNamed(garden.world, 'Patio strip', 'Fence strip').ids)
  await garden.openAs('guest')
  await text('Patio strip').first().tap()
  await button(/^Lighting group/).tap()
  await expect(text('Guests can view only')).toBeVisible()
  await expect(button(/^Terrace · Turn/)).toBeDisabled()
  await expect(button('Check latest group result')).toBeDisabled()
  // Switches are there but disabled for guests, while editing isn't offered to them at all.
  await expect(button('Edit group')).toHaveCount(0)
})

test('a group is as bright as its strips, also after they were dimmed one by one', async ({
  page,
  garden,
}) => {
  const { button, text, tab } = onScreen(page)
  const { states } = stripsNamed(garden.world, 'Fence strip', 'Pool wall')
  const slider = page.getByRole('slider', { name: 'Group brightness' }).filter({ visible: true })
  await garden.openAs('owner')
  await tab('Scenes').tap()
  await page.getByRole('button', { name: 'Fence and pool', exact: true }).last().tap()
  await expect(slider).toBeEnabled()
  // Gives the group a brightness of its own first. The page must not hold on to it once the strips
  // have gone another way.
  await slider.press('PageUp')
  await expect(text('2/2 all succeeded').first()).toBeVisible()

  await text('Fence strip').last().tap()
  await button('Customize').waitFor()
  // Both strips are dimmed behind the group's back. The slider has to follow on return: 51 of 255
  // is a fifth, shown as 20.
  for (const state of states()) Object.assign(state, { level: 51 })
  await button('Back').tap()
  await expect(slider).toHaveAttribute('aria-valuenow', '20')
  await page.getByRole('radio', { name: 'Violet' }).filter({ visible: true }).tap()
  // Choosing a color must not bring back the brightness from the slider's earlier key press, so
  // the level has to stay at 51.
  await expect.poll(states).toMatchObject([
    { colorMode: 'rgb', level: 51 },
    { colorMode: 'rgb', level: 51 },
  ])
})

test('a color that a group has no time for before it’s switched off isn’t shown as its own', async ({
  page,
  garden,
}) => {
  const { button, text, tab } = onScreen(page)
  const { states } = stripsNamed(garden.world, 'Fence strip', 'Pool wall')
  // Builds a locator and looks nothing up yet, so each use finds the swatch as it is at that
  // moment.
  const color = (name: string) => page.getByRole('radio', { name }).filter({ visible: true })
  await garden.openAs('owner')
  await tab('Scenes').tap()
  await page.getByRole('button', { name: 'Fence and pool', exact: true }).last().tap()
  await button('Fence and pool · Turn on').tap()
  await expect(text('2/2 all succeeded').first()).toBeVisible()

  // With four seconds per answer, Coral is still open when Grass and the switch-off are pressed.
  // Grass is overtaken while it waits.
  garden.switches.delayMs = 4_000
  await color('Coral').tap()
  await color('Grass').tap()
  await button('Fence and pool · Turn off').tap()
  garden.switches.delayMs = 0
  // Coral is what the strips got, so it has to be marked instead of Grass, which was pressed last.
  await expect(color('Coral')).toBeChecked()
  await expect.poll(states).toMatchObject([{ on: false }, { on: false }])
  // Checked again once both strips are off, because the answer to the switch-off could have
  // changed the mark too.
  await expect(color('Coral')).toBeChecked()
})

test('a strip whose groups couldn’t be loaded leads to where they can be', async ({ page, garden }) => {
  const { button, text } = onScreen(page)
  // Set before the garden is opened, so the groups are missing from the very first reading.
  garden.switches.faults.set('light-groups-v1', 'dropped')
  await garden.openAs('owner')
  await text('Fence strip').first().tap()
  await button(/^Lighting group/).tap()
  await expect(text("Some groups couldn't be loaded")).toBeVisible()
  // The fault has to be gone before the tap, or the retry would fail in the same way.
  garden.switches.faults.clear()
  await button('Retry').tap()
  await expect(text('Fence and pool').first()).toBeVisible()
})
