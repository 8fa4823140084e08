/*
 * Checks which program counts as the one on the controller and whether the selected one differs
 * from it.
 */
import { expect, test } from 'vitest'
import { wateringProgram } from './program.fixture'
import { deriveProgramSyncState } from './program-sync'

/**
 * Programs 1 and 2 share a download time, and program 1 is expected to win.
 */
const programs = [
  wateringProgram({ slot: 1, lastDownloadedAt: 2_000 }),
  wateringProgram({ slot: 2, lastDownloadedAt: 2_000, hasPendingChanges: false }),
  wateringProgram({ slot: 3 }),
]

// Program 2 has no pending changes, yet is unsynced because another one is running. Slot 4 has no
// program, so nothing is unsynced.
test.each([
  { selectedSlot: 1, hasUnsyncedChanges: false },
  // The controller runs program 1.
  { selectedSlot: 2, hasUnsyncedChanges: true },
  { selectedSlot: 3, hasUnsyncedChanges: true },
  { selectedSlot: 4, hasUnsyncedChanges: false },
  { selectedSlot: null, hasUnsyncedChanges: false },
] as const)('with program $selectedSlot selected, unsynced is $hasUnsyncedChanges', (expected) => {
  const state = deriveProgramSyncState(programs, expected.selectedSlot, true)
  expect(state).toMatchObject({
    downloadedSlot: 1,
    hasUnsyncedChanges: expected.hasUnsyncedChanges,
    canOpenPreview: expected.hasUnsyncedChanges,
  })
})

test('an edited program waits for its preview to be allowed', () => {
  // The last argument, false here, holds back only the preview; the changes still count as
  // unsynced.
  const edited = [wateringProgram({ lastDownloadedAt: 1, hasPendingChanges: true })]
  expect(deriveProgramSyncState(edited, 1, false)).toEqual({
    selectedProgram: edited[0],
    downloadedSlot: 1,
    hasUnsyncedChanges: true,
    canOpenPreview: false,
  })
})
