/*
 * Checks which reports about sent commands are accepted, both for a single command and for a
 * master command that covers three outputs. A valid operation on an output is the base, and the
 * child and group variants are derived from it. The tests then cover the combinations of statuses,
 * the closing of an observation, the confirmations of group members and the agreement between a
 * master operation and its items. Unknown keys are dropped, while contradictions throw the
 * contract error.
 */
import { expect, test } from 'vitest'
import { refusalsOfSpoiled } from '../spoiled.fixture'
import { ControllerContractError } from './fields'
import { parseControllerMasterOperation, parseControllerOperation } from './operations'

const id = (digit: string) => `${digit.repeat(8)}-0000-4000-8000-000000000000`
const confirmed = {
  dispatchStatus: 'accepted',
  executionStatus: 'succeeded',
  confirmationStatus: 'confirmed',
  terminal: true,
}
/**
 * Dispatch stays 'accepted' and terminal stays true, both taken over from the confirmed statuses.
 */
const unresolved = { ...confirmed, executionStatus: 'ambiguous', confirmationStatus: 'not_confirmed' }
const times = {
  createdAt: '2026-03-01T08:00:00Z',
  claimedAt: '2026-03-01T08:00:01Z',
  updatedAt: '2026-03-01T08:00:02Z',
}

/**
 * An output belongs to the controller itself, so deviceId equals controllerId here.
 */
const output = {
  yardId: id('1'),
  controllerId: id('2'),
  requestId: id('3'),
  target: { kind: 'output', outputId: '1' },
  action: { kind: 'power', on: true },
  operationId: id('4'),
  deviceId: id('2'),
  ...confirmed,
  ...times,
}
/**
 * For a lamp, deviceId has to be that of the target. Putting the controller's id there is refused
 * further down.
 */
const child = { ...output, target: { kind: 'child', childDeviceId: id('5') }, deviceId: id('5') }
/**
 * Keeps the controller's id as deviceId, and lists its members because a group is confirmed
 * through them.
 */
const group = {
  ...output,
  target: { kind: 'group', groupId: id('6'), expectedRevision: 1 },
  memberConfirmations: [
    { deviceId: id('7'), confirmed: true },
    { deviceId: id('8'), confirmed: true },
  ],
}
const [firstMember, secondMember] = group.memberConfirmations

// A pending execution is not terminal, and a success or failure is, even while its confirmation is
// pending. An ambiguous execution appears both ways: open while the dispatch is ambiguous, and
// terminal once it is accepted.
test.each([
  { dispatchStatus: 'queued', executionStatus: 'pending', confirmationStatus: 'pending', terminal: false },
  {
    dispatchStatus: 'ambiguous',
    executionStatus: 'pending',
    confirmationStatus: 'not_confirmed',
    terminal: false,
  },
  { ...confirmed },
  { ...confirmed, dispatchStatus: 'dispatching', confirmationStatus: 'pending' },
  { ...confirmed, executionStatus: 'failed', confirmationStatus: 'pending' },
  { ...unresolved, dispatchStatus: 'ambiguous', terminal: false },
  { ...unresolved },
])('accepts the statuses %o', (statuses) => {
  expect(parseControllerOperation({ ...output, ...statuses })).toEqual({ ...output, ...statuses })
})

// The first row differs from an accepted one only in terminal. The others pair statuses that
// contradict each other, such as a result for a command that is still queued or a failed command
// that is confirmed.
test.each([
  { dispatchStatus: 'queued', executionStatus: 'pending', confirmationStatus: 'pending', terminal: true },
  { ...confirmed, dispatchStatus: 'queued' },
  { ...confirmed, terminal: false },
  { ...confirmed, executionStatus: 'failed' },
  { ...unresolved, dispatchStatus: 'dispatching' },
  { ...unresolved, confirmationStatus: 'pending' },
  { ...unresolved, dispatchStatus: 'queued', terminal: false },
])('refuses the statuses %o', (statuses) => {
  expect(() => parseControllerOperation({ ...output, ...statuses })).toThrow(ControllerContractError)
})

test('only an unresolved lamp or group can have its observation closed', () => {
  // Starts from a terminal, unresolved operation on a lamp, the state in which a closing time is
  // allowed.
  const closed = { ...child, ...unresolved, observationClosedAt: times.updatedAt }
  expect(parseControllerOperation(closed)).toEqual(closed)
  // Each case takes away one condition: the kind of target, the terminal flag, the unresolved
  // statuses, or a proper time. Null does not stand for "not closed"; the key has to be left out
  // for that.
  for (const operation of [
    { ...closed, target: output.target, deviceId: output.deviceId },
    { ...closed, terminal: false },
    { ...closed, ...confirmed },
    { ...closed, observationClosedAt: null },
    { ...closed, observationClosedAt: 'later' },
  ]) {
    expect(() => parseControllerOperation(operation)).toThrow(ControllerContractError)
  }
})

test('a group is confirmed exactly when all its lamps are', () => {
  expect(parseControllerOperation({ ...group, note: 'new' })).toEqual(group)
  // A single member or the same one twice is too few. The two cases after that break the
  // equivalence from either side: one lamp unconfirmed under a confirmed group, and all lamps
  // confirmed under an unconfirmed one.
  for (const operation of [
    { ...group, memberConfirmations: [firstMember] },
    { ...group, memberConfirmations: [firstMember, firstMember] },
    { ...group, memberConfirmations: [firstMember, { ...secondMember, confirmed: false }] },
    { ...group, confirmationStatus: 'not_confirmed' },
    { ...group, memberConfirmations: undefined },
  ]) {
    expect(() => parseControllerOperation(operation)).toThrow(ControllerContractError)
  }
})

test('the members of a single lamp are nobody’s business', () => {
  // The value 'none' would be refused for a group. For a lamp it is dropped unread, so the result
  // equals the operation without it.
  expect(parseControllerOperation({ ...child, memberConfirmations: 'none' })).toEqual(child)
})

// All outputs at once are no target for a single operation, and an output takes no brightness,
// just as in a request.
test.each([
  { ...child, deviceId: child.controllerId },
  { ...output, createdAt: undefined },
  { ...output, target: { kind: 'controller-outputs' } },
  { ...output, action: { kind: 'brightness', percent: 5 } },
])('refuses %o', (operation) => {
  expect(() => parseControllerOperation(operation)).toThrow(ControllerContractError)
})

/**
 * The output number also seeds the request and operation ids, which keeps them distinct from item
 * to item.
 */
const items = ['1', '2', '3'].map((outputId) => ({
  ...output,
  requestId: id(outputId),
  operationId: id(outputId),
  target: { kind: 'output', outputId },
}))
const [first, second, third] = items
/**
 * Has a request id and an operation id of its own, while yard and controller match those of the
 * items.
 */
const master = {
  yardId: id('1'),
  controllerId: id('2'),
  requestId: id('9'),
  on: true,
  operationId: id('a'),
  items,
}

test('a master operation switches the three outputs in their order', () => {
  expect(parseControllerMasterOperation(master)).toEqual(master)
  // In turn: wrong order, an item too few, an item too many, a request id used twice, an item of
  // another yard, and a master that says off while its items switch on.
  for (const change of [
    { items: [second, first, third] },
    { items: [first, second] },
    { items: [...items, third] },
    { items: [first, { ...second, requestId: first?.requestId }, third] },
    { items: [first, { ...second, yardId: id('b') }, third] },
    { on: false },
  ]) {
    expect(() => parseControllerMasterOperation({ ...master, ...change })).toThrow(ControllerContractError)
  }
})

test('whatever an answer holds, it is refused in one way', () => {
  const refusal = ['Invalid controller request']
  // Uses the group, whose target revision and member list give the spoiled answers more places to
  // go wrong than a single output would.
  expect(refusalsOfSpoiled(parseControllerOperation, group)).toEqual(refusal)
  expect(refusalsOfSpoiled(parseControllerMasterOperation, master)).toEqual(refusal)
})
