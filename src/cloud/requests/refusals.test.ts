/*
 * Holds seven sample failures against the six judges of refusals.ts. Each row lists the writes
 * that are over after its failure; the test asks every judge about it and compares the names of
 * those that say yes. The table shows where the judges part: in conflicts and at status 429.
 */
import { expect, test } from 'vitest'
import { CorvaneError, type CorvaneErrorCode } from '../errors/errors'
import {
  isAnsweredWithRefusal,
  isDeterministicFailure,
  isGroupChangeRefused,
  isGroupRefused,
  isScheduleRefused,
  isStripCommandRefused,
} from './refusals'

const verdicts = {
  most: isDeterministicFailure,
  groupChange: isGroupChangeRefused,
  group: isGroupRefused,
  schedule: isScheduleRefused,
  stripCommand: isStripCommandRefused,
  effect: isAnsweredWithRefusal,
}
type Write = keyof typeof verdicts
const all = Object.keys(verdicts) as Write[]
const allBut = (...open: Write[]) => all.filter((write) => !open.includes(write))

/**
 * The message stays empty because the judges look only at code, server code, status and
 * `retryable`.
 */
const answered = (code: CorvaneErrorCode, status: number, options = {}) =>
  new CorvaneError(code, '', { status, ...options })

test.each([
  { answer: 'none', failure: new CorvaneError('runtime_unavailable', '', { retryable: true }), refused: [] },
  { answer: 'breakdown', failure: answered('runtime_unavailable', 503), refused: [] },
  { answer: 'forbidden', failure: answered('forbidden', 403), refused: all },
  {
    answer: 'somebody else was faster',
    failure: answered('conflict', 409, { serverCode: 'revision_conflict' }),
    refused: all,
  },
  { answer: 'a conflict that lasts', failure: answered('conflict', 409), refused: allBut('most') },
  {
    answer: 'a conflict that may pass',
    failure: answered('conflict', 409, { retryable: true }),
    refused: allBut('most', 'groupChange', 'schedule'),
  },
  {
    answer: 'too many requests',
    failure: answered('runtime_unavailable', 429, { retryable: true }),
    refused: ['effect'],
  },
])('after the answer "$answer" these writes are over: $refused', ({ failure, refused }) => {
  // The order counts here: a list written out by hand must follow the order of `verdicts`, as
  // `allBut` does.
  expect(all.filter((write) => verdicts[write](failure))).toEqual(refused)
})
