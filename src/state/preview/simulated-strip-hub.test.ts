/*
 * Checks that a hub extended with the simulated strip answers for that strip alone, and leaves
 * other strips to the hub's own methods. `openHub` builds a garden and an app, puts the simulated
 * strip into the app's store and hands out both strips, so that a test can send a command through
 * the hub and then look at the strip it should have reached. The tests cover commands, settings,
 * schedules and removal, then a real strip, then a guest.
 */
import { expect, test } from 'vitest'
import type { ScheduleDefinition } from '../../domain'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'
import { MOCK_LIGHT_STRIP_ID } from './mock-light-strip'
import { createMockLightStripStore } from './mock-light-strip-provider'
import { addSimulatedStrip } from './simulated-strip-hub'

const target = { kind: 'device', id: MOCK_LIGHT_STRIP_ID } as const
const night: ScheduleDefinition = {
  id: 'new',
  kind: 'fixed-time',
  name: 'Night',
  enabled: true,
  target,
  targetName: '',
  targetDetail: '',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [{ id: 'off', kind: 'power-off', time: { kind: 'clock', hour: 22, minute: 0 } }],
}

async function openHub(who?: Parameters<typeof hubGarden>[0]) {
  const garden = await hubGarden(who)
  const app = await garden.openApp()
  const strip = createMockLightStripStore()
  const deliveryBinding = { route: 'cloud', scheduleId: 'kept' } as const
  // Two stored schedules for the same strip, of which only "kept" is bound to the cloud. The
  // listing must leave the other out.
  const schedules = { list: async () => [night, { ...night, id: 'kept', deliveryBinding }] }
  const store = { getState: app.get, setState: app.set }
  addSimulatedStrip(store, { strip, account: app.account, schedules })
  // `strip` comes after the spreads, so it is the simulated one. The garden's own goes by
  // `realStrip`.
  return { ...garden, ...app, strip: strip.getState, realStrip: garden.strip }
}

test('the simulated strip needs neither Bluetooth nor the cloud', async () => {
  const { get, strip, radio, switches } = await openHub()
  // With Bluetooth off and requests dropped, whatever still succeeds below can't have gone through
  // the hub's own ways to a device.
  radio.setState('PoweredOff')
  switches.faults.set('*', 'dropped')
  const receipt = await get().execute({ deviceId: MOCK_LIGHT_STRIP_ID }, 'light.power.set', { on: false })
  expect([receipt.status, strip().runtime.lamp.on]).toEqual(['confirmed', false])
  await get().updateDevice(MOCK_LIGHT_STRIP_ID, { displayName: 'Hedge' })
  expect(strip().metadata.displayName).toBe('Hedge')

  const saved = await get().saveLightSchedule(night)
  expect(saved).toMatchObject({ target, deliveryBinding: { route: 'cloud', syncStatus: 'in_sync' } })
  expect(await get().setLightScheduleEnabled(saved, false)).toEqual({ ...saved, enabled: false })
  await get().removeLightSchedule(saved)
  // Saving and removing stored nothing, so the listing is still what the repository holds, less
  // the schedule without a cloud binding.
  expect(await get().listCloudLightSchedules(MOCK_LIGHT_STRIP_ID)).toMatchObject([{ id: 'kept' }])
  expect(await get().getLightCalendarCapabilities(MOCK_LIGHT_STRIP_ID)).toMatchObject({ canEdit: true })

  await get().removeDevice(MOCK_LIGHT_STRIP_ID)
  // Removing resets the simulated strip: its lamp is on again, it is visible at home and the name
  // "Hedge" is gone.
  expect(strip()).toMatchObject({ runtime: { lamp: { on: true } }, metadata: { homeVisible: true } })
  expect(strip().metadata.displayName).not.toBe('Hedge')
})

test('other strips are switched as before', async () => {
  const { get, addStrip, realStrip } = await openHub()
  const { id: deviceId } = await addStrip()
  await finished(get().execute({ deviceId }, 'light.power.set', { on: true }))
  expect(realStrip.state.isOn).toBe(true)
})

test('a guest doesn’t switch it', async () => {
  const { get } = await openHub('guest')
  const off = get().execute({ deviceId: MOCK_LIGHT_STRIP_ID }, 'light.power.set', { on: false })
  // The role is checked inside an async method, so the refusal comes as a rejected promise, not as
  // an error thrown by the call.
  await expect(off).rejects.toThrow('guest_read_only')
})
