/*
 * Checks which group snapshots are accepted, how they are tidied, and when a group counts as
 * ready. The fixtures build one valid snapshot out of a ready group, a waiting group and a retired
 * one, and the refusal cases replace parts of it. Some faults lie within a group, where status,
 * revisions, hashes and blocked reason must agree; others lie between groups, which may not repeat
 * ids or, while they last, share lamps.
 */
import { expect, test } from 'vitest'
import { refusalsOfSpoiled } from '../spoiled.fixture'
import { ControllerContractError } from './fields'
import { controllerGroupReady, parseControllerGroupSnapshot } from './group-snapshot'

/**
 * Gives a well-formed id whose sort order follows its digit, which the expected order of members
 * relies on.
 */
const id = (digit: string) => `${digit.repeat(8)}-0000-4000-8000-000000000000`
const ready = {
  status: 'ready',
  desiredRevision: 2,
  appliedRevision: 2,
  desiredHash: 'h1',
  appliedHash: 'h1',
  unresolvedMemberIds: [],
}
/**
 * A configuration that is not ready must have nothing applied and at least one unresolved member;
 * the three overrides go together.
 */
const pending = {
  ...ready,
  status: 'pending',
  appliedRevision: null,
  appliedHash: null,
  unresolvedMemberIds: [id('5')],
}
const device = { deviceId: id('5'), status: 'pending', errorCode: null }
const configurationSync = { targetHash: 'a'.repeat(32), observationKey: 'b'.repeat(32), devices: [device] }
const trees = {
  id: id('3'),
  name: 'Trees',
  kind: 'tw-light',
  memberIds: [id('5'), id('6')],
  configurationSync,
  revision: 2,
  blockedReason: null,
  configuration: ready,
}
const waiting = { ...trees, blockedReason: 'membership_pending', configuration: pending }
/**
 * Has other lamps than the first group, because two lasting groups may not share any.
 */
const path = { ...waiting, id: id('4'), memberIds: [id('7'), id('8')] }
/**
 * An empty name and a repeated unresolved id are accepted here, though a live group may have
 * neither.
 */
const retired = { id: id('9'), name: '', unresolvedMemberIds: [id('5'), id('5')] }
/**
 * The set's revision may be 0, whereas a group's own must not be.
 */
const snapshot = {
  yardId: id('1'),
  controllerId: id('2'),
  revision: 0,
  groups: [trees, path],
  retirements: [retired],
}

test('a snapshot gives its groups as they are, tidied', () => {
  expect(parseControllerGroupSnapshot(snapshot)).toEqual(snapshot)

  // The name gets trimmed, the members sorted and the unknown key dropped.
  const untidy = {
    ...trees,
    name: ' Trees ',
    memberIds: [id('6'), id('5')],
    configurationSync: undefined,
    colour: 1,
  }
  const { configurationSync: _, ...tidy } = trees
  const parsed = parseControllerGroupSnapshot({ ...snapshot, groups: [untidy], retirements: undefined })
  // The strict comparison tells a missing key from one that is undefined, so configurationSync has
  // to be gone altogether.
  expect(parsed.groups).toStrictEqual([tidy])
  expect(parsed).not.toHaveProperty('retirements')
  // An empty list of retirements is kept and not treated like a missing one.
  expect(parseControllerGroupSnapshot({ ...snapshot, retirements: [] }).retirements).toEqual([])
})

test('a group that is being taken down may share its lamps with the next one', () => {
  // Revision 1 is applied while 2 is wanted, and no blocked reason is given. Any other status
  // would be refused for that, but 'retiring' skips the consistency check.
  const configuration = { ...pending, status: 'retiring', appliedRevision: 1, appliedHash: 'h0' }
  // Takes over the lamps of the first group, which passes since only lasting groups are compared
  // for shared members.
  const retiring = { ...path, memberIds: trees.memberIds, blockedReason: null, configuration }
  const [, parsed] = parseControllerGroupSnapshot({ ...snapshot, groups: [trees, retiring] }).groups
  expect(parsed).toEqual(retiring)
  expect(parsed && controllerGroupReady(parsed.configuration)).toBe(false)
})

// Each change replaces whole top-level keys. In the case 'revision 0' the wanted revision is 0 as
// well, so the two agree and only the lower bound of the group's revision can refuse it.
test.each([
  ['a shared member', { groups: [trees, { ...path, memberIds: [id('6'), id('7')] }] }],
  ['one group id twice', { groups: [trees, { ...path, id: trees.id }] }],
  ['a retired group that lives', { retirements: [{ ...retired, id: trees.id }] }],
  ['one group retired twice', { retirements: [retired, retired] }],
  ['a faulty yard, without groups', { groups: [], yardId: 'yard' }],
  ['a ready group that is blocked', { groups: [{ ...trees, blockedReason: 'membership_failed' }] }],
  ['a waiting group without a reason', { groups: [{ ...waiting, blockedReason: null }] }],
  [
    'nobody to wait for',
    { groups: [{ ...waiting, configuration: { ...pending, unresolvedMemberIds: [] } }] },
  ],
  ['applied while waiting', { groups: [{ ...waiting, configuration: { ...pending, appliedRevision: 2 } }] }],
  ['another revision wanted', { groups: [{ ...trees, configuration: { ...ready, desiredRevision: 3 } }] }],
  ['another hash applied', { groups: [{ ...trees, configuration: { ...ready, appliedHash: 'h2' } }] }],
  [
    'revision 0',
    { groups: [{ ...waiting, revision: 0, configuration: { ...pending, desiredRevision: 0 } }] },
  ],
  [
    'an upper-case hash',
    { groups: [{ ...trees, configurationSync: { ...configurationSync, targetHash: 'A'.repeat(32) } }] },
  ],
  [
    'a device without an error code',
    {
      groups: [
        {
          ...trees,
          configurationSync: { ...configurationSync, devices: [{ ...device, errorCode: undefined }] },
        },
      ],
    },
  ],
])('refuses %s', (_fault, change) => {
  expect(() => parseControllerGroupSnapshot({ ...snapshot, ...change })).toThrow(ControllerContractError)
})

test('a group is ready once its configuration is applied', () => {
  const isReady = parseControllerGroupSnapshot(snapshot).groups.map((group) =>
    controllerGroupReady(group.configuration),
  )
  expect(isReady).toEqual([true, false])
})

test('whatever an answer holds, it is refused in one way', () => {
  // The list must hold this one message and nothing else, so a stray TypeError with its own text
  // would fail the test.
  expect(refusalsOfSpoiled(parseControllerGroupSnapshot, snapshot)).toEqual(['Invalid controller request'])
})
