/*
 * Tests the switches on top of createSchedulesStore, with small in-memory stores for the account,
 * the garden, the hub and the controllers' schedules. Calls, reads, toasts and failures go into
 * one log, so a test checks both where a press ended up and in which order. The options of
 * openGarden decide whether the cloud takes a call, what a later read finds there and what time it
 * is.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import { createStore } from 'zustand'
import { CorvaneError } from '../../../cloud'
import type { ScheduleDefinition } from '../../../domain'
import { initI18nForTests } from '../../../i18n'
import type { WorkspaceAccount } from '../../../state/active-workspace'
import { changeStoredSchedules, createEmptyYardWorkspace } from '../../../state/garden'
import { createSchedulesStore } from '../../../state/schedules'
import { scheduleOf, scheduleOfController, stripNamed } from '../../../state/schedules/schedules.fixture'
import type { ScheduleChanges } from '../../../storage/local-schedule-repository'
import { createScheduleSwitches } from './schedule-switches'

// Two tests compare the English text of a toast.
beforeAll(() => initI18nForTests('en'))

/**
 * By default the cloud accepts every call, reading fails and the clock stands still at 0.
 */
function openGarden({
  canControl = true,
  cloud = async (_: ScheduleDefinition, __: boolean) => {},
  /** As they are there by now; null while it can't be asked. */
  inCloud = (): ScheduleDefinition[] | null => null,
  now = (): number => 0,
} = {}) {
  const log: string[] = []
  const account = createStore<WorkspaceAccount>()(() => ({
    accountId: 'me',
    activeYard: { id: 'home', role: 'owner' },
  }))
  const garden = createStore(() => ({
    activeYard: createEmptyYardWorkspace(),
    canControl,
    // Updates the schedules in the yard without a log line, so the expected logs don't show these
    // changes.
    async changeSchedules(changesOf: () => ScheduleChanges) {
      const schedules = changeStoredSchedules(garden.getState().activeYard.schedules, changesOf())
      garden.setState({ activeYard: createEmptyYardWorkspace({ schedules }) })
    },
    saveSchedule: async ({ id, enabled }: ScheduleDefinition) => void log.push(`phone: ${id} ${enabled}`),
    removeSchedule: async () => {},
  }))
  // Controllers keep their own schedules: switching goes through setEnabled, and reading through
  // refresh, which fills schedules.
  const controllerSchedules = createStore(() => ({
    schedules: [] as ScheduleDefinition[],
    snapshots: new Map(),
    refresh: async () => controllerSchedules.setState({ schedules: read() }),
    save: async (schedule: ScheduleDefinition) => schedule,
    remove: async () => {},
    // The line is logged after the await, so a call that the cloud rejects leaves none.
    async setEnabled(schedule: ScheduleDefinition, on: boolean) {
      await cloud(schedule, on)
      log.push(`controller: ${schedule.id} ${on}`)
    },
  }))
  // Throws before it logs: 'read' in the log means that the read succeeded.
  function read() {
    const schedules = inCloud()
    if (!schedules) throw new Error('unreadable')
    log.push('read')
    return schedules
  }
  const hub = createStore(() => ({
    devices: [stripNamed('patio')],
    readLightCalendar: async () => ({ schedules: read(), syncStatus: 'in_sync' as const }),
    saveLightSchedule: async (schedule: ScheduleDefinition) => schedule,
    removeLightSchedule: async () => {},
    // Answers with the schedule as switched, which the loop in change takes as the newest state
    // for its next round.
    setLightScheduleEnabled: async (schedule: ScheduleDefinition, enabled: boolean) => {
      await cloud(schedule, enabled)
      log.push(`cloud: ${schedule.id} ${enabled}`)
      return { ...schedule, enabled }
    },
  }))
  const schedules = createSchedulesStore({ account, garden, hub, controllerSchedules })
  const switches = createScheduleSwitches({
    account,
    garden,
    schedules,
    watchAgain() {},
    notify: (text) => void log.push(text),
    // Logs only that something was reported; the tests don't check the message.
    reportError: () => void log.push('failed'),
    now,
  })
  return { log, account, switches }
}

const phoneOnly = { deliveryBinding: undefined }

// A strip's schedule goes to the cloud first and then to the phone's copy, a controller's only to
// the controller, and one that neither of them has only to the phone.
test.each([
  {
    schedule: scheduleOf('patio', 'evening'),
    calls: ['cloud: evening false', 'phone: evening false'],
  },
  // Only the cloud can say why a strip doesn't run it.
  {
    schedule: scheduleOf('patio', 'old', phoneOnly),
    calls: ['cloud: old false', 'phone: old false'],
  },
  { schedule: scheduleOfController('pool', 'pump'), calls: ['controller: pump false'] },
  { schedule: scheduleOf('garden box', 'lawn', phoneOnly), calls: ['phone: lawn false'] },
])('$schedule.name is switched where it is kept', async ({ schedule, calls }) => {
  const { log, switches } = openGarden()
  await switches.change(schedule, false)
  expect(log).toEqual(calls)
})

test('the switch moves at once, and back when the cloud can’t be reached', async () => {
  // inCloud stays null, so the read that follows the failure fails as well, and the first failure
  // is the one reported.
  const { log, switches } = openGarden({ cloud: () => Promise.reject(new Error('cloud_out_of_reach')) })
  const done = switches.change(scheduleOf('patio', 'evening'), false)
  // Checked before the await: change enters the wanted value before it first waits for anything.
  expect([...switches.getState().wanted]).toEqual([['evening', false]])
  await done
  expect(switches.getState().wanted.size).toBe(0)
  expect(log).toEqual(['failed'])
})

describe('pressed again before the answer', () => {
  test('a switch means the opposite', async () => {
    const { log, switches } = openGarden()
    const schedule = scheduleOfController('pool', 'pump')
    const done = switches.change(schedule, false)
    // This call only replaces the wanted value and returns. The first call is still under way,
    // sees after its answer that true is wanted instead of false, and sends again, so awaiting
    // done covers both presses.
    void switches.change(schedule, true)
    expect([...switches.getState().wanted]).toEqual([['pump', true]])
    await done
    expect(log).toEqual(['controller: pump false', 'controller: pump true'])
  })

  // Both presses fall in hour 0. The first answer moves the clock to 3,600,000 ms, and when the
  // second value is due, the patience of its press has run out. It fails before the cloud is
  // called, so the log has no 'pump true'.
  test('a phone that fell asleep meanwhile changes nothing an hour later', async () => {
    let hours = 0
    const { log, switches } = openGarden({
      now: () => hours * 3_600_000,
      async cloud() {
        await Promise.resolve()
        hours += 1
      },
    })
    const schedule = scheduleOfController('pool', 'pump')
    const done = switches.change(schedule, false)
    void switches.change(schedule, true)
    await done
    expect(log).toEqual(['controller: pump false', 'failed'])
  })
})

describe('after a lost answer', () => {
  // The caller can't tell from this error whether the change got through, so the device's own
  // state has to decide.
  const lost = () => Promise.reject(new CorvaneError('runtime_unavailable', 'lost'))

  test.each([
    { schedule: scheduleOf('patio', 'evening'), place: 'strip' },
    { schedule: scheduleOfController('pool', 'pump'), place: 'controller' },
  ])('the list shows what the $place has', async ({ schedule }) => {
    // The read finds the schedule already off, as it was asked for, so nothing is reported.
    const arrived = openGarden({ cloud: lost, inCloud: () => [{ ...schedule, enabled: false }] })
    await arrived.switches.change(schedule, false)
    expect(arrived.log).toEqual(['read'])

    // The read finds it unchanged, so the lost answer counts as a failure.
    const notArrived = openGarden({ cloud: lost, inCloud: () => [schedule] })
    await notArrived.switches.change(schedule, false)
    expect(notArrived.log).toEqual(['read', 'failed'])
  })
})

describe('a schedule that somebody else has changed since it was read', () => {
  // The name tells the two states apart: the cloud below refuses any schedule that isn't named
  // 'Late evening'.
  const isNewest = ({ name }: ScheduleDefinition) => name === 'Late evening'
  const cloud = async (schedule: ScheduleDefinition) => {
    if (!isNewest(schedule)) throw new CorvaneError('conflict', '', { serverCode: 'revision_conflict' })
  }

  test.each([
    {
      schedule: scheduleOf('patio', 'evening'),
      calls: ['read', 'cloud: evening false', 'phone: evening false'],
    },
    { schedule: scheduleOfController('pool', 'pump'), calls: ['read', 'controller: pump false'] },
  ])('is switched as it is now: $schedule.name', async ({ schedule, calls }) => {
    // The first attempt sends the old schedule and conflicts without a log line. The read then
    // gives the renamed one, which differs and is still on, so a second attempt is made with it
    // and goes through.
    const { log, switches } = openGarden({ cloud, inCloud: () => [{ ...schedule, name: 'Late evening' }] })
    await switches.change(schedule, false)
    expect(log).toEqual(calls)
  })

  test('is gone when it was deleted', async () => {
    // An empty list differs from null: the read succeeds and the schedule isn't in it, which means
    // deleted and gives a toast instead of 'failed'.
    const { log, switches } = openGarden({ cloud, inCloud: () => [] })
    await switches.change(scheduleOf('patio', 'evening'), false)
    expect(log).toEqual(['read', 'Somebody else has deleted this schedule'])
  })
})

test('an answer for another garden is not stored in this one', async () => {
  const { log, account, switches } = openGarden()
  const done = switches.change(scheduleOf('patio', 'evening'), false)
  // The garden changes while the call is on its way. The cloud still carries it out, but the line
  // for the phone's copy has to be absent.
  account.setState({ activeYard: { id: 'cabin', role: 'owner' } })
  await done
  expect(log).toEqual(['cloud: evening false'])
})

// The refusal comes before a wanted value is set, so no call follows.
test('guests only look', async () => {
  const { log, switches } = openGarden({ canControl: false })
  await switches.change(scheduleOf('patio', 'evening'), false)
  expect(log).toEqual(['Guests can view only'])
})
