/*
 * Checks which facts of a removal preview become blockers, and the order in which they are listed.
 * Both tests start from one removable device and raise or drop single counts.
 */
import { expect, test } from 'vitest'
import { deviceRemovalBlockers } from './device-removal'

const free = {
  yardId: 'yard',
  deviceId: 'strip',
  name: 'Pond',
  bindingCount: 1,
  activeScheduleCount: 4,
  groupReferenceCount: 0,
  sceneReferenceCount: 0,
  unresolvedCommandCount: 0,
  unresolvedLifecycleCount: 0,
}

test('schedules alone never block a removal', () => {
  expect(deviceRemovalBlockers(free)).toEqual([])
})

// Both 2 bindings and 0 give `binding_ambiguous`, as exactly one is wanted. `held` names its
// counts in another order than the result.
test('every reason is told, in a fixed order', () => {
  expect(deviceRemovalBlockers({ ...free, bindingCount: 2 })).toEqual(['binding_ambiguous'])
  const held = {
    ...free,
    bindingCount: 0,
    unresolvedLifecycleCount: 1,
    unresolvedCommandCount: 1,
    groupReferenceCount: 1,
    sceneReferenceCount: 2,
    childDeviceCount: 1,
  }
  expect(deviceRemovalBlockers(held)).toEqual([
    'child_devices',
    'scene_references',
    'group_references',
    'commands_unresolved',
    'lifecycle_unresolved',
    'binding_ambiguous',
  ])
})
