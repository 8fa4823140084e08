/*
 * Builds small commands and checks which of them count as open or failed, and what an item says
 * about one. The first two tests go through the newest-first selection that openOperations and
 * hasAnyFailed share. The table at the end runs operationUpdate with the English texts, so the
 * language has to be loaded before the tests.
 */
import { beforeAll, expect, test } from 'vitest'
import type { ControllerOperation } from '../../../domain'
import { initI18nForTests, tx } from '../../../i18n'
import type { MultiChannelPreviewDevice } from '../../../state/lamps'
import { hasAnyFailed, openOperations, operationUpdate } from './operation-updates'

beforeAll(() => initI18nForTests('en'))

/**
 * The day goes into the date as a single digit, so the dates sort rightly as strings only for days
 * 1 to 9.
 */
const operation = (day: number, change: Partial<ControllerOperation> = {}) =>
  ({
    operationId: `day-${day}`,
    claimedAt: `2026-05-0${day}`,
    target: { kind: 'child', childDeviceId: 'lamp' },
    action: { kind: 'power', on: true },
    dispatchStatus: 'accepted',
    executionStatus: 'pending',
    confirmationStatus: 'pending',
    terminal: false,
    ...change,
  }) as ControllerOperation

const done = { executionStatus: 'succeeded', confirmationStatus: 'confirmed', terminal: true } as const
const idsOf = (operations: ControllerOperation[]) => operations.map(({ operationId }) => operationId)

test('only what is open among the newest ones is told of', () => {
  // The newest five are days 6 to 2. Day 6 is done and drops out after that cut, so day 1 doesn't
  // move up into its place.
  const operations = [1, 2, 3, 4, 5, 6].map((day) => operation(day, day === 6 ? done : {}))
  expect(idsOf(openOperations(operations))).toEqual(['day-5', 'day-4', 'day-3', 'day-2'])
  expect(idsOf(openOperations(operations, { kind: 'child', childDeviceId: 'lamp' }))).toEqual([])
  // The revision in a command's target plays no part in the match: the target asked for below has
  // none.
  const other = operation(7, { target: { kind: 'group', groupId: 'trees', expectedRevision: 1 } })
  expect(idsOf(openOperations([...operations, other], { kind: 'group', groupId: 'trees' }))).toEqual([
    'day-7',
  ])
})

test('a command that has failed is no longer open, and isn’t taken for done', () => {
  const failed = operation(2, { ...done, executionStatus: 'failed' })
  expect([openOperations([failed]), hasAnyFailed([failed])]).toEqual([[], true])
  const lamp = { kind: 'child', childDeviceId: 'lamp' } as const
  // For one target only its newest command counts, so the success of day 3 outweighs the failure
  // of day 2.
  expect(hasAnyFailed([failed, operation(3, done)], lamp)).toBe(false)
})

const device = {
  name: 'Pond',
  channels: [{ id: 3, name: 'Zone 1' }],
  attachedLamps: [{ id: 'lamp', name: 'Willow' }],
} as MultiChannelPreviewDevice

// A row lists only the fields that it is about, as toMatchObject ignores the others.
test.each<[string, Partial<ControllerOperation>, boolean, object]>([
  ['on its way', {}, false, { title: 'Willow', message: 'Running', pending: true }],
  ['too long', {}, true, { message: 'Execution confirmation timed out', pending: false }],
  ['unclear', { executionStatus: 'ambiguous' }, false, { message: 'Outcome unclear', pending: false }],
  ['given up', { observationClosedAt: 'now' }, false, { status: 'Observation closed', pending: false }],
  ['an output', { target: { kind: 'output', outputId: '3' } }, false, { title: 'Zone 1' }],
  ['another output', { target: { kind: 'output', outputId: '1' } }, false, { title: 'Pond' }],
  ['a lost lamp', { target: { kind: 'child', childDeviceId: 'x' } }, false, { title: 'Child light' }],
])('%s', (_, change, isTimedOut, row) => {
  expect(operationUpdate(operation(1, change), { isTimedOut, canEndWait: false }, device, tx)).toMatchObject(
    row,
  )
})
