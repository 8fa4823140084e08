/*
 * Checks the rules of scenes without any screen: which targets are offered, what an action's
 * target is called, how a second choice replaces the first, and how the statuses of a run become
 * one message. The hub is a plain object, and the expected texts are the English ones.
 */
import { beforeAll, expect, test } from 'vitest'
import type { DeviceHub } from '../../device-hub'
import type { CloudRunItemStatus, CloudSceneAction } from '../../domain'
import { initI18nForTests, tx } from '../../i18n'
import { cloudRunFeedback } from './run-feedback'
import { sceneTargetName, sceneTargets, withSceneAction } from './scene-targets'

// The names and labels below come out of tx, so the language has to be set before any test runs.
beforeAll(() => initI18nForTests('en'))

/**
 * A strip that meets the conditions. The devices below spread it first and then override fields,
 * so the order of the spread matters.
 */
const strip = { kind: 'light-strip', cloudBindingStatus: 'bound', model: 'Strip' }
/**
 * Just the first strip can be a target. The others fail for one reason each: a blank cloud id, a
 * pending binding, and another kind of device. The cast is needed because the objects carry only
 * some of the hub's fields.
 */
const garden = {
  lightGroups: [{ id: 'pool', name: 'Pool' }],
  devices: [
    { ...strip, id: 'local-1', displayName: 'Fence', cloudDeviceId: ' fence ' },
    { ...strip, id: 'local-2', displayName: 'Shed', cloudDeviceId: ' ' },
    { ...strip, id: 'local-3', displayName: 'Gate', cloudDeviceId: 'gate', cloudBindingStatus: 'pending' },
    { ...strip, id: 'local-4', displayName: 'Beds', cloudDeviceId: 'beds', kind: 'irrigation-controller' },
  ],
  error: null,
} as unknown as Pick<DeviceHub, 'devices' | 'lightGroups' | 'error'>

test('a scene switches groups, and strips that the cloud can reach', () => {
  // Groups come before strips, and ' fence ' is offered as 'fence', without its spaces.
  expect(sceneTargets(garden).map(({ id, name }) => `${id}: ${name}`)).toEqual(['pool: Pool', 'fence: Fence'])
  // The shed can't be chosen, yet an action that names it by its local id still finds its name.
  expect(sceneTargetName(garden, { deviceId: 'local-2', targetKind: 'device' })).toBe('Shed')
})

test('a target that is listed nowhere is gone, unless the lists could not be read', () => {
  const unread = { ...garden, error: 'network' }
  // A group called 'pool' exists, but the kind decides which list is searched, so as a device it
  // is not found.
  expect(sceneTargetName(garden, { deviceId: 'pool', targetKind: 'device' })).toBe('Removed device')
  expect(sceneTargetName(unread, { deviceId: 'pool', targetKind: 'device' })).toBe('Light strip')
  expect(sceneTargetName(unread, { deviceId: 'lawn', targetKind: 'light-group' })).toBe('Light group')
  // A name that is found wins even when the hub reports an error; the error matters just for
  // targets that are missing.
  expect(sceneTargetName(unread, { deviceId: 'pool', targetKind: 'light-group' })).toBe('Pool')
})

test('another choice for a target takes the place of the first', () => {
  const action = (deviceId: string, on: boolean, targetKind: CloudSceneAction['targetKind'] = 'device') => ({
    deviceId,
    targetKind,
    on,
  })
  const actions = [action('a', true), action('b', true)]
  // The new choice takes the old one's index, so 'a' stays ahead of 'b'.
  expect(withSceneAction(actions, action('a', false))).toEqual([action('a', false), action('b', true)])
  // The same id under another kind is another target, so it is appended as a third action.
  expect(withSceneAction(actions, action('a', false, 'light-group'))).toHaveLength(3)
})

// The mixed rows fix which status wins: one pending item keeps the run at "Running" although
// another has failed, and an ambiguous one outweighs an executed one. A run without items counts
// as an error.
test.each<{ statuses: CloudRunItemStatus[]; label: string; variant: string }>([
  { statuses: ['executed', 'executed'], label: 'Scene executed', variant: 'success' },
  { statuses: ['failed', 'pending'], label: 'Running', variant: 'info' },
  { statuses: ['executed', 'failed'], label: 'Partially executed', variant: 'warning' },
  { statuses: ['executed', 'ambiguous'], label: 'Result unconfirmed', variant: 'warning' },
  { statuses: [], label: 'Failed or not sent', variant: 'error' },
])('a run with $statuses is told as "$label"', ({ statuses, label, variant }) => {
  expect(cloudRunFeedback({ items: statuses.map((status) => ({ status })) }, tx)).toEqual({ label, variant })
})
