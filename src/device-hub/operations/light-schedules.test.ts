/*
 * Puts the hub's schedule calls through a simulated garden and compares what they return with what
 * the backend then holds. The tests open their own garden through the fixture, and most save the
 * shared `night` definition before changing anything. Trouble is brought about from outside the
 * hub: a client method is swapped, a switch is set, or the backend's world is edited. The order
 * matters there, since the disturbance has to come after the steps that still need to succeed.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { ask } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { CorvaneError } from '../../cloud'
import type { RepeatRule, ScheduleDefinition } from '../../domain'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'
import { forgetLocalDeviceRemoval } from '../../storage/local-device-removals'
import type { DeviceHub } from '../hub'

const [patioStrip] = seeded.stripIds

/**
 * The name of the target is left empty on purpose: a saved schedule comes back as 'Patio strip'
 * when it could be read back, and with the empty name when it couldn't. The id 'new' likewise
 * gives way to one made from the cloud's schedule id.
 */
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
  // Switching off goes through even with a rule that the calendar can't hold, and moves the
  // revision from 1 to 2. Only switching on again is refused for the rule, and removal still works
  // after that refusal.
  const off = await finished(hub.setLightScheduleEnabled(inexpressible, false))
  expect(off).toMatchObject({ enabled: false, deliveryBinding: { revision: 2 } })
  await expect(hub.setLightScheduleEnabled(off, true)).rejects.toThrow('cloud-schedule-repeat-unsupported')
  await finished(hub.removeLightSchedule(off))
  expect(await finished(hub.listCloudLightSchedules(patioStrip))).toEqual([])
})

describe('after a lost answer', () => {
  // Has to be called before the hub is used, as it keeps the real method of the chosen operation
  // to send with later.
  async function openWithLostAnswer(operation: 'save' | 'setEnabled') {
    const { client, openApp, backend, switches } = await hubGarden()
    const { hub } = await openApp()
    const { calendarSchedules } = client.light
    // The two operations take different requests, so the cast gives them one signature. The method
    // is later called without its object and must manage without `this`.
    const send = calendarSchedules[operation] as (request: unknown) => Promise<never>
    // Loses one answer, not the request: the backend carries it out, and only then does the caller
    // see an error. Call it right before the operation that is to fail.
    function loseNext() {
      calendarSchedules[operation] = async (request: unknown) => {
        // Put back before sending, so that the next try reaches the real method whatever becomes
        // of this one.
        calendarSchedules[operation] = send
        await send(request)
        throw new CorvaneError('runtime_unavailable', 'lost')
      }
    }
    // Read from the backend itself, past the hub, and anew on each call.
    const stored = () => backend.world.stripSchedules[patioStrip]?.schedules ?? []
    return { calendarSchedules, hub, loseNext, stored, switches }
  }

  async function saveInVain(hub: DeviceHub) {
    // The hub writes into this very object, so the second try has to be given the same one, with
    // its request id and the mark that the first may have arrived.
    const attempt = { requestId: crypto.randomUUID(), mayHaveArrived: false }
    await expect(finished(hub.saveLightSchedule(night, { attempt }))).rejects.toThrow(
      'light_cloud_schedule_delivery_failed',
    )
    expect(attempt.mayHaveArrived).toBe(true)
    return attempt
  }

  test('the second try finds the schedule of the first', async () => {
    const { hub, loseNext } = await openWithLostAnswer('save')
    loseNext()
    const attempt = await saveInVain(hub)
    // Whoever looks at the list meanwhile changes nothing of that.
    await finished(hub.listCloudLightSchedules(patioStrip))
    const saved = await finished(hub.saveLightSchedule(night, { attempt }))
    // One entry proves that the second try made no duplicate; a second schedule would make the
    // list longer.
    expect(await finished(hub.listCloudLightSchedules(patioStrip))).toEqual([saved])
  })

  test.each(['here', 'by somebody else'])(
    'a schedule that was deleted %s can be made again',
    async (where) => {
      const { calendarSchedules, hub, loseNext, stored } = await openWithLostAnswer('save')
      loseNext()
      const attempt = await saveInVain(hub)
      // The failed save returned no id, so it's taken from the backend, which did store the
      // schedule.
      const scheduleId = stored()[0]?.id ?? ''
      if (where === 'here') {
        const [listed = night] = await finished(hub.listCloudLightSchedules(patioStrip))
        await finished(hub.removeLightSchedule(listed))
      } else {
        // Goes straight to the calendar, so the hub isn't told of the deletion.
        await finished(calendarSchedules.remove(ask({ deviceId: patioStrip, scheduleId })))
      }
      const saved = await finished(hub.saveLightSchedule(night, { attempt }))
      expect(stored()).toMatchObject([{ id: saved.deliveryBinding?.scheduleId }])
    },
  )

  test('a switch isn’t said to be made again after somebody else has switched back', async () => {
    const { calendarSchedules, hub, loseNext, stored } = await openWithLostAnswer('setEnabled')
    const saved = await finished(hub.saveLightSchedule(night))
    loseNext()
    await expect(finished(hub.setLightScheduleEnabled(saved, false))).rejects.toThrow('lost')
    const scheduleId = saved.deliveryBinding?.scheduleId ?? ''
    await finished(calendarSchedules.setEnabled(ask({ deviceId: patioStrip, scheduleId, enabled: true })))
    // `saved` still carries revision 1, while the lost switch has already moved the schedule on.
    // Taking the second try for a repeat of the first would report it as off although it's on.
    await expect(finished(hub.setLightScheduleEnabled(saved, false))).rejects.toMatchObject({
      serverCode: 'revision_conflict',
    })
    expect(stored()).toMatchObject([{ enabled: true }])
  })
})

test('a strip out of reach still has the schedule that was deleted', async () => {
  const { openApp, switches } = await hubGarden()
  const { hub } = await openApp()
  const saved = await finished(hub.saveLightSchedule(night))
  expect(await finished(hub.readLightCalendar(patioStrip))).toEqual({
    schedules: [saved],
    syncStatus: 'in_sync',
  })
  switches.offlineDeviceIds.add(patioStrip)
  await finished(hub.removeLightSchedule(saved))
  // The removal succeeds without the strip: the list is empty at once, and only the sync status
  // tells that the strip hasn't followed.
  expect(await finished(hub.readLightCalendar(patioStrip))).toEqual({ schedules: [], syncStatus: 'blocked' })
})

test('a schedule that cannot be read back is given as it was sent', async () => {
  const { client, openApp } = await hubGarden()
  const { hub } = await openApp()
  client.light.calendarSchedules.get = async () => {
    throw new Error('answer_lost')
  }
  const saved = await finished(hub.saveLightSchedule(night))
  expect(saved).toMatchObject({ targetName: '', deliveryBinding: { revision: 1, syncStatus: 'in_sync' } })
  // With `get` failing, the id and the revision have to come from the answer to the save.
  expect(saved.id).toBe(`cloud:${saved.deliveryBinding?.scheduleId}`)
})

test('guests read a calendar and change nothing', async () => {
  const { openApp } = await hubGarden('guest')
  const { hub } = await openApp()
  expect(await finished(hub.listCloudLightSchedules(patioStrip, { synchronize: true }))).toEqual([])
  expect(await finished(hub.getLightCalendarCapabilities(patioStrip))).toMatchObject({ canEdit: false })
  await expect(hub.saveLightSchedule(night)).rejects.toThrow('guest_read_only')
})

test('whoever has just become a guest hears of that, and not of a device that needs something', async () => {
  const { backend, client, openApp } = await hubGarden('member')
  const { account, hub } = await openApp()
  // Reads the yard from the backend, so that a refresh brings the new role to the app.
  account.setState({
    refresh: async () => account.setState({ activeYard: (await client.yards.list())[0] ?? null }),
  })
  // Changed only once the app is open, which therefore still takes itself for a member when it
  // saves.
  for (const one of backend.world.yards[0]?.members ?? []) one.role = 'guest'
  await expect(finished(hub.saveLightSchedule(night))).rejects.toThrow('workspace_scope_changed')
})

test.each<[string, (hub: DeviceHub, saved: ScheduleDefinition) => Promise<unknown>]>([
  ['read', (hub) => hub.readLightCalendar(patioStrip)],
  ['saved', (hub, saved) => hub.saveLightSchedule(saved)],
  ['switched', (hub, saved) => hub.setLightScheduleEnabled(saved, false)],
  ['deleted', (hub, saved) => hub.removeLightSchedule(saved)],
])(
  'a strip that somebody else has removed goes from this phone too once its schedule is %s',
  async (_, act) => {
    const { accountId, backend, openApp } = await hubGarden()
    const { hub, get } = await openApp()
    // The removal is remembered outside the garden, and would hide the same seeded strip from
    // later tests. Registered early, this also runs when the test fails.
    onTestFinished(() => forgetLocalDeviceRemoval(accountId, seeded.yardId, patioStrip))
    const saved = await finished(hub.saveLightSchedule(night))
    const removed = backend.world.devices.find(({ binding }) => binding?.deviceId === patioStrip)
    if (removed) removed.binding = null
    await expect(finished(act(hub, saved))).rejects.toMatchObject({
      serverCode: 'device_binding_missing',
    })
    // The call may be rejected before the device list has caught up, hence the waiting.
    await vi.waitFor(() => expect(get().devices.some(({ id }) => id === patioStrip)).toBe(false))
  },
)

test('only a strip has schedules', async () => {
  const { openApp } = await hubGarden()
  const { hub } = await openApp()
  const target = { kind: 'light-group', id: 'hedge' } as const
  await expect(hub.saveLightSchedule({ ...night, target })).rejects.toThrow(
    'light_schedule_target_unsupported',
  )
})

test('without a place the yard has no sunset', async () => {
  const { backend, openApp } = await hubGarden()
  const { hub } = await openApp()
  // The longitude alone is cleared: half a place is as good as none.
  Object.assign(backend.world.yards[0] ?? {}, { longitude: null })
  const time = { kind: 'solar', event: 'sunset', offsetMinutes: 0 } as const
  const sunset: ScheduleDefinition = {
    ...night,
    kind: 'solar',
    actions: [{ id: 'off', kind: 'power-off', time }],
  }
  await expect(finished(hub.saveLightSchedule(sunset))).rejects.toThrow('light_cloud_calendar_unavailable')
})
