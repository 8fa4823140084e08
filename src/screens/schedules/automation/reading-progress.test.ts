/*
 * Checks which progress readingProgress gives for a fixed-time list. The shared facts describe a
 * state in which everything was read, and each case replaces one or two of their fields.
 */
import { expect, test } from 'vitest'
import type { MultiChannelController } from '../../../cloud-control'
import type { ControllerScheduleSnapshot } from '../../../domain'
import { createEmptyYardWorkspace } from '../../../state/garden'
import { stripNamed } from '../../../state/schedules/schedules.fixture'
import { type ReadingFacts, readingProgress } from './reading-progress'

const inSync = { syncStatus: 'in_sync', kinds: [] } as const
/**
 * Both strips have a table and the controller has a snapshot, so these facts alone give 'read'.
 */
const facts: ReadingFacts = {
  kind: 'fixed-time',
  isGardenKnown: true,
  yard: createEmptyYardWorkspace(),
  hub: { devices: [stripNamed('patio'), stripNamed('fence')], loading: false, error: null },
  controllers: [{ id: 'pool' } as MultiChannelController],
  controllerSchedules: {
    snapshots: new Map([['pool', {} as ControllerScheduleSnapshot]]),
    unreadIds: new Set(),
  },
  strips: { tables: { patio: inSync, fence: inSync }, readErrors: {} },
}
/**
 * The case that uses this also empties the controllers: one controller would count as something to
 * automate, and the loading hub would no longer hold up the answer.
 */
const noDevices = { devices: [], loading: true, error: null }

test.each<[string, Partial<ReadingFacts>, string]>([
  ['everything was read', {}, 'read'],
  ['no device is known yet', { hub: noDevices, controllers: [] }, 'waiting'],
  [
    'a new phone has just heard of a strip',
    { strips: { tables: { patio: inSync }, readErrors: {} } },
    'waiting',
  ],
  [
    'a new phone has just heard of a controller',
    { controllerSchedules: { snapshots: new Map(), unreadIds: new Set() } },
    'waiting',
  ],
  [
    'a strip can’t be read',
    { strips: { tables: { patio: inSync }, readErrors: { fence: 'offline' } } },
    'failed',
  ],
])('whether the list may be called empty when %s', (_, change, progress) => {
  // The spread is shallow, so a case that changes strips has to give both tables and readErrors.
  expect(readingProgress({ ...facts, ...change }).progress).toBe(progress)
})
