/*
 * Builds operations from the fixture with a few statuses changed and checks what is read from
 * them: the phase of one command, the progress of three outputs together, and the keys of what
 * still has to be asked about. Order matters in the first two, since several conditions can hold
 * at once and the earliest check wins.
 */
import { expect, test } from 'vitest'
import type { ControllerOperation } from '../../domain'
import { controllerView, group, id, lamp, operation, unfinished } from './controller.fixture'
import {
  controllerMasterProgress,
  controllerObservationKeys,
  controllerOperationNeedsObservation,
  controllerOperationPhase,
} from './operation-progress'

/**
 * Carried out but not yet reported. The tables reuse it with other targets, as the same statuses
 * mean waiting for an output and the end for a lamp.
 */
const awaited = operation({ confirmationStatus: 'pending' })
const preview = {
  kind: 'preview',
  settings: { mode: 'cct', brightness: 1, speed: 1, kelvin: 3000 },
} as const

/** The last member is set where the phase is another one once the key has timed out. */
test.each<[phase: string, ControllerOperation, afterTimeout?: string]>([
  ['observation_closed', unfinished({ observationClosedAt: '2026-05-01T10:00:00Z' })],
  ['observation_closed', operation({ executionStatus: 'ambiguous', confirmationStatus: 'not_confirmed' })],
  ['failed', operation({ executionStatus: 'failed' })],
  ['cancelled', operation({ executionStatus: 'cancelled' })],
  ['ambiguous', unfinished({ executionStatus: 'ambiguous' }), 'execution_timeout'],
  ['ambiguous', unfinished({ dispatchStatus: 'ambiguous' }), 'execution_timeout'],
  ['queued', unfinished({ dispatchStatus: 'queued' }), 'execution_timeout'],
  ['executing', unfinished({ dispatchStatus: 'dispatching' }), 'execution_timeout'],
  ['direct_executed', { ...awaited, target: lamp, action: preview }],
  ['confirmed', operation({ target: group })],
  ['group_published', { ...awaited, target: group }],
  ['recipe_unreported', { ...awaited, action: preview }],
  ['confirmation_ended', operation({ confirmationStatus: 'not_confirmed' })],
  ['awaiting_report', awaited, 'confirmation_timeout'],
])('%s', (phase, shown, afterTimeout = phase) => {
  // Rows without a third member expect the same phase on both lines, because theirs is decided
  // before the timeout is looked at.
  expect(controllerOperationPhase(shown, false)).toBe(phase)
  expect(controllerOperationPhase(shown, true)).toBe(afterTimeout)
})

// Two operations stay `pending` as one output is missing. An unclear output outranks a failed one.
// With a failure the result is `partial` as long as one output hasn't failed, even if that one is
// still under way.
test.each([
  ['pending', [operation(), operation()]],
  [
    'ambiguous',
    [operation(), operation({ executionStatus: 'failed' }), unfinished({ dispatchStatus: 'ambiguous' })],
  ],
  ['partial', [operation(), operation({ executionStatus: 'failed' }), unfinished()]],
  [
    'partial',
    [operation({ executionStatus: 'failed' }), operation({ executionStatus: 'failed' }), unfinished()],
  ],
  ['failed', Array(3).fill(operation({ executionStatus: 'cancelled' }))],
  ['pending', [operation(), operation(), unfinished()]],
  ['executed', [operation(), operation(), awaited]],
  ['confirmed', [operation(), operation(), operation()]],
])('all outputs together: %s', (progress, outputs) => {
  expect(controllerMasterProgress(outputs)).toBe(progress)
})

test.each([
  { needsIt: true, shown: unfinished({ target: lamp }) },
  { needsIt: false, shown: unfinished({ observationClosedAt: '2026-05-01T10:00:00Z' }) },
  { needsIt: true, shown: awaited },
  { needsIt: false, shown: { ...awaited, target: lamp } },
  { needsIt: false, shown: operation() },
])('$shown.target.kind, $shown.confirmationStatus: observed $needsIt', ({ needsIt, shown }) => {
  expect(controllerOperationNeedsObservation(shown)).toBe(needsIt)
})

test('commands and groups under way have a key each', () => {
  // The second operation is finished and confirmed, so id 201 yields no key in the lists below.
  const operations = [unfinished(), operation({ operationId: id(201) })]
  const keysWith = (changes: NonNullable<Parameters<typeof controllerView>[0]>['group']) =>
    controllerObservationKeys([controllerView({ operations, group: changes })])
  const { configuration } = controllerView().groups[0]?.cloud ?? {}
  // Narrows the optional configuration, so that the spread in `waiting` is known to have its
  // properties.
  if (!configuration) throw new Error('no group')

  const sync = { targetHash: 'a', observationKey: 'key' }
  const device = { deviceId: id(3), errorCode: null }
  const waiting = {
    blockedReason: 'membership_pending',
    configuration: { ...configuration, status: 'pending' },
  } as const
  const [command, membership] = [`operation:${id(200)}`, `membership:${id(2)}:${id(5)}`]
  expect(keysWith({ configurationSync: { ...sync, devices: [{ ...device, status: 'pending' }] } })).toEqual([
    command,
    `${membership}:key`,
  ])
  // Without `configurationSync` the group's revision, 4, ends the key, and both the reason and the
  // pending status are needed to get one.
  expect(keysWith(waiting)).toEqual([command, `${membership}:4`])
  // Once there is a `configurationSync`, its devices alone decide: none is `pending`, so the group
  // has no key although `waiting` by itself gave one.
  const blocked = { ...sync, devices: [{ ...device, status: 'blocked' as const }] }
  expect(keysWith({ ...waiting, configurationSync: blocked })).toEqual([command])
})
