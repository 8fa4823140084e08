/*
 * Runs the account store of a simulated phone against a simulated backend and checks what the
 * state shows while people sign in, switch gardens, lose the network or lose a right. What the
 * phone keeps outlives each app started on it, so stopping one app and starting another stands for
 * a restart. Tests change `backend.world` directly for what happens elsewhere, set
 * `switches.faults` for a bad network, and use `holdAnswers` to decide in which order answers
 * arrive. A fault stays until it is cleared, so the order of setting, asking and clearing matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { passTime } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { getErrorDiagnostics, recordErrorDiagnostic } from '../../cloud'
import { connect } from '../../cloud/backend.fixture'
import { appState } from '../../platform/app-state.node'
import { createAsking } from '../../platform/ask-again'
import type { CorvaneState } from './corvane-state'
import { createCorvaneStore } from './corvane-store'
import { credentialsOf, holdAnswers, type RunningApp, signIn, startPhone } from './phone.fixture'

const { yardId, owner, member, guest } = seeded
/**
 * Both keys are looked up in `entries`, the phone's stored key-value pairs. The tests compare them
 * with the state because the open garden has to be right on the phone as well as on the screen.
 */
const yardKey = '@corvane/active-yard-id'
const accountKey = '@corvane/last-local-account-id'

/**
 * The single area "North" works as a marker: a state whose areas are just North belongs to a
 * garden made from this, while the seeded garden has Patio, Pool and Lawn.
 */
const roof = { name: 'Roof', timeZone: 'Europe/Madrid', initialAreas: ['North'] }

/**
 * Waits for a state that no promise announces. Throwing is what makes `vi.waitFor` try again;
 * returning false would count as success at the first look. If the state never comes, the test
 * fails with "not yet".
 */
const until = ({ account }: RunningApp, isSo: (state: CorvaneState) => boolean) =>
  vi.waitFor(() => {
    if (!isSo(account.getState())) throw new Error('not yet')
  })

const names = (list: { name: string }[]) => list.map(({ name }) => name)

/** The owner with two gardens, "Garden by the pool" open. */
async function startWithTwoGardens() {
  const phone = await startPhone()
  const app = phone.startApp()
  await signIn(app)
  const second = await app.account.getState().createYard(roof)
  // Creating a garden also opens it, so the seeded one has to be opened again for the tests to
  // start from it.
  await app.account.getState().switchYard(yardId)
  return { ...phone, app, second }
}

test('whoever signs in gets the gardens, and the next start shows the copy first', async () => {
  const { startApp, entries, backend } = await startPhone()
  const first = startApp()
  // This is read before anything is awaited, so it shows the state in which the app draws its
  // first screen. Being signed out then counts as ready, since there is nothing to load, and
  // `dataReady` turns true without any garden.
  expect(first.account.getState()).toMatchObject({ authStatus: 'loading', dataReady: false })
  await until(first, ({ authStatus }) => authStatus === 'signed-out')
  expect(first.account.getState()).toMatchObject({ dataReady: true, workspaceSource: 'none' })

  await signIn(first, 'member')
  expect(first.account.getState()).toMatchObject({
    authStatus: 'signed-in',
    profile: { displayName: 'Marco' },
    capabilities: { accountType: 'consumer' },
    activeYard: { id: yardId, role: 'user' },
    areas: [{ name: 'Patio' }, { name: 'Pool' }, { name: 'Lawn' }],
    protectionsByYard: { [yardId]: null },
    dataReady: true,
    error: null,
  })
  expect(first.account.getState().members).toHaveLength(4)
  expect([...entries]).toEqual(
    expect.arrayContaining([
      [yardKey, yardId],
      [accountKey, member.id],
    ]),
  )
  first.stop()

  const again = startApp()
  // The spy and the subscription have to be in place before the first `await`, while the restarted
  // app hasn't yet asked for the gardens. Otherwise the count of reads and the first shown state
  // would be missed.
  const reads = vi.spyOn(again.cloud.yards, 'list')
  const shown: string[] = []
  again.account.subscribe(({ workspaceSource, yards }) => shown.push(`${workspaceSource} ${yards.length}`))
  await until(again, ({ workspaceSource, loadingData }) => workspaceSource === 'remote' && !loadingData)
  // A Set keeps the order of first appearance and drops repeats, so several changes within one
  // phase count once. What remains is the sequence: nothing, then one garden from the copy, then
  // one garden from the cloud.
  expect([...new Set(shown)]).toEqual(['none 0', 'cache 1', 'remote 1'])
  expect(reads).toHaveBeenCalledOnce()

  // An empty list from the cloud is a valid answer, not a failure. The open garden and its areas
  // go, the remembered id is deleted from the phone, and `dataReady` stays true so that the app
  // can say there is no garden.
  backend.world.yards = []
  await again.account.getState().refresh()
  expect(again.account.getState()).toMatchObject({ activeYard: null, areas: [], dataReady: true })
  expect(entries.has(yardKey)).toBe(false)
})

test('an installer comes with her organisation, which follows its changes', async () => {
  const app = (await startPhone()).startApp()
  await signIn(app, 'installer')
  const { installerOrganization, refresh, updateInstallerOrganization } = app.account.getState()
  expect(installerOrganization?.name).toBe('Bright Gardens')
  // The refresh asks for the organisation before the change, but its answer is let through after
  // it. An answer that is older than the change must not put "Bright Gardens" back over "Dark
  // Gardens".
  const held = holdAnswers(app.cloud.installer, 'getOrganization')
  const early = refresh()
  await held.untilHeld(1)
  await updateInstallerOrganization({
    name: 'Dark Gardens',
    contactName: 'Ines',
    serviceEmail: 'ines@example.com',
  })
  expect(app.account.getState().installerOrganization?.name).toBe('Dark Gardens')
  held.release()
  await early
  await until(app, ({ loadingData }) => !loadingData)
  expect(app.account.getState().installerOrganization?.name).toBe('Dark Gardens')
})

test('an installer sees her hundred gardens on a network that loses every tenth request', async () => {
  const { backend, startApp, switches } = await startPhone()
  const [yard] = backend.world.yards
  // The copies differ in their id alone and share the members of the seeded garden, so the
  // installer belongs to each of the hundred.
  if (yard) backend.world.yards = Array.from({ length: 100 }, () => ({ ...yard, id: crypto.randomUUID() }))
  const app = startApp()
  await app.cloud.auth.signInWithPassword(credentialsOf('installer'))
  let asked = 0
  // The counter runs on across requests instead of starting anew for each: lookups 10, 20, 30 and
  // so on yield a dropped request, the others no fault. The sign-in above is already through by
  // then. Loading has to get over these losses by itself, because the test expects no error and
  // never refreshes.
  vi.spyOn(switches.faults, 'get').mockImplementation(() => (++asked % 10 === 0 ? 'dropped' : undefined))
  // Ending on an error too makes a failed load show up in the next comparison, with its message,
  // instead of as a mere timeout.
  await until(app, ({ error, workspaceSource }) => error !== null || workspaceSource === 'remote')
  expect(app.account.getState()).toMatchObject({ error: null, yards: { length: 100 } })
})

test('after a switch the new garden stays, whichever answers come late', async () => {
  const { app, second, entries } = await startWithTwoGardens()
  const { refresh, refreshHome, switchYard } = app.account.getState()

  const held = holdAnswers(app.cloud.areas, 'list')
  // These three loads begin while the first garden is open, and each asks for areas once, which
  // gives the held answers 0, 1 and 2. The switch below adds answer 3, so the old answers can be
  // let go without the new one.
  const early = [refresh(), refresh(yardId), refreshHome()]
  await held.untilHeld(3)
  const switched = switchYard(second.id)
  // Nothing has been awaited since the switch, so the new garden must be open at once. Its area is
  // already known, but its members are not, and the list has to be empty rather than still show
  // those of the garden just left.
  expect(app.account.getState()).toMatchObject({ activeYard: { id: second.id }, members: [] })
  expect(names(app.account.getState().areas)).toEqual(['North'])

  await held.untilHeld(4)
  held.release(0, 1, 2)
  await Promise.all(early)
  // The old loads are through, yet they may change neither the garden nor its members. They may
  // not end `loadingData` either, because the load that belongs to the switch is still waiting for
  // its answer.
  expect(app.account.getState()).toMatchObject({
    activeYard: { id: second.id },
    members: [],
    loadingData: true,
  })
  expect(entries.get(yardKey)).toBe(second.id)

  held.release()
  await switched
  expect(app.account.getState()).toMatchObject({
    activeYard: { id: second.id },
    members: [{ userId: owner.id }],
    areas: [{ name: 'North' }],
    loadingData: false,
  })

  // An id that isn't among the gardens is ignored: the promise resolves, and the open garden
  // stays.
  await switchYard('unknown')
  expect(app.account.getState().activeYard?.id).toBe(second.id)
})

test('a new garden opens, whatever an earlier load still brings', async () => {
  const phone = await startPhone()
  const app = phone.startApp()
  await signIn(app)
  const { createYard, refresh } = app.account.getState()

  const held = holdAnswers(app.cloud.members, 'list')
  const early = refresh()
  await held.untilHeld(1)
  const creating = createYard(roof)
  // The second held answer belongs to the load that follows the creation. Waiting for it makes
  // sure that the garden exists in the cloud before the answer of the earlier load, which knew
  // nothing of it, is let through.
  await held.untilHeld(2)
  held.release(0)
  await early
  expect(app.account.getState()).toMatchObject({ activeYard: { name: 'Roof' }, areas: [{ name: 'North' }] })
  held.release()
  const { id } = await creating
  expect(phone.entries.get(yardKey)).toBe(id)
  expect(names(app.account.getState().yards)).toEqual(['Garden by the pool', 'Roof'])
})

test('a new garden doesn’t open where its user has gone to another one meanwhile', async () => {
  const { app, second } = await startWithTwoGardens()
  const { createYard, switchYard } = app.account.getState()
  const held = holdAnswers(app.cloud.yards, 'create')
  const creating = createYard({ ...roof, name: 'Cellar' })
  await held.untilHeld(1)
  // The switch comes after the request to create but before its answer, so it is the later wish
  // and wins. The new garden then joins the list without opening, and the areas stay those of the
  // chosen garden.
  await switchYard(second.id)
  held.release()
  await creating
  expect(app.account.getState()).toMatchObject({ activeYard: { id: second.id }, areas: [{ name: 'North' }] })
  expect(names(app.account.getState().yards)).toEqual(['Garden by the pool', second.name, 'Cellar'])
})

test('a garden whose areas can’t be read was created all the same', async () => {
  const { startApp, switches } = await startPhone()
  const app = startApp()
  await signIn(app)
  // The fault is set after signing in, so it hits the reading of areas that goes with the
  // creation. The promise still has to resolve with the garden, since it does exist, and the
  // trouble is told through `error` instead. A rejection would lead the user to create it a second
  // time.
  switches.faults.set('areas', 'unavailable')
  expect(await app.account.getState().createYard(roof)).toMatchObject({ name: 'Roof' })
  expect(app.account.getState()).toMatchObject({ activeYard: { name: 'Roof' }, error: expect.any(String) })
})

test('deleting a garden opens another one only where it was the open one', async () => {
  const { app, second, entries } = await startWithTwoGardens()
  const third = await app.account.getState().createYard({ ...roof, name: 'Cellar' })
  // The third garden is open here because it was created last. Removing the second one, which lies
  // in the background, must not move the user away from it.
  await app.account.getState().removeYard(second.id)
  expect(app.account.getState().activeYard?.id).toBe(third.id)

  await app.account.getState().removeYard(third.id)
  expect(names(app.account.getState().yards)).toEqual(['Garden by the pool'])
  // `toMatchObject` compares the length of arrays, so three empty objects mean exactly three areas
  // of whatever kind. That shows that the areas of the seeded garden came along with it, not just
  // its id.
  expect(app.account.getState()).toMatchObject({ activeYard: { id: yardId }, areas: [{}, {}, {}] })
  expect(entries.get(yardKey)).toBe(yardId)
  expect(app.account.getState().lostRight).toBeNull()
})

test.each(['refused', 'unavailable'] as const)(
  'whoever couldn’t delete a garden (%s) still hears that somebody has taken it away',
  async (fault) => {
    const { backend, startApp, switches } = await startPhone()
    const app = startApp()
    await signIn(app)
    const { refresh, removeYard } = app.account.getState()
    // A refusal concerns the deletion alone, so the rest of the cloud goes on answering. With
    // "unavailable" nothing answers, and the phone can't tell whether the garden was deleted.
    switches.faults.set(fault === 'refused' ? 'delete_yard_v1' : '*', fault)
    await expect(removeYard(yardId)).rejects.toThrow()
    switches.faults.clear()
    // After a deletion with an unknown outcome, this refresh still finds the garden and so settles
    // that it wasn't deleted. When it disappears later, the failed attempt must not pass for the
    // reason, or the user would never be told that somebody else took it away.
    if (fault === 'unavailable') await refresh()
    for (const yard of backend.world.yards) yard.members = []
    await refresh()
    expect(app.account.getState().lostRight).toMatchObject({ yardName: 'Garden by the pool', roleLeft: null })
  },
)

test('an area that two people add is there once', async () => {
  const app = (await startPhone()).startApp()
  await signIn(app)
  const { account, cloud } = app
  // On another phone.
  const { id } = await cloud.areas.create(yardId, { name: 'Terrace' })
  // The area was created past the store, which therefore doesn't know of it yet. Asking for the
  // same name has to return the id of the existing area, and the list has to show "Terrace" once
  // instead of failing or doubling it.
  expect(await account.getState().createArea(yardId, 'Terrace')).toMatchObject({ id })
  expect(names(account.getState().areas)).toEqual(['Patio', 'Pool', 'Lawn', 'Terrace'])
})

test.each<{ what: string; ask: (cloud: RunningApp['cloud']) => Promise<unknown> }>([
  { what: 'a procedure', ask: ({ members }) => members.list(yardId) },
  {
    what: 'a function',
    ask: ({ lightGroups }) => lightGroups.list({ yardId, requestId: crypto.randomUUID() }),
  },
])('whoever was taken out of a garden loses it with the first refusal of $what', async ({ ask }) => {
  const { backend, startApp } = await startPhone()
  const app = startApp()
  await signIn(app, 'member')
  for (const yard of backend.world.yards) yard.members = []
  await expect(ask(app.cloud)).rejects.toMatchObject({ code: 'not_found' })
  // The refused call didn't go through the store, and the store's reaction isn't part of its
  // promise. That is why the loss is waited for here and not expected right after the rejection.
  await until(app, ({ activeYard }) => activeYard === null)
  expect(app.account.getState().lostRight).toEqual({
    yardName: 'Garden by the pool',
    roleLeft: null,
    wasOpen: true,
  })
})

test('a change of members shows, and doesn’t bring back a garden that was left meanwhile', async () => {
  const { app, second, switches } = await startWithTwoGardens()
  const { removeMember, updateMemberRole, switchYard, assignOwnershipToMember, revokeOwnership } =
    app.account.getState()
  await updateMemberRole(yardId, guest.id, 'user')
  const roleOf = (userId: string) =>
    app.account.getState().members.find((candidate) => candidate.userId === userId)?.role
  expect(roleOf(guest.id)).toBe('user')

  const held = holdAnswers(app.cloud.members, 'remove')
  const removing = removeMember(yardId, guest.id)
  await held.untilHeld(1)
  // The user leaves the garden while the removal is still under way. Its late answer concerns the
  // first garden and must not open that one again.
  await switchYard(second.id)
  held.release()
  await removing
  expect(app.account.getState().activeYard?.id).toBe(second.id)

  const { id } = await assignOwnershipToMember(yardId, member.id)
  // Giving a garden away opens it, although the second one was open, and the former owner stays on
  // as a guest. Taking the ownership back below opens it in the same way.
  expect(app.account.getState()).toMatchObject({ activeYard: { id: yardId, role: 'guest' } })
  await switchYard(second.id)
  switches.faults.set('*', 'answer-lost')
  await expect(revokeOwnership(id, 'Garden by the pool')).rejects.toMatchObject({
    code: 'runtime_unavailable',
  })
  switches.faults.clear()
  // The first try may have taken effect without its answer arriving. The repetition uses the same
  // id and has to succeed even if the ownership has already gone back.
  await revokeOwnership(id, 'Garden by the pool')
  expect(app.account.getState()).toMatchObject({ activeYard: { id: yardId, role: 'owner' } })
  expect(app.account.getState().protectionsByYard[yardId]).toBeNull()

  await expect(removeMember(yardId, owner.id)).rejects.toMatchObject({ code: 'forbidden' })
})

/**
 * The request id is made once, outside the test, so both tries of "a new garden" carry the same
 * one. That marks the second as a repetition of the first, and the result lists a single "Roof"
 * next to the seeded garden.
 */
const roofRequest = { ...roof, requestId: crypto.randomUUID() }

test.each<{ what: string; change: (account: CorvaneState) => Promise<unknown>; result: object }>([
  {
    what: 'a new garden',
    change: ({ createYard }) => createYard(roofRequest),
    result: { yards: [{ id: yardId }, { name: 'Roof' }] },
  },
  { what: 'a deleted garden', change: ({ removeYard }) => removeYard(yardId), result: { yards: [] } },
  {
    what: 'a new area',
    change: ({ createArea }) => createArea(yardId, 'Gate'),
    result: { areas: [{ name: 'Patio' }, { name: 'Pool' }, { name: 'Lawn' }, { name: 'Gate' }] },
  },
  {
    what: 'a removed member',
    change: ({ removeMember }) => removeMember(yardId, guest.id),
    result: { members: [{}, {}, {}] },
  },
  {
    what: 'a garden given away',
    change: ({ assignOwnershipToMember }) => assignOwnershipToMember(yardId, member.id),
    result: { activeYard: { ownerId: member.id, role: 'guest' } },
  },
])('$what whose answer got lost is there once after the second try', async ({ change, result }) => {
  const { startApp, switches } = await startPhone()
  const app = startApp()
  await signIn(app)
  // The fault covers the whole cloud, so the store can't look up afterwards whether the change
  // went through and has to reject. Only the second try, with the network back, can settle it.
  switches.faults.set('*', 'answer-lost')
  await expect(change(app.account.getState())).rejects.toMatchObject({ code: 'runtime_unavailable' })
  switches.faults.clear()
  await change(app.account.getState())
  expect(app.account.getState()).toMatchObject(result)
})

test('a member was added, and a role changed, though only the answers got lost', async () => {
  const { backend, startApp, switches } = await startPhone()
  for (const yard of backend.world.yards)
    yard.members = yard.members.filter(({ accountId }) => accountId !== guest.id)
  const app = startApp()
  await signIn(app)
  const { addMemberByEmail, updateMemberRole } = app.account.getState()
  // Here the answer of just one call is lost and the members can still be read. So the store can
  // find out that the change took effect, and the promise resolves as if the answer had come.
  switches.faults.set('member-directory-v1', 'answer-lost')
  expect(await addMemberByEmail(yardId, guest.email, 'guest', guest.id)).toMatchObject({ userId: guest.id })
  switches.faults.set('update_yard_member_role_v1', 'answer-lost')
  expect(await updateMemberRole(yardId, guest.id, 'user')).toMatchObject({ userId: guest.id, role: 'user' })

  // A dropped request changes nothing: the guest still has the role "user" from the step before,
  // not the wanted "guest". The same check therefore has to end in a rejection this time.
  switches.faults.set('update_yard_member_role_v1', 'dropped')
  await expect(updateMemberRole(yardId, guest.id, 'guest')).rejects.toMatchObject({
    code: 'runtime_unavailable',
  })
})

test('a member who wasn’t added is told from one who was added elsewhere meanwhile', async () => {
  const { backend, startApp, switches } = await startPhone()
  // The full lists are kept before they are cut down. `filter` makes new arrays, so these stay
  // whole and can be put back later.
  const everybody = backend.world.yards.map(({ members }) => members)
  for (const yard of backend.world.yards) yard.members = yard.members.filter(({ role }) => role === 'owner')
  const app = startApp()
  await signIn(app)
  // The phone has read a garden with just its owner, and now the cloud has three members, none of
  // them the guest. After the lost request the list has grown, but by others. Success must be
  // judged by the person who was to be added, not by the list having changed.
  backend.world.yards.forEach((yard, index) => {
    yard.members = everybody[index]?.filter(({ accountId }) => accountId !== guest.id) ?? []
  })
  switches.faults.set('member-directory-v1', 'dropped')
  await expect(
    app.account.getState().addMemberByEmail(yardId, guest.email, 'user', guest.id),
  ).rejects.toMatchObject({
    code: 'runtime_unavailable',
  })
})

test('on a full phone a new garden opens and another one too, and neither closes again', async () => {
  const { app, second, storage, switches } = await startWithTwoGardens()
  const { createArea, createYard, refresh, switchYard } = app.account.getState()
  const openName = () => app.account.getState().activeYard?.name
  vi.spyOn(storage, 'setItem').mockRejectedValue(new Error('disk_full'))

  // Remembering the choice fails and is reported, but the garden is open all the same. The phone
  // still holds the id of the first garden, so the refresh must go by the state in memory; reading
  // the stored id would close the second garden again.
  await expect(switchYard(second.id)).rejects.toThrow('disk_full')
  await refresh()
  expect([openName(), app.account.getState().members.length]).toEqual([second.name, 1])
  // Unlike the switch, creating a garden resolves although the phone can't store anything. The
  // garden exists in the cloud by then.
  await createYard({ ...roof, name: 'Balcony' })
  await refresh()
  expect(openName()).toBe('Balcony')

  switches.faults.set('create_area_v1', 'answer-lost')
  expect(await createArea(`${app.account.getState().activeYard?.id}`, 'East')).toMatchObject({ name: 'East' })
})

test('a renewed session reads everything again without hiding anything', async () => {
  const app = (await startPhone()).startApp()
  await signIn(app)
  const { yards, members } = app.account.getState()
  const wasReady: boolean[] = []
  app.account.subscribe(({ dataReady }) => wasReady.push(dataReady))
  const reads = vi.spyOn(app.cloud.yards, 'list')
  passTime(2 * 3_600_000)
  await app.cloud.auth.getSession()
  // `loadingData` is still false just after the session was renewed. Without the condition on the
  // reads, the wait could end before the new load has begun, and the comparisons below would prove
  // nothing.
  await until(app, ({ loadingData }) => reads.mock.calls.length > 0 && !loadingData)
  expect(new Set(wasReady)).toEqual(new Set([true]))
  // What is the same stays the same object, so that no screen is drawn again for it.
  expect(app.account.getState().yards).toBe(yards)
  expect(app.account.getState().members).toBe(members)
})

test('without a network the copy opens, also when the session has to be renewed first', async () => {
  const { app, second, startApp, switches } = await startWithTwoGardens()
  switches.faults.set('*', 'dropped')
  await app.account.getState().switchYard(second.id)
  expect(app.account.getState()).toMatchObject({
    dataReady: true,
    error: expect.any(String),
    loadingData: false,
  })
  app.stop()

  // Both restarts have to show the second garden, the one chosen while the network was already
  // gone. So a switch is remembered on the phone without any answer from the cloud.
  const offline = { authStatus: 'signed-in', workspaceSource: 'cache', activeYard: { id: second.id } }
  const restarted = startApp()
  await until(restarted, ({ error }) => error !== null)
  expect(restarted.account.getState()).toMatchObject({ ...offline, session: { user: { id: owner.id } } })
  restarted.stop()

  passTime(2 * 3_600_000)
  const withoutSession = startApp()
  await until(withoutSession, ({ authStatus }) => authStatus !== 'loading')
  // After two hours the session has to be renewed, which needs the network. The person is still
  // taken as signed in, known by `accountId` alone, so code that relies on `session` must expect
  // null here.
  expect(withoutSession.account.getState()).toMatchObject({ ...offline, session: null, accountId: owner.id })
  expect(names(withoutSession.account.getState().areas)).toEqual(['North'])

  const ask = vi.fn()
  const missing = createAsking(ask)
  missing.begin()
  switches.faults.clear()
  await withoutSession.account.getState().refresh()
  expect(withoutSession.account.getState()).toMatchObject({ workspaceSource: 'remote', error: null })
  // Whatever waits for the cloud doesn't wait for its next turn.
  expect(ask).toHaveBeenCalled()
  missing.end()
})

test.each([
  ['goes on', 0],
  ['has to be renewed', 2 * 3_600_000],
])('nobody hears of having no garden where none can be read, and the session %s', async (_, awayMs) => {
  const { database, startApp, switches } = await startPhone()
  const app = startApp()
  await signIn(app)
  app.stop()
  // Without its closing braces the stored text is no longer valid JSON. So there is a copy on the
  // phone, but it can't be read, and with the network gone no garden can be had from anywhere.
  await database.execute(`UPDATE offline_workspace_cache SET yards_json = replace(yards_json, '}', '')`)
  switches.faults.set('*', 'dropped')
  passTime(awayMs)

  const restarted = startApp()
  await until(restarted, ({ error, loadingData }) => error !== null && !loadingData)
  // An empty list would look like an account without gardens. `dataReady` has to stay false so
  // that "unknown" is told apart from "none", until the refresh below brings the real list.
  expect(restarted.account.getState()).toMatchObject({ authStatus: 'signed-in', dataReady: false })
  switches.faults.clear()
  await restarted.account.getState().refresh()
  expect(restarted.account.getState()).toMatchObject({ dataReady: true, activeYard: { id: yardId } })
})

test('a changed password closes the garden on other phones until the same person is back', async () => {
  const { backend, startApp, switches } = await startPhone()
  const app = startApp()
  await signIn(app)
  const { areas, yards } = app.account.getState()
  // This second connection to the same backend plays another phone. The password is changed there,
  // so the first phone learns of it only when it checks its session.
  const elsewhere = connect(backend)
  await elsewhere.auth.signInWithPassword(credentialsOf('owner'))
  await elsewhere.auth.updatePassword('a-new-password')

  const closed = { authStatus: 'signed-out', accountId: null, session: null, yards: [], activeYard: null }
  expect(await app.cloud.auth.checkSession()).toBeNull()
  expect(app.account.getState()).toMatchObject({ ...closed, isSessionOver: true, workspaceSource: 'none' })
  app.stop()

  // Not even a phone that can't ask opens it.
  switches.faults.set('*', 'dropped')
  const restarted = startApp()
  await until(restarted, ({ authStatus }) => authStatus !== 'loading')
  expect(restarted.account.getState()).toMatchObject(closed)

  switches.faults.clear()
  // These answers are never let go, so the gardens that appear after signing in can come only from
  // the copy on the phone. The copy was thus kept while the account was closed, but shown to
  // nobody until its owner was back.
  holdAnswers(restarted.cloud.yards, 'list')
  await restarted.cloud.auth.signInWithPassword({ email: owner.email, password: 'a-new-password' })
  await until(restarted, ({ workspaceSource }) => workspaceSource === 'cache')
  const garden = { authStatus: 'signed-in', isSessionOver: false, yards, areas }
  expect(restarted.account.getState()).toMatchObject(garden)
})

test('an account that was deleted on another phone closes here with the next refusal', async () => {
  const { backend, startApp } = await startPhone()
  const app = startApp()
  await signIn(app)
  const elsewhere = connect(backend)
  await elsewhere.auth.signInWithPassword(credentialsOf('owner'))
  await elsewhere.account.requestDeletion({ requestId: crypto.randomUUID() })
  const asking = app.cloud.lightGroups.list({ yardId, requestId: crypto.randomUUID() })
  await expect(asking).rejects.toMatchObject({ code: 'unauthenticated' })
  // The deletion is noticed through a refused call that the store didn't make, so the closing has
  // to be waited for.
  await until(app, ({ authStatus }) => authStatus === 'signed-out')
  expect(app.account.getState()).toMatchObject({ isSessionOver: true, yards: [] })
})

test('whoever signs out offline is gone after a restart, and so is a load that was under way', async () => {
  const { app, entries, startApp, switches } = await startWithTwoGardens()
  const held = holdAnswers(app.cloud.members, 'list')
  const loading = app.account.getState().refresh()
  await held.untilHeld(1)
  switches.faults.set('*', 'dropped')
  // The promise is not awaited yet: the next comparison shows that the state is emptied at once,
  // before the cloud could answer. A second `signOut` during the first one must do no harm, and
  // the held load, let go afterwards, must not bring anything back.
  const signingOut = app.account.getState().signOut()
  const nobody = {
    authStatus: 'signed-out',
    accountId: null,
    session: null,
    profile: null,
    yards: [],
    activeYard: null,
    members: [],
    dataReady: true,
    loadingData: false,
    workspaceSource: 'none',
  }
  expect(app.account.getState()).toMatchObject(nobody)
  await app.account.getState().signOut()
  held.release()
  await Promise.all([loading, signingOut])
  expect(app.account.getState()).toMatchObject(nobody)
  expect(entries.size).toBe(0)
  app.stop()

  const restarted = startApp()
  await until(restarted, ({ authStatus }) => authStatus !== 'loading')
  expect(restarted.account.getState()).toMatchObject(nobody)
})

test('the next person never sees what was read for the last one', async () => {
  const app = (await startPhone()).startApp()
  await signIn(app)
  await app.account.getState().createYard(roof)
  const held = holdAnswers(app.cloud.members, 'list')
  const loading = app.account.getState().refresh()
  const updating = app.account.getState().updateMemberRole(yardId, guest.id, 'user')
  await held.untilHeld(1)
  recordErrorDiagnostic('The roof leaks')

  // Without signing out first, as a link in a mail does it.
  const seen = new Set<string>()
  app.account.subscribe(({ accountId, profile, yards }) => {
    seen.add(`${accountId} ${profile?.displayName} ${names(yards)}`)
  })
  await app.cloud.auth.signInWithPassword(credentialsOf('member'))
  await held.untilHeld(2)
  held.release()
  // The refresh and the change of a role belong to the person who has just been replaced. Whether
  // they resolve or reject doesn't matter here; they only have to be over before the state is
  // judged.
  await Promise.allSettled([loading, updating])
  await until(app, ({ workspaceSource, loadingData }) => workspaceSource === 'remote' && !loadingData)
  // The first entry is the new account without a profile and with an empty list, hence "undefined"
  // and nothing after it. The second has the name and the one garden of the new person. An entry
  // with the new id next to "Roof" would mean that the lists of two people were mixed.
  expect([...seen].filter((state) => state.startsWith(member.id))).toEqual([
    `${member.id} undefined `,
    `${member.id} Marco Garden by the pool`,
  ])
  expect(getErrorDiagnostics().map(({ message }) => message)).not.toContain('The roof leaks')

  recordErrorDiagnostic('The pool leaks')
  await app.account.getState().signOut()
  expect(getErrorDiagnostics()).toEqual([])
})

test.each([
  {
    who: 'the next person begins in the first of their gardens',
    role: 'member',
    garden: 'Garden by the pool',
  },
  { who: 'the same person goes on in the last one', role: 'owner', garden: 'Roof' },
] as const)('after a session that has ended $who', async ({ role, garden }) => {
  const { backend, app, second } = await startWithTwoGardens()
  // The member now belongs to both gardens, so "Roof" would be open to either person. That they
  // still begin in the first garden shows that the last choice counts for the person who made it,
  // not for the phone.
  await app.account.getState().addMemberByEmail(second.id, member.email, 'user', member.id)
  await app.account.getState().switchYard(second.id)
  backend.world.sessions = []
  await app.cloud.auth.checkSession()

  await signIn(app, role)
  const { accountId, activeYard } = app.account.getState()
  expect([accountId, activeYard?.name]).toEqual([seeded[role].id, garden])
})

test('a late copy doesn’t bring back who has left', async () => {
  const { app, startApp, offlineWorkspaces } = await startWithTwoGardens()
  app.stop()
  const held = holdAnswers(offlineWorkspaces, 'getReadable')
  const restarted = startApp()
  await held.untilHeld(1)
  await restarted.account.getState().signOut()
  held.release()
  // No change is expected, so there is no state to wait for. The short pause gives the late copy
  // time to do its damage, if it could.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(restarted.account.getState()).toMatchObject({ authStatus: 'signed-out', accountId: null, yards: [] })
})

test('a first load that fails says so and can be repeated', async () => {
  const { startApp, switches } = await startPhone()
  const app = startApp()
  switches.faults.set('list_yards_v1', 'unavailable')
  await app.cloud.auth.signInWithPassword(credentialsOf('owner'))
  await until(app, ({ error }) => error !== null)
  expect(app.account.getState()).toMatchObject({
    authStatus: 'signed-in',
    dataReady: false,
    loadingData: false,
  })

  switches.faults.clear()
  // A name and a picture may be missing.
  switches.faults.set('profiles', 'unavailable')
  await app.account.getState().refresh()
  expect(app.account.getState()).toMatchObject({ dataReady: true, profile: null, error: null })
})

test.each([
  ['list_yards_v1', 'broken'],
  ['areas', 'token-expired'],
] as const)('gardens are there soon after %s has recovered from being %s', async (list, fault) => {
  const { startApp, switches } = await startPhone()
  // The timers are replaced after the phone has been set up and before the app starts, so that the
  // waiting times of the app itself run on the fake clock. Just the three named functions are
  // faked; the others keep running in real time.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const app = startApp()
  switches.faults.set(list, fault)
  await app.cloud.auth.signInWithPassword(credentialsOf('owner'))
  await until(app, ({ error }) => error !== null)
  const shown = new Set<string>()
  app.account.subscribe(({ error, loadingData }) => shown.add(`${error} ${loadingData}`))
  await vi.advanceTimersByTimeAsync(10_000)
  // Asking again doesn't show.
  expect(shown.size).toBeLessThan(2)

  switches.faults.clear()
  await vi.advanceTimersByTimeAsync(10_000)
  await until(app, ({ dataReady, error }) => dataReady && error === null)
  expect(app.account.getState().activeYard?.id).toBe(yardId)
})

test('a name that couldn’t be read comes later, and one that is known stays', async () => {
  const { startApp, switches } = await startPhone()
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const app = startApp()
  switches.faults.set('profiles', 'broken')
  await app.cloud.auth.signInWithPassword(credentialsOf('owner'))
  await until(app, ({ workspaceSource, loadingData }) => workspaceSource === 'remote' && !loadingData)
  expect(app.account.getState().profile).toBeNull()
  switches.faults.clear()
  await vi.advanceTimersByTimeAsync(10_000)
  await until(app, ({ profile }) => profile?.displayName === 'Olivia')

  switches.faults.set('profiles', 'broken')
  await app.account.getState().refresh()
  // A failed reading of the profile must leave the known name alone. Null is right only as long as
  // no name has been read, as in the first half of this test.
  expect(app.account.getState().profile?.displayName).toBe('Olivia')
})

test('a first garden, and a guest’s new role, show by themselves', async () => {
  const { backend, startApp } = await startPhone()
  const garden = backend.world.yards.find(({ id }) => id === yardId)
  const membership = garden?.members.find(({ accountId }) => accountId === guest.id)
  if (!garden || !membership) throw new Error('no guest')
  // The member is taken out by identity and the object is kept. Putting the same object back
  // later, and then changing its role, acts directly on the backend's data.
  garden.members = garden.members.filter((each) => each !== membership)
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const app = startApp()
  await signIn(app, 'guest')
  expect(app.account.getState().yards).toEqual([])

  garden.members.push(membership)
  await vi.advanceTimersByTimeAsync(40_000)
  await until(app, ({ activeYard }) => activeYard?.role === 'guest')
  membership.role = 'user'
  await vi.advanceTimersByTimeAsync(40_000)
  await until(app, ({ activeYard }) => activeYard?.role === 'user')

  // Nothing is left to wait for.
  const reads = vi.spyOn(app.cloud.yards, 'list')
  // Asking goes on while there is no garden or just the role of a guest, and it ends with the role
  // "user". Two minutes are three times the span in which each earlier change was noticed, so a
  // timer still running would show.
  await vi.advanceTimersByTimeAsync(120_000)
  expect(reads).not.toHaveBeenCalled()
})

test('a role and a garden that were taken away stay away after a start without a network', async () => {
  const { backend, startApp, switches } = await startPhone()
  const app = startApp()
  await signIn(app, 'member')
  await app.account.getState().createYard(roof)
  const garden = backend.world.yards.find(({ id }) => id === yardId)
  const membership = garden?.members.find(({ accountId }) => accountId === member.id)
  if (!garden || !membership) throw new Error('no member')

  // Loads once with the network, then restarts without it, so the list returned comes from the
  // copy. `refreshHome` alone must have brought the changed role or the lost garden into that
  // copy. The faults are cleared at the end because the next round needs the cloud again.
  // `running` is declared further down, which works as long as the first call comes after it.
  async function restartOffline() {
    await running.account.getState().refreshHome()
    running.stop()
    switches.faults.set('*', 'dropped')
    running = startApp()
    await until(running, ({ error }) => error !== null)
    const { yards } = running.account.getState()
    switches.faults.clear()
    return yards.map(({ name, role }) => `${name}: ${role}`)
  }
  let running = app
  membership.role = 'guest'
  expect(await restartOffline()).toEqual(['Garden by the pool: guest', 'Roof: owner'])
  garden.members = garden.members.filter((each) => each !== membership)
  expect(await restartOffline()).toEqual(['Roof: owner'])
})

test('whoever returns to the app learns their new role and the new areas, on whichever page', async () => {
  const { backend, startApp } = await startPhone()
  const app = startApp()
  await signIn(app, 'member')
  const membership = backend.world.yards[0]?.members.find(({ accountId }) => accountId === member.id)
  const [area] = backend.world.areas
  if (!membership || !area) throw new Error('no member, or no area')
  // The app state is shared by the tests in this module. If this one failed while in the
  // background, the following ones would start there too.
  onTestFinished(() => appState.change('active'))

  appState.change('background')
  membership.role = 'guest'
  backend.world.areas.push({ ...area, id: '00000000-0000-4000-8000-000000000099', name: 'Terrace' })
  appState.change('active')
  // Nothing here calls a refresh; coming back to the foreground has to start the load. The role
  // and the area are awaited together because both have to arrive from the same return.
  await until(
    app,
    ({ activeYard, areas }) => activeYard?.role === 'guest' && names(areas).includes('Terrace'),
  )
})

test('a code by mail leads to a new password, not into the app', async () => {
  const { backend, startApp } = await startPhone()
  const app = startApp()
  const { beginPasswordRecovery, completePasswordRecovery, leavePasswordRecovery } = app.account.getState()
  async function proveAddress() {
    // The recovery has to be announced before the code is checked, because a valid code creates a
    // session. The state then has that session but stays signed out, with no account and no
    // gardens, so proving the address doesn't open the app.
    beginPasswordRecovery()
    await app.cloud.auth.sendEmailOtp(owner.email)
    await app.cloud.auth.verifyEmailOtp(owner.email, backend.world.mails[0]?.code ?? '')
    expect(app.account.getState()).toMatchObject({
      authStatus: 'signed-out',
      session: { user: { id: owner.id } },
      accountId: null,
      yards: [],
    })
  }

  await proveAddress()
  await leavePasswordRecovery()
  expect(await app.cloud.auth.getSession()).toBeNull()
  await signIn(app)
  // Leaving a recovery ends the session that came with the code. With no recovery under way it
  // must do nothing, or it would sign out somebody who signed in with a password.
  await leavePasswordRecovery()
  expect(app.account.getState().authStatus).toBe('signed-in')
  await app.account.getState().signOut()

  passTime(60_000)
  await proveAddress()
  await app.cloud.auth.updatePassword('a-new-password')
  // The new password alone doesn't let the user in. Only completing the recovery turns the waiting
  // session into an account with its gardens.
  expect(app.account.getState().authStatus).toBe('signed-out')
  await completePasswordRecovery()
  expect(app.account.getState()).toMatchObject({ authStatus: 'signed-in', activeYard: { id: yardId } })
})

test('an app that ended before the new password was chosen still waits for it', async () => {
  const { backend, startApp } = await startPhone()
  const first = startApp()
  first.account.getState().beginPasswordRecovery()
  await first.cloud.auth.sendEmailOtp(owner.email)
  await first.cloud.auth.verifyEmailOtp(owner.email, backend.world.mails[0]?.code ?? '')
  const restart = async ({ stop }: RunningApp) => {
    stop()
    const app = startApp()
    await until(app, ({ authStatus }) => authStatus !== 'loading')
    return app
  }

  // The session survives the restart, and so must the knowledge that it came from a recovery.
  // Without that, simply closing the app would turn a code by mail into a normal sign-in.
  const second = await restart(first)
  const { authStatus, session, yards } = second.account.getState()
  expect([authStatus, session?.user.email, yards]).toEqual(['signed-out', owner.email, []])
  await second.cloud.auth.updatePassword('a-new-password')
  await second.account.getState().completePasswordRecovery()
  const third = await restart(second)
  expect(third.account.getState().authStatus).toBe('signed-in')
  await third.account.getState().signOut()

  third.account.getState().beginPasswordRecovery()
  // This recovery was begun without any session and then left after a restart. The stored mark has
  // to go in that case too, or the sign-in with a password below would be held back at the next
  // start.
  const fourth = await restart(third)
  await fourth.account.getState().leavePasswordRecovery()
  await fourth.cloud.auth.signInWithPassword({ email: owner.email, password: 'a-new-password' })
  expect((await restart(fourth)).account.getState().authStatus).toBe('signed-in')
})

test('a build without a backend has no account and loads nothing', async () => {
  const account = createCorvaneStore({ isConfigured: false })
  // `start` returns the function that stops the store, and it is called at once. Both must work
  // without a backend, and the actions below have to resolve quietly rather than fail for want of
  // one.
  account.start()()
  const { refresh, refreshHome, signOut } = account.getState()
  await Promise.all([refresh(), refreshHome(), signOut()])
  expect(account.getState()).toMatchObject({ authStatus: 'unconfigured', dataReady: false, error: null })
})
