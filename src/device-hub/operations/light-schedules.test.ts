import { expect, test } from 'vitest'
import { seeded } from '../../../dev/cloud/seed'
import type { RepeatRule, ScheduleDefinition } from '../../domain'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'

const [patioStrip] = seeded.stripIds

const night: ScheduleDefinition = {
  id: 'new',
  kind: 'fixed-time',
  name: 'Night',
  enabled: true,
  target: { kind: 'device', id: patioStrip },
  targetName: '',
  targetDetail: '',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [{ id: 'off', kind: 'power-off', time: { kind: 'clock', hour: 22, minute: 0 } }],
}
const holiday: RepeatRule = { kind: 'holiday', region: 'CN', policy: 'holidays', excludedDates: [] }

test('a schedule is saved, switched off and removed in the calendar', async () => {
  const { openApp } = await hubGarden()
  const { hub } = await openApp()
  const saved = await finished(hub.saveLightSchedule(night))
  expect(saved).toMatchObject({
    id: `cloud:${saved.deliveryBinding?.scheduleId}`,
    targetName: 'Patio strip',
    deliveryBinding: { route: 'cloud', revision: 1, syncStatus: 'in_sync' },
  })
  expect(await finished(hub.listCloudLightSchedules(patioStrip, { synchronize: true }))).toEqual([saved])

  // The calendar knows no holidays.
  const inexpressible = { ...saved, repeatRule: holiday }
  const off = await finished(hub.setLightScheduleEnabled(inexpressible, false))
  expect(off).toMatchObject({ enabled: false, deliveryBinding: { revision: 2 } })
  await expect(hub.setLightScheduleEnabled(off, true)).rejects.toThrow('cloud-schedule-repeat-unsupported')
  await finished(hub.removeLightSchedule(off))
  expect(await finished(hub.listCloudLightSchedules(patioStrip))).toEqual([])
})

test('a schedule whose answer got lost is there once after the second try', async () => {
  const { client, openApp } = await hubGarden()
  const { hub } = await openApp()
  const { calendarSchedules } = client.light
  const { save } = calendarSchedules
  calendarSchedules.save = async (request) => {
    await save(request)
    throw new Error('answer_lost')
  }
  await expect(finished(hub.saveLightSchedule(night))).rejects.toThrow('light_cloud_schedule_delivery_failed')
  calendarSchedules.save = save
  const saved = await finished(hub.saveLightSchedule(night))
  expect(await finished(hub.listCloudLightSchedules(patioStrip))).toEqual([saved])
})

test('a schedule that cannot be read back is given as it was sent', async () => {
  const { client, openApp } = await hubGarden()
  const { hub } = await openApp()
  client.light.calendarSchedules.get = async () => {
    throw new Error('answer_lost')
  }
  const saved = await finished(hub.saveLightSchedule(night))
  expect(saved).toMatchObject({ targetName: '', deliveryBinding: { revision: 1, syncStatus: 'in_sync' } })
  expect(saved.id).toBe(`cloud:${saved.deliveryBinding?.scheduleId}`)
})

test('guests read a calendar and change nothing', async () => {
  const { openApp } = await hubGarden('guest')
  const { hub } = await openApp()
  expect(await finished(hub.listCloudLightSchedules(patioStrip, { synchronize: true }))).toEqual([])
  expect(await finished(hub.getLightCalendarCapabilities(patioStrip))).toMatchObject({ canEdit: false })
  await expect(hub.saveLightSchedule(night)).rejects.toThrow('guest_read_only')
})

test('without a place the yard has no sunset', async () => {
  const { backend, openApp } = await hubGarden()
  const { hub } = await openApp()
  Object.assign(backend.world.yards[0] ?? {}, { longitude: null })
  const time = { kind: 'solar', event: 'sunset', offsetMinutes: 0 } as const
  const sunset: ScheduleDefinition = {
    ...night,
    kind: 'solar',
    actions: [{ id: 'off', kind: 'power-off', time }],
  }
  await expect(finished(hub.saveLightSchedule(sunset))).rejects.toThrow('light_cloud_calendar_unavailable')
})

test('the simulated strip needs no cloud', async () => {
  const { switches, openApp } = await hubGarden('guest')
  const { hub, simulatedStrip } = await openApp()
  switches.faults.set('*', 'dropped')
  const target = { kind: 'device', id: simulatedStrip.deviceId } as const
  const saved = await hub.saveLightSchedule({ ...night, target })
  expect(saved).toMatchObject({ target, deliveryBinding: { route: 'cloud', syncStatus: 'in_sync' } })
  expect(await hub.setLightScheduleEnabled(saved, false)).toEqual({ ...saved, enabled: false })
  const group = { kind: 'light-group', id: 'hedge' } as const
  await expect(hub.saveLightSchedule({ ...night, target: group })).rejects.toThrow(
    'light_schedule_target_unsupported',
  )
})
