/*
 * Checks that answers which don't fit the question are refused, for reading attributes as well as
 * for invoking commands. `strangeStrip` greets a simulated strip properly and then replaces its
 * answers with prepared entries, which each test puts against a fixed question. The last test
 * covers the turn of the message ids.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { OrvoBleOpcode, Qel, tlv } from '../../../light-protocol'
import { encodeQelBody, type QelEntry } from '../../../light-protocol/qel/body'
import { linkedStrip } from '../../../simulator/connected-strip.fixture'
import { LightStripSession } from './light-strip-session'
import { negotiate } from './negotiation'
import { allocateQelMessageId, invokeQelBatch, readQelAttributes } from './qel-requests'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

/** A greeted strip that answers with these entries. */
async function strangeStrip(opcode: number, entries: readonly QelEntry[]) {
  const { strip, transport } = await linkedStrip()
  const session = new LightStripSession(
    transport,
    () => 'Europe/Madrid',
    () => {},
  )
  // Must come before the answers are replaced, since setting the clock needs proper answers of its
  // own.
  await negotiate(session)
  // The next request thus carries the id 9 that the prepared answer bears.
  session.nextQelMessageId = 9
  strip.changeAnswers(OrvoBleOpcode.qelBody, () => encodeQelBody({ opcode, messageId: 9, entries }))
  return session
}

const path = { endpoint: Qel.endpoint, cluster: Qel.color, item: 1 }
const value = tlv.uint(4)

// The question is for items 1 and 2. In turn the report lacks item 2, gives item 1 twice, gives
// item 3, and comes from another endpoint.
test.each([
  { entries: [{ path, value }], code: 'qel_read_incomplete' },
  {
    entries: [
      { path, value },
      { path, value },
    ],
    code: 'qel_read_path_mismatch',
  },
  { entries: [{ path: { ...path, item: 3 }, value }], code: 'qel_read_path_mismatch' },
  { entries: [{ path: { ...path, endpoint: 0 }, value }], code: 'qel_read_path_mismatch' },
])('a report of $entries.length other attributes fails with $code', async ({ entries, code }) => {
  const session = await strangeStrip(Qel.reportData, entries)
  await expect(readQelAttributes(session, Qel.color, [1, 2])).rejects.toThrow(code)
})

// One command is sent. No answer fails on the count; one answer for item 1 instead of command 2
// fails on the path.
test.each([
  { entries: [], code: 'qel_invoke_count_mismatch' },
  { entries: [{ path, value: null }], code: 'qel_invoke_path_mismatch' },
])('$entries.length answers to another command fail with $code', async ({ entries, code }) => {
  const session = await strangeStrip(Qel.invokeResponse, entries)
  await expect(invokeQelBatch(session, [{ cluster: Qel.color, command: 2 }])).rejects.toThrow(code)
})

test('message ids start again at 1', async () => {
  const session = await strangeStrip(Qel.reportData, [])
  session.nextQelMessageId = 0xffff_ffff
  // The elements are evaluated left to right, so the highest id is handed out once before the
  // count returns to 1.
  expect([allocateQelMessageId(session), allocateQelMessageId(session)]).toEqual([0xffff_ffff, 1])
})
