/*
 * Pins the words and the action that controllerScheduleUpdateState gives for a set of facts. A row
 * of the table lays its changes over a common baseline, and the resulting view is flattened into
 * one string, so a row states the pending flag, action, status and message at once. The last test
 * covers the facts that give null.
 */
import { expect, test } from 'vitest'
import { controllerScheduleUpdateState, type ScheduleUpdateFacts } from './schedule-update-state'

/**
 * On its own this baseline yields null, so what a row shows comes from the row's changes.
 */
const facts: ScheduleUpdateFacts = {
  status: 'in_sync',
  hasSnapshot: true,
  readError: false,
  uncertain: false,
  undone: false,
  offline: false,
  canEdit: true,
  busy: false,
  observationExpired: false,
}
/**
 * The status is spelled out as undefined because the spread must overwrite 'in_sync'.
 */
const unread = { status: undefined, hasSnapshot: false }

test.each<[string, Partial<ScheduleUpdateFacts>, string]>([
  ['pending', { status: 'pending' }, 'true null updatingStatus scheduleWaiting'],
  [
    'no longer watched',
    { status: 'pending', observationExpired: true },
    'false refresh unconfirmed scheduleWaiting',
  ],
  ['failed', { status: 'failed' }, 'false sync failed scheduleUpdateFailed'],
  ['partly failed', { fieldsFailed: true }, 'false sync failed scheduleUpdateFailed'],
  ['failed for a guest', { status: 'failed', canEdit: false }, 'false refresh failed scheduleUpdateFailed'],
  ['failed and away', { status: 'failed', offline: true }, 'false refresh offline offlineMessage'],
  ['superseded', { status: 'superseded' }, 'false refresh unconfirmed scheduleUnconfirmed'],
  ['an open change', { uncertain: true }, 'false retry unconfirmed scheduleUncertain'],
  ['a change that was never made', { undone: true }, 'false retry failed scheduleUndone'],
  ['unreadable', { readError: true }, 'false refresh readFailed scheduleReadFailed'],
  ['never read', unread, 'false refresh unconfirmed scheduleReadFailed'],
  ['being read', { ...unread, busy: true }, 'true null updatingStatus scheduleLoading'],
])('%s', (_, change, shown) => {
  const view = controllerScheduleUpdateState({ ...facts, ...change })
  const lastPart = (key?: string) => key?.split('.').at(-1)
  // String() is needed because join writes null as an empty string, while the rows of a pending
  // view expect the word null.
  expect(
    [view?.pending, String(view?.action), lastPart(view?.statusKey), lastPart(view?.messageKey)].join(' '),
  ).toBe(shown)
})

test('schedules in sync need no words, nor do unread ones where loading is not shown', () => {
  expect(controllerScheduleUpdateState(facts)).toBeNull()
  // Being offline is no news by itself: with no message and nothing needing attention, the
  // function returns before it picks the offline words.
  expect(controllerScheduleUpdateState({ ...facts, offline: true })).toBeNull()
  // The same facts with loading shown give the 'never read' row, as nothing is busy.
  expect(controllerScheduleUpdateState({ ...facts, ...unread, showLoading: false })).toBeNull()
})
