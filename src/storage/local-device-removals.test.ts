/*
 * Checks the record of removals: publishing one tells the listeners and stores its ids under
 * account and yard, the questions about devices and schedules are answered from there, and
 * forgetting takes an entry back. The record isn't cleared between tests, so each test that
 * publishes uses a yard of its own.
 */
import { expect, test, vi } from 'vitest'
import {
  forgetLocalDeviceRemoval,
  isLocalDeviceRemoved,
  isLocalScheduleRemoved,
  type LocalDeviceRemoval,
  localScheduleReferencesDevices,
  publishLocalDeviceRemoval,
  subscribeLocalDeviceRemovals,
} from './local-device-removals'

// Removals stay known for as long as the app runs, so no other test may use this account.
const accountId = 'account of removals'

test('a removal reaches every listener once and is remembered for its yard', () => {
  // Whatever is logged about the broken listener stays out of the test's output.
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  const heard: LocalDeviceRemoval[] = []
  const listener = (removal: LocalDeviceRemoval) => heard.push(removal)
  // The broken listener comes first, so the others are only reached if its error is held back. The
  // same function subscribed twice is kept in a set and counts as one.
  const unsubscribe = [
    subscribeLocalDeviceRemovals(() => {
      throw new Error('listener_broken')
    }),
    subscribeLocalDeviceRemovals(listener),
    subscribeLocalDeviceRemovals(listener),
  ]
  const removal = { accountId, yardId: 'yard', deviceIds: ['strip'], removedScheduleIds: ['dusk'] }
  // The repeated id must arrive once, which is why the event heard equals the removal above.
  publishLocalDeviceRemoval({ ...removal, deviceIds: ['strip', 'strip'] })
  logged.mockRestore()
  // The last call finds its listener already gone, which does no harm. The removal of "later" is
  // then no longer heard, but it is still remembered.
  for (const stop of unsubscribe) stop()
  publishLocalDeviceRemoval({ ...removal, deviceIds: ['later'] })

  expect(heard).toEqual([removal])
  expect(isLocalDeviceRemoved(accountId, 'yard', 'strip')).toBe(true)
  expect(isLocalDeviceRemoved(accountId, 'yard', 'later')).toBe(true)
  expect(isLocalDeviceRemoved(accountId, 'other yard', 'strip')).toBe(false)

  expect(isLocalScheduleRemoved(accountId, 'yard', { id: 'dusk' })).toBe(true)
  // "dawn" was not removed itself; it counts as removed because its target is the strip.
  expect(
    isLocalScheduleRemoved(accountId, 'yard', { id: 'dawn', target: { kind: 'device', id: 'strip' } }),
  ).toBe(true)
  expect(
    isLocalScheduleRemoved(accountId, 'yard', { id: 'dawn', target: { kind: 'device', id: 'lamp' } }),
  ).toBe(false)
  expect(isLocalScheduleRemoved(accountId, 'other yard', { id: 'dusk' })).toBe(false)
})

test('a device that is back is no longer removed, nor is what went with it', () => {
  const yardId = 'yard of returns'
  const remove = (deviceIds: string[], removedScheduleIds: string[]) =>
    publishLocalDeviceRemoval({ accountId, yardId, deviceIds, removedScheduleIds })
  // Two separate entries in one yard. Forgetting "cloud strip" drops the whole first one, so
  // "strip" and "dusk" are free again, while "lamp" and "dawn" stay removed.
  remove(['strip', 'cloud strip'], ['dusk'])
  remove(['lamp'], ['dawn'])
  forgetLocalDeviceRemoval(accountId, yardId, 'cloud strip')

  expect(isLocalDeviceRemoved(accountId, yardId, 'strip')).toBe(false)
  expect(isLocalScheduleRemoved(accountId, yardId, { id: 'dusk' })).toBe(false)
  expect(isLocalDeviceRemoved(accountId, yardId, 'lamp')).toBe(true)
  expect(isLocalScheduleRemoved(accountId, yardId, { id: 'dawn' })).toBe(true)
})

// An id counts only where the kind gives it a meaning: a scene named "strip" is no device, and
// parentDeviceId is ignored for a target of kind "device". Without a target even a matching
// controller isn't looked at. An array or null is no definition at all.
test.each([
  [true, { target: { kind: 'device', id: 'strip' } }],
  [true, { target: { kind: 'endpoint', id: 'zone:1', parentDeviceId: 'strip' } }],
  [true, { target: { kind: 'multi-channel-selection', parentDeviceId: 'strip' } }],
  [true, { target: { kind: 'scene', id: 'x' }, deliveryBinding: { controllerId: 'strip' } }],
  [false, { target: { kind: 'scene', id: 'strip' } }],
  [false, { target: { kind: 'device', id: 'lamp', parentDeviceId: 'strip' } }],
  [false, { deliveryBinding: { controllerId: 'strip' } }],
  [false, [{ target: { kind: 'device', id: 'strip' } }]],
  [false, null],
])('%s: %j refers to the strip', (refers, definition) => {
  expect(localScheduleReferencesDevices(definition, new Set(['strip']))).toBe(refers)
})
