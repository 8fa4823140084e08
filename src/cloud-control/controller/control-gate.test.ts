/*
 * Most tests are tables whose rows change one or two parts of a default controller view and name
 * the outcome. The default view has two lamps in one group and lets a user do everything that the
 * rows without changes ask for. Rows that break several rules at once fix which reason is reported
 * first. The other tests cover the stricter or looser rules for the master switch, for editing
 * groups and lighting, and for the temperatures that a group has in common.
 */
import { expect, test } from 'vitest'
import type { ControllerCommandTarget, ControllerGroupConfiguration, YardRole } from '../../domain'
import {
  type ControllerActionKind,
  canControlControllerMaster,
  canEditControllerGroups,
  canEditControllerLighting,
  controllerControlBlocker,
  controllerGroupTemperature,
  readyGroupLamps,
} from './control-gate'
import { controllerView, group, groupId, lamp, lampIds, output, unfinished } from './controller.fixture'

/**
 * What a row leaves out is filled in by the test: output 1, the action power and the role user.
 */
type Case = [
  reason: string | null,
  parts: Parameters<typeof controllerView>[0],
  target?: ControllerCommandTarget,
  action?: ControllerActionKind,
  role?: YardRole,
]

/**
 * This is the second lamp, the one that the lamp part of a view changes. The first lamp stays
 * online and bound in all rows.
 */
const otherLamp = { kind: 'child', childDeviceId: lampIds[1] } as const
/**
 * Revision 4 is wanted, none has been applied, and both lamps are still unresolved.
 */
const failed: ControllerGroupConfiguration = {
  status: 'failed',
  desiredRevision: 4,
  appliedRevision: null,
  desiredHash: 'hash',
  appliedHash: null,
  unresolvedMemberIds: [...lampIds],
}
/**
 * Only the status differs from the failed one, so a different outcome can come from nothing else.
 */
const pending: ControllerGroupConfiguration = { ...failed, status: 'pending' }
const waiting = { blockedReason: 'membership_pending', configuration: pending } as const

// The order of the checks shows in the mixed rows. A guest at an offline controller lacks
// permission first. An outdated revision is reported before a pending membership. A missing
// ownership wins over a failed status. A command to the group holds up a lamp, but not an output.
test.each<Case>([
  [null, {}],
  ['permission_required', { controller: { online: 'offline' } }, output('1'), 'power', 'guest'],
  ['operation_in_progress', { operations: [unfinished()] }],
  [null, { operations: [unfinished()] }, output('2')],
  ['controller_offline', { controller: { online: 'offline' } }],
  ['controller_connection_unknown', { controller: { online: 'unknown' } }],
  ['action_unsupported', {}, output('1'), 'brightness'],
  ['action_unsupported', { controller: { control: null } }],

  [null, {}, lamp],
  [null, {}, lamp, 'temperature'],
  ['action_unsupported', {}, lamp, 'color'],
  ['action_unsupported', {}, lamp, 'stop-effect'],
  ['operation_in_progress', { operations: [unfinished({ target: group })] }, lamp],
  [null, { operations: [unfinished({ target: group })] }],
  ['child_unavailable', {}, { kind: 'child', childDeviceId: 'gone' }],
  ['child_offline', { lamp: { online: 'offline' } }, otherLamp],
  ['child_connection_unknown', { lamp: { online: 'unknown' } }, otherLamp],
  ['child_binding_missing', { lamp: { topology: 'missing' } }, otherLamp],
  ['child_binding_unconfirmed', { lamp: { topology: 'unknown' } }, otherLamp],
  ['child_capabilities_unavailable', { lamp: { control: null } }, otherLamp],

  [null, {}, group, 'effect'],
  ['group_unavailable', {}, { ...group, groupId: 'gone' }],
  ['group_changed', { group: waiting }, { ...group, expectedRevision: 3 }],
  [
    'group_setup_required',
    { group: { blockedReason: 'membership_ownership_required', configuration: failed } },
    group,
  ],
  ['group_binding_changed', { group: { blockedReason: 'membership_binding_changed' } }, group],
  ['group_sync_failed', { group: { ...waiting, configuration: failed } }, group],
  ['group_sync_pending', { group: waiting }, group],
  ['group_retiring', { group: { ...waiting, configuration: { ...pending, status: 'retiring' } } }, group],
  [
    'group_configuration_unconfirmed',
    { group: { configuration: { ...pending, status: 'ready', appliedRevision: 3 } } },
    group,
  ],
  ['operation_in_progress', { operations: [unfinished({ target: otherLamp })] }, group],
  ['child_offline', { lamp: { online: 'offline' } }, group],
])('%s: %j', (reason, parts, target = output('1'), action = 'power', role = 'user') => {
  const blocker = controllerControlBlocker(controllerView(parts), role, target, action)
  expect(blocker?.reason ?? null).toBe(reason)
})

// The reason alone is not enough for a caller: the very operation has to come back, or the id of
// the lamp that blocks, here the second one.
test('a blocker names the command or the lamp that is in the way', () => {
  const operation = unfinished({ target: otherLamp })
  expect(
    controllerControlBlocker(controllerView({ operations: [operation] }), 'user', group, 'power'),
  ).toEqual({ reason: 'operation_in_progress', operation })
  expect(
    controllerControlBlocker(controllerView({ lamp: { online: 'offline' } }), 'user', group, 'power'),
  ).toEqual({ reason: 'child_offline', childDeviceId: lampIds[1] })

  // The key is removed, not emptied. An empty list would mean that nothing is under way, whereas
  // here nobody knows.
  const { operations: _, ...withoutHistory } = controllerView()
  expect(controllerControlBlocker(withoutHistory, 'user', lamp, 'power')).toEqual({
    reason: 'history_unavailable',
  })
})

// A lamp that is offline or unbound drops out alone, and a pending or failed sync drops nobody. A
// retiring group, one that lacks ownership, or a guest leaves no lamp at all.
test.each<[lampIds: readonly string[], parts: Case[1], role?: YardRole]>([
  [lampIds, {}],
  [[lampIds[0]], { lamp: { online: 'offline' } }],
  [[lampIds[0]], { lamp: { topology: 'missing' } }],
  [[lampIds[0]], { lamp: { online: 'offline' }, group: waiting }],
  [lampIds, { group: { ...waiting, configuration: failed } }],
  [[], { group: { ...waiting, configuration: { ...pending, status: 'retiring' } } }],
  [[], { group: { blockedReason: 'membership_ownership_required', configuration: failed } }],
  [[], { lamp: { online: 'offline' } }, 'guest'],
])('%j obey their group: %j', (ready, parts, role = 'user') => {
  expect(readyGroupLamps(controllerView(parts), role, group, 'power')).toEqual(ready)
})

test('all outputs are switched together only when each of them can be', () => {
  expect(canControlControllerMaster(controllerView(), 'user')).toBe(true)
  expect(canControlControllerMaster(controllerView(), 'guest')).toBe(false)
  // A command to a single output is enough to hold up the master switch, and the role of owner
  // doesn't get round it.
  const busy = controllerView({ operations: [unfinished({ target: output('3') })] })
  expect(canControlControllerMaster(busy, 'owner')).toBe(false)
})

// Only commands to a group count here; one to a lamp leaves the groups editable. Without a group
// snapshot not even an owner can edit.
test('groups are edited while no command to a group is under way', () => {
  const { groupSnapshot: _, ...withoutGroups } = controllerView()
  expect(
    canEditControllerGroups(controllerView({ operations: [unfinished({ target: lamp })] }), 'user'),
  ).toBe(true)
  expect(
    canEditControllerGroups(controllerView({ operations: [unfinished({ target: group })] }), 'user'),
  ).toBe(false)
  expect(canEditControllerGroups(withoutGroups, 'owner')).toBe(false)
  expect(canEditControllerGroups(controllerView(), 'guest')).toBe(false)
})

// The second row is offline and busy and can still be edited, which sets lighting apart from
// commands. A lamp without a confirmed binding, an outdated revision and a group without members
// can't be.
test.each<[expected: boolean, target: ControllerCommandTarget, ...rest: [Case[1]?, ControllerActionKind?]]>([
  [true, lamp],
  [true, otherLamp, { lamp: { online: 'offline' }, operations: [unfinished({ target: otherLamp })] }],
  [false, otherLamp, { lamp: { topology: 'missing' } }],
  [false, lamp, {}, 'color'],
  [false, output('1'), {}, 'power'],
  [true, group],
  [false, { ...group, expectedRevision: 3 }],
  [false, group, { group: { memberIds: [] } }],
  [false, group, { lamp: { control: null } }],
])('lighting can be edited: %s for %j', (expected, target, parts, action) => {
  // An action that a row leaves out arrives as undefined, so the function's own default, preview,
  // applies.
  expect(canEditControllerLighting(controllerView(parts), 'user', target, action)).toBe(expected)
  // Each row is tried again as a guest, who may edit in none of them.
  expect(canEditControllerLighting(controllerView(parts), 'guest', target, action)).toBe(false)
})

// Worked against the first lamp's 2700 to 6500 K: a range from 6500 K meets it in a single value,
// which still counts. One from 7000 K would need at least 7000 and at most 6500, so nothing is
// left. In the last row the lamp has no temperature at all, and its max is not used.
test.each([
  { min: 3000, max: 5000, common: { minimumKelvin: 3000, maximumKelvin: 5000 } },
  { min: 6500, max: 9000, common: { minimumKelvin: 6500, maximumKelvin: 6500 } },
  { min: 7000, max: 9000, common: null },
  { min: null, max: 0, common: null },
])('lamps of 2700 to 6500 K and $min to $max K have $common in common', ({ min, max, common }) => {
  const temperature = min === null ? null : { minimumKelvin: min, maximumKelvin: max }
  // The control of the default lamp is copied so that only its temperature changes.
  const { cloud } = controllerView().endpoints[1] ?? {}
  const view = controllerView({
    lamp: { control: cloud?.control ? { ...cloud.control, temperature } : null },
  })
  expect(controllerGroupTemperature(view, groupId)).toEqual(common)
  expect(controllerGroupTemperature(view, 'gone')).toBeNull()
})
