import { beforeAll, describe, expect, test } from 'vitest'
import { createStore } from 'zustand'
import { CorvaneError } from '../../../cloud'
import type { ScheduleDefinition } from '../../../domain'
import { initI18nForTests } from '../../../i18n'
import { scheduleOf, scheduleOfController, stripNamed } from '../schedules.fixture'
import { createScheduleSwitches } from './schedule-switches'

beforeAll(() => initI18nForTests('en'))

function openGarden({
  canControl = true,
  cloud = async (_: ScheduleDefinition) => {},
  /** As they are there by now. */
  inCloud = [] as ScheduleDefinition[],
} = {}) {
  const log: string[] = []
  const account = createStore(() => ({ accountId: 'me' }))
  const garden = createStore(() => ({
    activeYardId: 'home',
    canControl,
    saveSchedule: async ({ id, enabled }: ScheduleDefinition) => void log.push(`phone: ${id} ${enabled}`),
    removeSchedule: async (id: string) => void log.push(`phone: ${id} removed`),
    toggleSchedule: async (id: string, on: boolean) => void log.push(`phone only: ${id} ${on}`),
  }))
  const switches = createScheduleSwitches({
    account,
    garden,
    hub: createStore(() => ({
      devices: [stripNamed('patio')],
      setLightScheduleEnabled: async (schedule: ScheduleDefinition, enabled: boolean) => {
        await cloud(schedule)
        log.push(`cloud: ${schedule.id} ${enabled}`)
        return { ...schedule, enabled }
      },
      listCloudLightSchedules: async () => inCloud,
    })),
    controllerSchedules: createStore(() => ({
      schedules: inCloud,
      refresh: async () => {},
      async setEnabled(schedule: ScheduleDefinition, on: boolean) {
        await cloud(schedule)
        log.push(`controller: ${schedule.id} ${on}`)
      },
    })),
    copies: { outdate: (lightId) => void log.push(`outdated: ${lightId}`) },
    notify: (text) => void log.push(text),
    reportError: () => void log.push('failed'),
  })
  return { log, garden, switches }
}

const phoneOnly = { deliveryBinding: undefined }

test.each([
  {
    schedule: scheduleOf('patio', 'evening'),
    calls: ['cloud: evening false', 'outdated: patio', 'phone: evening false'],
  },
  // Only the cloud can say why a strip doesn't run it.
  {
    schedule: scheduleOf('patio', 'old', phoneOnly),
    calls: ['cloud: old false', 'outdated: patio', 'phone: old false'],
  },
  { schedule: scheduleOfController('pool', 'pump'), calls: ['controller: pump false'] },
  { schedule: scheduleOf('garden box', 'lawn', phoneOnly), calls: ['phone only: lawn false'] },
])('$schedule.name is switched where it is kept', async ({ schedule, calls }) => {
  const { log, switches } = openGarden()
  await switches.change(schedule, false)
  expect(log).toEqual(calls)
})

test('the switch moves at once, and back when the cloud refuses', async () => {
  const { log, switches } = openGarden({ cloud: () => Promise.reject(new Error('cloud_refused')) })
  const schedule = scheduleOf('patio', 'evening')
  const done = switches.change(schedule, false)
  void switches.change(schedule, true)
  expect([...switches.getState().wanted]).toEqual([['evening', false]])
  await done
  expect(switches.getState().wanted.size).toBe(0)
  expect(log).toEqual(['failed'])
})

describe('a schedule that somebody else has changed since it was read', () => {
  const isNewest = ({ name }: ScheduleDefinition) => name === 'Late evening'
  const cloud = async (schedule: ScheduleDefinition) => {
    if (!isNewest(schedule)) throw new CorvaneError('conflict', '', { serverCode: 'revision_conflict' })
  }

  test.each([
    {
      schedule: scheduleOf('patio', 'evening'),
      calls: ['phone: evening true', 'cloud: evening false', 'outdated: patio', 'phone: evening false'],
    },
    { schedule: scheduleOfController('pool', 'pump'), calls: ['controller: pump false'] },
  ])('is switched as it is now: $schedule.name', async ({ schedule, calls }) => {
    const { log, switches } = openGarden({ cloud, inCloud: [{ ...schedule, name: 'Late evening' }] })
    await switches.change(schedule, false)
    expect(log).toEqual(calls)
  })

  test('is gone when it was deleted', async () => {
    const { log, switches } = openGarden({ cloud })
    await switches.change(scheduleOf('patio', 'evening'), false)
    expect(log).toEqual(['phone: evening removed', 'Somebody else has deleted this schedule'])
  })
})

test('an answer for another garden is not stored in this one', async () => {
  const { log, garden, switches } = openGarden()
  const done = switches.change(scheduleOf('patio', 'evening'), false)
  garden.setState({ activeYardId: 'cabin' })
  await done
  expect(log).toEqual(['cloud: evening false'])
})

test('guests only look', async () => {
  const { log, switches } = openGarden({ canControl: false })
  await switches.change(scheduleOf('patio', 'evening'), false)
  expect(log).toEqual(['Guests can view only'])
})
