/*
 * Tests how the phone's copies of strip schedules are brought in line with the cloud when answers
 * come late, fail, arrive together or are no longer wanted. `phoneWith` stands in for account,
 * garden and hub: each question to the cloud is queued until the test answers it, and the database
 * can be held up. A typical test starts a renewal without awaiting it, answers the queued
 * questions in the order they were asked, then awaits the renewal and compares the stored ids, the
 * errors or the strip's table. Awaiting before answering would hang.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { createStore } from 'zustand'
import type { LightCalendar } from '../../device-hub'
import type { ScheduleDefinition } from '../../domain'
import { initI18nForTests } from '../../i18n'
import type { WorkspaceAccount } from '../active-workspace'
import { changeStoredSchedules, createEmptyYardWorkspace, type GardenState } from '../garden'
import { createLightScheduleCopies } from './light-schedule-copies'
import { scheduleOf, scheduleOfController, stripNamed } from './schedules.fixture'

beforeAll(() => initI18nForTests('en'))

/**
 * A bare list stands for a calendar that is in sync, and an error makes the reading fail.
 */
type Answer = ScheduleDefinition[] | LightCalendar | Error

function phoneWith(stored: ScheduleDefinition[], strips = ['patio', 'fence']) {
  const account = createStore<WorkspaceAccount>()(() => ({
    accountId: 'me',
    activeYard: { id: 'home', role: 'owner' },
  }))
  let databaseIsFree = Promise.resolve()
  const garden = createStore<Pick<GardenState, 'activeYard' | 'changeSchedules'>>()(() => ({
    activeYard: createEmptyYardWorkspace({ schedules: stored }),
    // As changes are worked out only once the database is free, answers that arrive during the
    // wait can still join them, or be dropped.
    async changeSchedules(changesOf) {
      await databaseIsFree
      const schedules = changeStoredSchedules(garden.getState().activeYard.schedules, changesOf())
      garden.setState(({ activeYard }) => ({ activeYard: { ...activeYard, schedules } }))
    },
  }))

  /** In the order of asking, how to answer. */
  const asked: { lightId: string; answer: (schedules: Answer) => void }[] = []
  const hub = createStore(() => ({
    devices: strips.map(stripNamed),
    readLightCalendar: (lightId: string) =>
      new Promise<LightCalendar>((resolve, reject) => {
        const answer = (schedules: Answer) => {
          if (schedules instanceof Error) reject(schedules)
          else resolve(Array.isArray(schedules) ? { schedules, syncStatus: 'in_sync' } : schedules)
        }
        // Questions are queued while `renew` is being called, before it first waits, so a test can
        // answer right after the call.
        asked.push({ lightId, answer })
      }),
  }))
  const copies = createLightScheduleCopies({ account, garden, hub })
  return {
    copies,
    account,
    garden,
    // Takes as many questions off the queue as there are answers, the oldest first. Later
    // questions stay open.
    answer: (...answers: Answer[]) => {
      for (const [index, { answer }] of asked.splice(0, answers.length).entries())
        answer(answers[index] ?? [])
    },
    ids: () => garden.getState().activeYard.schedules.map(({ id }) => id),
    errors: () => Object.keys(copies.getState().readErrors),
    // Holds up every change of schedules from now on, until the function it returns is called.
    keepDatabaseBusy() {
      const { promise, resolve } = Promise.withResolvers<void>()
      databaseIsFree = promise
      return resolve
    },
  }
}

const always = () => true

test('the phone’s copies follow the cloud', async () => {
  const onlyHere = scheduleOf('patio', 'only here', { deliveryBinding: undefined })
  const phone = phoneWith([
    scheduleOf('patio', 'deleted elsewhere'),
    scheduleOf('patio', 'kept'),
    scheduleOf('fence', 'unreadable'),
    scheduleOfController('patio', 'of a controller'),
    onlyHere,
  ])

  // All strips are asked, patio first. Fence fails, yet the promise resolves, because a failure is
  // passed on only where one strip is named.
  let renewed = phone.copies.renew(always)
  phone.answer([scheduleOf('patio', 'kept'), scheduleOf('patio', 'new')], new Error('offline'))
  await renewed
  // "new" goes to the front and "kept" stays in place, since it hasn't changed. Fence couldn't be
  // read, so its copy stays. The last two aren't copies of a strip's cloud schedules, so their
  // absence from the answer deletes nothing.
  expect(phone.ids()).toEqual(['new', 'kept', 'unreadable', 'of a controller', 'only here'])
  expect(phone.errors()).toEqual(['fence'])

  // Nothing was sent, so nobody is told that it couldn't be.
  expect(phone.copies.getState().readErrors.fence).toBe('')
  renewed = phone.copies.renew(always, { lightId: 'fence', synchronize: true })
  phone.answer(new Error('offline'))
  await expect(renewed).rejects.toThrow('offline')
  expect(phone.copies.getState().readErrors.fence).toMatch(/^Couldn't write/)

  // A reading that succeeds clears the strip's error, and its empty list now deletes the copy.
  renewed = phone.copies.renew(always, { lightId: 'fence' })
  phone.answer([])
  await renewed
  expect(phone.ids()).not.toContain('unreadable')
  expect(phone.errors()).toEqual([])

  renewed = phone.copies.renew(always, { lightId: 'fence' })
  phone.answer(new Error('offline'))
  await expect(renewed).rejects.toThrow('offline')
})

test('strips that answer together are drawn together, and one that is slow holds up none', async () => {
  const phone = phoneWith([scheduleOf('fence', 'deleted elsewhere')], ['patio', 'fence', 'pool'])
  const renewed = phone.copies.renew(always)
  const shown: string[][] = []
  phone.garden.subscribe(() => shown.push(phone.ids()))
  phone.answer(
    [scheduleOf('patio', 'morning'), scheduleOf('patio', 'noon')],
    [scheduleOf('fence', 'evening')],
  )
  // Lets the pending promises run while pool is still unanswered.
  await new Promise(setImmediate)
  // One change for two strips. The cloud lists the newest last and the phone shows it first, so
  // morning, noon, evening is turned round.
  expect(shown).toEqual([['evening', 'noon', 'morning']])

  phone.answer([scheduleOf('pool', 'night')])
  await renewed
  expect(shown.slice(1)).toEqual([['night', 'evening', 'noon', 'morning']])
})

// Both make the open question obsolete: a newer one takes its place, or the garden it was asked
// for is no longer open. The newer question is left unanswered, hence `void`.
describe.each<[string, (phone: ReturnType<typeof phoneWith>) => void]>([
  ['of an earlier question', ({ copies }) => void copies.renew(always)],
  ['for another garden', ({ account }) => account.setState({ activeYard: { id: 'cabin', role: 'owner' } })],
])('an answer %s deletes nothing', (_, interfere) => {
  test('when it comes', async () => {
    const phone = phoneWith([scheduleOf('patio', 'evening')])
    const renewed = phone.copies.renew(always, { lightId: 'patio' })
    interfere(phone)
    phone.answer([])
    await renewed
    expect(phone.ids()).toEqual(['evening'])
  })

  // Here the answer still counted when it came. It has to be checked again when the change is
  // worked out, or the empty list would delete the evening schedule.
  test('when the database is free to store it', async () => {
    const phone = phoneWith([scheduleOf('patio', 'evening')])
    const free = phone.keepDatabaseBusy()
    const renewed = phone.copies.renew(always, { lightId: 'patio' })
    phone.answer([])
    await new Promise(setImmediate)
    interfere(phone)
    free()
    await renewed
    expect(phone.ids()).toEqual(['evening'])
  })
})

test('an answer from before a change is asked for once more', async () => {
  const phone = phoneWith([scheduleOf('patio', 'evening')])
  const renewed = phone.copies.renew(always, { lightId: 'patio' })
  // Marks the open question as outdated. Its empty answer is then ignored, and the strip is asked
  // again within the same renewal.
  phone.copies.outdate('patio')
  phone.answer([])
  await new Promise(setImmediate)
  expect(phone.ids()).toEqual(['evening'])
  phone.answer([scheduleOf('patio', 'late')])
  await renewed
  expect(phone.ids()).toEqual(['late'])
})

test('a strip that hasn’t taken over a deletion is known to run what it had, and asked again', async () => {
  const phone = phoneWith([], ['patio'])
  const read = async (syncStatus: LightCalendar['syncStatus'], schedules: ScheduleDefinition[]) => {
    // After "blocked" the strip no longer counts as waiting, so `renewWaiting` would ask nobody
    // and the last reading needs `renew`.
    const renewed = syncStatus === 'in_sync' ? phone.copies.renew(always) : phone.copies.renewWaiting(always)
    phone.answer({ syncStatus, schedules })
    await renewed
    return phone.copies.getState().tables.patio
  }
  const renewed = phone.copies.renew(always)
  phone.answer({ syncStatus: 'pending', schedules: [scheduleOf('patio', 'sunset', { kind: 'solar' })] })
  await renewed
  // The cloud's list is already empty, but the strip may still run the deleted schedule, so its
  // kind is carried over until the strip is in sync.
  expect(await read('pending', [])).toEqual({ syncStatus: 'pending', kinds: ['solar'] })
  expect(await read('blocked', [])).toEqual({ syncStatus: 'blocked', kinds: ['solar'] })
  expect(await read('in_sync', [])).toEqual({ syncStatus: 'in_sync', kinds: [] })
})

const waiting = scheduleOf('fence', 'evening', {
  deliveryBinding: { route: 'cloud', scheduleId: 'evening', syncStatus: 'pending' },
})

test('only strips that still wait for their schedules are asked again', async () => {
  const phone = phoneWith([scheduleOf('patio', 'morning'), waiting])
  // Patio isn't waiting and isn't asked, so the only answer goes to fence.
  const renewed = phone.copies.renewWaiting(always)
  phone.answer([scheduleOf('fence', 'evening')])
  await renewed
  expect(phone.ids().toSorted()).toEqual(['evening', 'morning'])

  // Nothing waits any more. If a question were asked here, it would stay unanswered and the test
  // would hang.
  await phone.copies.renewWaiting(always)
})

test('a cloud that takes longer than the pause between two questions is heard all the same', async () => {
  const phone = phoneWith([waiting])
  const renewed = phone.copies.renewWaiting(always)
  // Must ask nothing while the first question is open. A second one would take its place, and the
  // answer below would be dropped.
  void phone.copies.renewWaiting(always)
  const taken = scheduleOf('fence', 'evening')
  phone.answer([taken])
  await renewed
  expect(phone.garden.getState().activeYard.schedules).toEqual([taken])
})

test('schedules that a full phone couldn’t keep count as unread, and are read again', async () => {
  const phone = phoneWith([], ['patio'])
  const { changeSchedules } = phone.garden.getState()
  // The cloud answers but storing fails, which is noted as an error of that strip just like a
  // failed reading.
  phone.garden.setState({ changeSchedules: () => Promise.reject(new Error('schedule_local_save_failed')) })
  const renewed = phone.copies.renew(always)
  phone.answer([scheduleOf('patio', 'evening')])
  await renewed
  expect(phone.errors()).toEqual(['patio'])

  phone.garden.setState({ changeSchedules })
  const renewedAgain = phone.copies.renewUnread(always)
  phone.answer([scheduleOf('patio', 'evening')])
  await renewedAgain
  expect(phone.errors()).toEqual([])
  expect(phone.ids()).toEqual(['evening'])
})

test('nobody waits for an answer after leaving', async () => {
  const phone = phoneWith([scheduleOf('patio', 'evening')])
  let isHere = true
  const renewed = phone.copies.renew(() => isHere)
  // Left after asking but before the answers: neither the empty list nor the failure may leave a
  // trace, and the renewal still ends without an error.
  isHere = false
  phone.answer([], new Error('offline'))
  await renewed
  expect(phone.ids()).toEqual(['evening'])
  expect(phone.errors()).toEqual([])
})
