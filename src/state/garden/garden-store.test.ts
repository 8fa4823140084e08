/*
 * Tests the garden store with both sources: cloud gardens on a signed-in test phone, and demo
 * gardens in memory. Schedules go through the real repository into a test database. `openGarden`
 * leaves the start to the test, so that schedules can be stored beforehand, while
 * `openCloudGarden` signs in and starts at once. The tests call `garden()` anew after each step,
 * because a state that was kept would be out of date.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { seeded } from '../../../dev/cloud/seed'
import { connect } from '../../cloud/backend.fixture'
import type { ScheduleDefinition } from '../../domain'
import { initI18nForTests } from '../../i18n'
import { createSecureStorage } from '../../platform/secure-storage.node'
import { openTestDatabase } from '../../storage/database.fixture'
import { publishLocalDeviceRemoval } from '../../storage/local-device-removals'
import { LocalScheduleRepository } from '../../storage/local-schedule-repository'
import { createCorvaneStore } from '../account'
import { credentialsOf, holdAnswers, signIn, startPhone } from '../account/phone.fixture'
import { createToastStore } from '../toast'
import { openCloudGardens } from './cloud-gardens'
import { openDemoGardens } from './demo-gardens'
import type { OpenGardens } from './garden-source'
import { createGardenStore } from './garden-store'

const { yardId, owner, member } = seeded

async function openGarden(
  account = createCorvaneStore({ isConfigured: false }),
  openGardens: OpenGardens = openDemoGardens,
) {
  // The demo gardens are put into words when they are opened, so the language has to be set before
  // the store is made.
  await initI18nForTests('en')
  const database = await openTestDatabase()
  // No two changes in the same moment: the list goes by when they were made.
  let moment = 0
  const schedules = new LocalScheduleRepository(
    async () => database,
    () => ++moment,
  )
  const toasts = createToastStore()
  // The fixed clock makes the id of an added demo member predictable: "member-42".
  const store = createGardenStore({ account, toasts, schedules, now: () => 42, openGardens })
  // Whatever ends the store runs after the test even when an expectation fails, so no store goes
  // on listening into the next test.
  const start = () => onTestFinished(store.start())
  return { garden: store.getState, schedules, start, store, toasts }
}

/**
 * Without `who` it is the owner who signs in.
 */
async function openCloudGarden(who?: 'member') {
  const phone = await startPhone()
  const app = phone.startApp()
  await signIn(app, who)
  const opened = await openGarden(app.account, openCloudGardens)
  opened.start()
  // `account` is the state of this moment: good for calling its methods, but its data don't follow
  // later changes.
  return { ...phone, ...opened, app, account: app.account.getState() }
}

/**
 * Each schedule has a strip of its own unless `changes` says otherwise, so removing one device
 * can't hit the others by accident.
 */
const schedule = (id: string, changes: Partial<ScheduleDefinition> = {}): ScheduleDefinition => ({
  id,
  kind: 'fixed-time',
  name: id,
  enabled: true,
  target: { kind: 'device', id: `strip of ${id}` },
  targetName: 'Hedge',
  targetDetail: '',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [],
  ...changes,
})

const ids = (list: { id: unknown }[]) => list.map(({ id }) => id)

test('a garden of the cloud shows the cloud’s data, completed in memory', async () => {
  const { account, garden, store } = await openCloudGarden()
  expect(garden()).toMatchObject({ activeYardId: yardId, canEdit: true, accountType: 'consumer' })
  expect(garden().activeYard).toMatchObject({
    name: 'Garden by the pool',
    yardCode: 'CV-2026-0001',
    location: '',
    areas: ['Patio', 'Pool', 'Lawn'],
    selectedArea: '全部',
    lights: [],
    members: [
      { id: owner.id, name: 'Olivia', roleLabel: 'Owner', current: true },
      {},
      {},
      { accountLabel: 'Installer account' },
    ],
  })
  // The cloud's data bring no channels; these twelve are what an empty workspace starts with.
  expect(garden().activeYard.channels).toHaveLength(12)

  // Three edits that stay in memory. The first two must survive a switch to another garden and
  // back; the name must not, since the cloud's is put over it.
  garden().setArea('Patio')
  garden().toggleChannel(2)
  garden().updateYard({ name: 'Not in the cloud' })
  // Creating a yard also opens it, which makes the first one inactive.
  const second = await account.createYard({
    name: 'Roof',
    timeZone: 'Europe/Madrid',
    initialAreas: ['North'],
  })
  expect(garden().activeYard).toMatchObject({ id: second.id, areas: ['North'], selectedArea: '全部' })
  // The account now holds the areas of the new yard, so the first shows none. Its four members
  // come from the copy that was kept with the edits.
  expect(garden().yards[0]).toMatchObject({ areas: [], selectedArea: 'Patio', members: [{}, {}, {}, {}] })

  // Coming back brings the channel and the area from memory and the name from the cloud.
  await garden().switchYard(yardId)
  expect(garden().activeYard).toMatchObject({ name: 'Garden by the pool', selectedArea: 'Patio' })
  expect(garden().activeYard.channels[1]).toMatchObject({ on: true })

  // Counts only updates that bring another `yards` object. A refresh that finds nothing new has to
  // keep the old one.
  const redraws = vi.fn()
  store.subscribe(({ yards }, before) => yards !== before.yards && redraws())
  await account.refresh()
  expect(redraws).not.toHaveBeenCalled()

  await account.signOut()
  // Without a yard the store still gives an active one, a placeholder in which the user is a
  // guest, so components needn't handle null.
  expect(garden()).toMatchObject({ yards: [], activeYardId: '', canEdit: false, canControl: false })
  expect(garden().activeYard).toMatchObject({ id: 'no-yard', role: 'guest' })
})

// Each call is awaited and the list is read right after it, so the change has to be in the store
// by the time the promise resolves.
test('members of a cloud garden change in the cloud', async () => {
  const { garden } = await openCloudGarden()
  await garden().removeMember(member.id)
  expect(ids(garden().activeYard.members)).not.toContain(member.id)
  expect(await garden().findMemberByEmail(member.email)).toMatchObject({ userId: member.id })
  await garden().addMember(member.email, 'guest')
  await garden().updateMemberRole(member.id, 'user')
  expect(garden().activeYard.members.find(({ id }) => id === member.id)).toMatchObject({ role: 'user' })
  // Whoever hands the garden over becomes a guest in it and can no longer edit.
  await garden().assignOwnershipToMember(member.id)
  expect(garden()).toMatchObject({ canEdit: false, activeYard: { role: 'guest' } })
  // The handover's id comes with the yard's protection, and the yard's name has to be given as
  // confirmation. Afterwards the protection is gone and the rights are back.
  await garden().revokeOwnership(garden().activeYard.handoverProtection?.id ?? '', 'Garden by the pool')
  expect(garden()).toMatchObject({ canEdit: true, activeYard: { handoverProtection: null } })
  // Unlike a failed switch, which the source catches, this failure reaches the caller.
  await expect(garden().deliverOwnershipToEmail('nobody@example.com')).rejects.toThrow()
})

test('whose garden was taken back is told so', async () => {
  const { app, backend, garden } = await openCloudGarden('member')
  // The owner acts from a second connection with its own storage, so the member's session in the
  // app stays untouched.
  const { ownership, auth } = connect(backend, createSecureStorage())
  await auth.signInWithPassword(credentialsOf('owner'))
  const { id } = await ownership.assignExistingMember(yardId, member.id)
  // The app learns of the handover by refreshing. Becoming the owner brings no message; losing the
  // garden again does.
  await app.account.getState().refresh()
  expect(garden()).toMatchObject({ toast: null, activeYard: { role: 'owner' } })
  await ownership.revoke(id, 'Garden by the pool')
  await app.account.getState().refresh()
  // Back to the role the member had before the handover.
  expect(garden().activeYard.role).toBe('user')
  expect(garden().toast?.text).toContain('“Garden by the pool” is back with its former owner')
})

test('who has lost a right learns it with the first thing that is refused', async () => {
  const { app, backend, garden } = await openCloudGarden('member')
  const { members, auth } = connect(backend, createSecureStorage())
  await auth.signInWithPassword(credentialsOf('owner'))
  const request = {
    yardId,
    sceneId: crypto.randomUUID(),
    requestId: crypto.randomUUID(),
    expectedRevision: 1,
  }
  // Whether the scene exists doesn't matter: the request is only there to be refused, so its error
  // is swallowed.
  const tryToChange = () => app.cloud.appScenes.remove(request).catch(() => {})
  expect(garden().canControl).toBe(true)

  await members.updateRole(yardId, member.id, 'guest')
  await tryToChange()
  // The store finds out by itself after the refusal, with no refresh from the test, so the result
  // has to be waited for.
  await vi.waitFor(() => expect(garden().canControl).toBe(false))
  expect(garden().toast?.text).toBe("You're a guest in “Garden by the pool” now and can only view it")

  // The same path once more, now with the membership gone: the garden leaves the list and the
  // message names it.
  await members.remove(yardId, member.id)
  await tryToChange()
  await vi.waitFor(() => expect(garden().yards).toEqual([]))
  expect(garden().toast?.text).toBe('You no longer have access to “Garden by the pool”')
})

test('a garden that the phone can’t remember opens without a complaint', async () => {
  const { account, garden, storage } = await openCloudGarden()
  await account.createYard({ name: 'Roof', timeZone: 'Europe/Madrid' })
  // Storing fails from here on, though the switch itself succeeds. The source compares the open
  // yard before and after the failure and, as it has changed, shows no error.
  vi.spyOn(storage, 'setItem').mockRejectedValue(new Error('disk_full'))
  await garden().switchYard(yardId)
  expect(garden()).toMatchObject({ activeYard: { name: 'Garden by the pool' }, toast: null })
})

test('a build without a backend edits its demo gardens in memory', async () => {
  const { garden, start } = await openGarden()
  start()
  expect(ids(garden().yards)).toEqual(['home', 'parents', 'client'])
  expect(garden()).toMatchObject({ activeYardId: 'home', canEdit: true })

  garden().addLight({ id: 'a', name: 'A', model: 'M', area: '未分区', on: true })
  // "gone" is the id of a light that doesn't exist.
  garden().saveGroup({ id: 'both', name: 'Both', memberIds: ['a', 'gone'] })
  // The light goes from on to off, the first toggle of the group turns it on, and the second turns
  // it on again instead of off.
  garden().toggleLight('a')
  garden().toggleGroup('both')
  garden().toggleGroup('both')
  // One member has no light, so the group never counts as on.
  expect(garden().activeYard.lights).toMatchObject([{ id: 'a', on: true }])
  garden().updateLight('a', { area: 'Patio' })
  // With `on` given, the group's present state doesn't matter.
  garden().toggleGroup('both', false)
  expect(garden().activeYard.lights).toMatchObject([{ area: 'Patio', on: false }])

  const linkage = { name: 'L', enabled: true, trigger: '', action: '', meta: '' }
  garden().saveLinkage({ id: '1', ...linkage })
  garden().saveLinkage({ id: '2', ...linkage })
  // Saving a known id replaces the linkage and moves it to the end, hence the order 2, 1 below.
  garden().saveLinkage({ id: '1', ...linkage, name: 'Changed' })
  garden().toggleLinkage('2', false)
  expect(garden().activeYard.linkages).toMatchObject([
    { id: '2', enabled: false },
    { id: '1', name: 'Changed' },
  ])

  garden().setArea('Patio')
  garden().updateYard({ areas: ['Terrace', 'Pool'] })
  // Nothing stands in an area that is gone, so all of them are shown.
  expect(garden().activeYard.selectedArea).toBe('全部')

  // The spaces are cut off and the address is put in small letters, but the name keeps its
  // capital.
  await garden().addMember(' Ana@Example.com ', 'user')
  expect(garden().activeYard.members.at(-1)).toMatchObject({
    id: 'member-42',
    name: 'Ana',
    email: 'ana@example.com',
    roleLabel: 'User',
  })
  await garden().assignOwnershipToMember('member-42')
  expect(garden()).toMatchObject({ canEdit: false, activeYard: { role: 'guest' } })
  // In the order of the list: the former owner is now a guest, family and installer are unchanged,
  // and Ana owns the garden.
  expect(garden().activeYard.members.map(({ role }) => role)).toEqual(['guest', 'user', 'guest', 'owner'])
  await garden().deliverOwnershipToEmail('ana@example.com')
  expect(garden().toast?.text).toBe('Handing over a garden needs the cloud')

  await garden().switchYard('parents')
  expect(garden()).toMatchObject({ activeYardId: 'parents', activeYard: { name: "Parents' garden" } })
  // The started store follows the language by itself; no call to it is needed. The second member
  // here is the user.
  await initI18nForTests('zh')
  expect(garden().activeYard).toMatchObject({ name: '爸妈的庭院', members: [{}, { roleLabel: '用户' }] })
})

test('schedules are kept on the phone, for each garden', async () => {
  const { garden, schedules, start } = await openGarden()
  const strip = { kind: 'device', id: 'strip' } as const
  const binding = { route: 'cloud', scheduleId: 's', protocol: 'cloud-qel-controller' } as const
  // Four schedules are stored before the start, but only "stored" may show: two carry a binding to
  // a device or a controller, and the last belongs to another garden.
  await schedules.save('local-demo', 'home', schedule('stored'))
  await schedules.save('local-demo', 'home', schedule('bluetooth', { deviceScheduleBinding: {} }))
  await schedules.save('local-demo', 'home', schedule('controller', { deliveryBinding: binding }))
  await schedules.save('local-demo', 'parents', schedule('theirs'))
  start()
  // The start doesn't wait for the database, so the list fills a little later.
  await vi.waitFor(() => expect(ids(garden().activeYard.schedules)).toEqual(['stored']))

  await garden().saveSchedule(schedule('new', { target: strip }))
  await garden().toggleSchedule('stored', false)
  expect(garden().activeYard.schedules).toMatchObject([{ id: 'stored', enabled: false }, { id: 'new' }])
  // The repository still lists the two that the garden doesn't show, and the toggled one keeps its
  // place at the front.
  expect(await schedules.list('local-demo', 'home')).toMatchObject([{ enabled: false }, {}, {}, {}])
  await garden().removeSchedule('stored')
  expect(ids(garden().activeYard.schedules)).toEqual(['new'])

  // It was removed just before, so there is nothing left to toggle.
  await expect(garden().toggleSchedule('stored', true)).rejects.toThrow('schedule_not_found')
  await expect(garden().saveSchedule(schedule('c', { deliveryBinding: binding }))).rejects.toThrow(
    '控制器定时必须通过云端保存',
  )
  // Fails once. The caller gets the store's own error code instead of the database's message.
  vi.spyOn(schedules, 'save').mockRejectedValueOnce(new Error('disk_full'))
  await expect(garden().saveSchedule(schedule('x'))).rejects.toThrow('schedule_local_save_failed')

  // Names only the device and no schedule, so the store has to find by the target what goes with
  // it.
  publishLocalDeviceRemoval({
    accountId: 'local-demo',
    yardId: 'home',
    deviceIds: ['strip'],
    removedScheduleIds: [],
  })
  expect(garden().activeYard.schedules).toEqual([])
  // The removal is remembered: a schedule for that device can't be saved afterwards either.
  await expect(garden().saveSchedule(schedule('new', { target: strip }))).rejects.toThrow('设备已删除')

  await garden().switchYard('parents')
  await vi.waitFor(() => expect(ids(garden().activeYard.schedules)).toEqual(['theirs']))
})

test('a device that is removed while its schedule is saved takes the schedule along', async () => {
  const { garden, schedules, start } = await openGarden()
  start()
  // Keeps the save from finishing, so that the removal falls into the middle of it.
  const held = holdAnswers(schedules, 'save')
  const saving = garden().saveSchedule(schedule('late', { target: { kind: 'device', id: 'leaving' } }))
  // The expectation is attached before the save is released; otherwise the rejection could come
  // while nobody handles it.
  const refused = expect(saving).rejects.toThrow('设备已删除，无法保存旧定时')
  await held.untilHeld(1)
  publishLocalDeviceRemoval({
    accountId: 'local-demo',
    yardId: 'home',
    deviceIds: ['leaving'],
    removedScheduleIds: [],
  })
  held.release()
  await refused
  // Refusing isn't enough: nothing of the late schedule may be left in the database.
  expect(await schedules.list('local-demo', 'home')).toEqual([])
})

test('many schedules change as a whole or not at all', async () => {
  const { garden, schedules, start, store } = await openGarden()
  start()
  await garden().changeSchedules(() => ({ removedIds: [], saved: [schedule('old'), schedule('kept')] }))
  const shown: unknown[][] = []
  // Notes the ids at every update of the store, which shows how often it changed and not just how
  // it ended.
  store.subscribe(({ activeYard }) => shown.push(ids(activeYard.schedules)))

  // Without actions it can't be stored. It comes after a removal and a good schedule, so there is
  // something that must not remain.
  const broken = schedule('broken', { actions: undefined })
  await expect(
    garden().changeSchedules(() => ({ removedIds: ['old'], saved: [schedule('a'), broken] })),
  ).rejects.toThrow('schedule_local_save_failed')
  // Neither the database nor the screen has changed, not even for a moment.
  expect(ids(await schedules.list('local-demo', 'home'))).toEqual(['old', 'kept'])
  expect(shown).toEqual([])

  const many = Array.from({ length: 250 }, (_, index) => schedule(`${index}`))
  await garden().changeSchedules(() => ({ removedIds: ['old'], saved: many }))
  // A single update for 251 schedules: the 250 new ones and "kept". The database must list them in
  // the same order, so a restart wouldn't rearrange them.
  expect(shown).toEqual([[...ids(many), 'kept']])
  expect(ids(await schedules.list('local-demo', 'home'))).toEqual(shown[0])
})

test('a device that is removed before many schedules change takes its own along', async () => {
  const { garden, schedules, start } = await openGarden()
  start()
  const late = schedule('late', { target: { kind: 'device', id: 'leaving' } })
  // The function is called when it is the change's turn. Publishing the removal inside it puts the
  // removal after the request but before anything is written.
  await garden().changeSchedules(() => {
    publishLocalDeviceRemoval({
      accountId: 'local-demo',
      yardId: 'home',
      deviceIds: ['leaving'],
      removedScheduleIds: [],
    })
    return { removedIds: [], saved: [late, schedule('other')] }
  })
  // Only the schedule of the removed device is dropped. The rest is saved, and the call doesn't
  // reject as saving a single one would.
  expect(ids(await schedules.list('local-demo', 'home'))).toEqual(['other'])
})

test('late schedules stay in the garden that they were read for', async () => {
  const { garden, schedules, start } = await openGarden()
  await schedules.save('local-demo', 'parents', schedule('theirs'))
  await schedules.save('local-demo', 'client', schedule('clients'))
  start()
  await garden().switchYard('parents')
  // Held from here on, the readings for "client" and "home" are both under way when the user is
  // already back at "home".
  const held = holdAnswers(schedules, 'listReadable')
  await garden().switchYard('client')
  await garden().switchYard('home')
  await held.untilHeld(2)
  held.release()
  // That nothing arrives can't be waited for, so the late answers get a few milliseconds to do
  // harm.
  await new Promise((resolve) => setTimeout(resolve, 5))
  // "home" has no stored schedules, so anything here would have come from another garden.
  expect(garden().activeYard.schedules).toEqual([])
})

test('without a garden there is no place for schedules', async () => {
  const phone = await startPhone()
  // Nobody is signed in on this phone, so the source has neither an account nor a yard to store
  // schedules under.
  const { garden } = await openGarden(phone.startApp().account, openCloudGardens)
  await expect(garden().saveSchedule(schedule('x'))).rejects.toThrow('schedule_workspace_unavailable')
  await expect(garden().removeSchedule('x')).rejects.toThrow('schedule_workspace_unavailable')
})
