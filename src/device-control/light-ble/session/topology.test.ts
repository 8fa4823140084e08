/*
 * Takes previews of a new strip length through their possible ends: committed, cancelled, expired,
 * or with an answer or request lost on the way. `previewed` brings a simulated strip to the point
 * where a preview runs and hands over its token. The tests then compare the session's result with
 * its snapshot and with the length that the strip really has. Time is faked, so expiry and
 * timeouts happen only when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { OrvoBleOpcode } from '../../../light-protocol'
import { connectedStrip } from '../../../simulator/connected-strip.fixture'
import type { SimulatedLightStripOptions } from '../../../simulator/light-strip/light-strip'

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }))
afterEach(() => void vi.useRealTimers())

/**
 * Fits the simulated strip as it starts: revision 1, profile 1 and 50 units. Tests vary one field
 * at a time.
 */
const thirtyUnits = { expectedTopologyRevision: 1, stripProfileId: 1, activeCutUnits: 30 }

async function previewed(options?: SimulatedLightStripOptions, request = thirtyUnits) {
  const garden = await connectedStrip(options)
  const { pendingToken } = await garden.session.previewTopology(request)
  return { ...garden, pendingToken }
}

test('a new length is previewed, then committed', async () => {
  const { strip, session, pendingToken } = await previewed()
  // Only the effective length changes; the committed one stays 50 until the commit.
  expect(session.snapshot).toMatchObject({
    topology: { effectiveCutUnits: 30, committedCutUnits: 50, flags: 3, previewRemainingSeconds: 30 },
    activeLogicalSegments: 30,
  })
  const result = await session.commitTopology(pendingToken, 1)
  expect(result).toEqual({ cutUnits: 30, activeLogicalSegments: 30, topologyRevision: 2 })
  expect(strip.state.cutUnits).toBe(30)
  expect(session.snapshot).toMatchObject({ topology: { committedCutUnits: 30, topologyRevision: 2 } })
  // A token works once. The second try fails in the session, since the first commit used the
  // preview up.
  await expect(session.commitTopology(pendingToken, 1)).rejects.toThrow('orvoble_topology_preview_missing')
})

test('a commit whose answer gets lost is looked up, not repeated', async () => {
  // The highest revision that 16 bits can hold: the commit has to count on from 0xffff to 0.
  const options = { state: { topologyRevision: 0xffff } }
  const request = { ...thirtyUnits, expectedTopologyRevision: 0xffff }
  const { strip, session, pendingToken, requests } = await previewed(options, request)
  strip.loseAnswers(OrvoBleOpcode.commitTopology)
  const commit = session.commitTopology(pendingToken, 0xffff)
  // Long enough for the session to give up waiting. The result then comes from the topology read
  // back, and the count below shows that no second commit went out.
  await vi.advanceTimersByTimeAsync(8000)
  expect(await commit).toMatchObject({ cutUnits: 30, topologyRevision: 0 })
  expect(requests.filter(({ opcode }) => opcode === OrvoBleOpcode.commitTopology)).toHaveLength(1)
})

test('a commit that never arrived isn’t taken for one', async () => {
  const { strip, session, pendingToken } = await previewed()
  strip.loseRequests(OrvoBleOpcode.commitTopology)
  // The expectation is attached before time moves on, so the rejection finds a handler. The
  // preview of 30 seconds still runs after 8, which tells the session that nothing was committed.
  const commit = expect(session.commitTopology(pendingToken, 1)).rejects.toThrow(
    'orvoble_topology_commit_mismatch',
  )
  await vi.advanceTimersByTimeAsync(8000)
  await commit
  expect(strip.state.cutUnits).toBe(50)
})

test('a preview ends after its time, and with its revision', async () => {
  const { session, pendingToken } = await previewed()
  // A wrong revision doesn't use the preview up: the same token later fails as expired, not as
  // missing. Only the expiry removes it, hence the last line.
  await expect(session.commitTopology(pendingToken, 2)).rejects.toThrow('orvoble_topology_revision_changed')
  await vi.advanceTimersByTimeAsync(30_000)
  await expect(session.commitTopology(pendingToken, 1)).rejects.toThrow('orvoble_topology_preview_expired')
  expect(session.snapshot).toMatchObject({ topology: { effectiveCutUnits: 50 }, activeLogicalSegments: 50 })
  await expect(session.commitTopology(pendingToken, 1)).rejects.toThrow('orvoble_topology_preview_missing')
})

test('a preview is cancelled, also one that this session doesn’t know', async () => {
  const { strip, session, pendingToken } = await previewed()
  const result = { cutUnits: 50, activeLogicalSegments: 50, topologyRevision: 1 }
  expect(await session.cancelTopology(pendingToken, 1)).toEqual(result)
  expect(session.snapshot?.activeLogicalSegments).toBe(50)
  // Put straight into the strip, as if another session had begun it. Token 77 is cancelled
  // although this session holds no such preview; for 78 the strip itself refuses.
  strip.state.preview = { token: 77, cutUnits: 10, expiresAt: Date.now() + 9000 }
  expect(await session.cancelTopology(77, 1)).toEqual(result)
  await expect(session.cancelTopology(78, 1)).rejects.toThrow('Topology transaction does not match')
})

// One fault for each row: a stale revision, a foreign profile, no units, one unit more than
// allowed, and a fraction.
test.each([
  { expectedTopologyRevision: 2 },
  { stripProfileId: 2 },
  { activeCutUnits: 0 },
  { activeCutUnits: 101 },
  { activeCutUnits: 9.5 },
])('a preview with %o isn’t asked for', async (change) => {
  const { session, requests } = await connectedStrip()
  await expect(session.previewTopology({ ...thirtyUnits, ...change })).rejects.toThrow(
    'orvoble_topology_preview_invalid',
  )
  expect(requests.some(({ opcode }) => opcode === OrvoBleOpcode.previewTopology)).toBe(false)
})

test('a preview without time left doesn’t count', async () => {
  const { strip, session } = await connectedStrip()
  // Overwrites one byte of the strip's answer, so that it reports no remaining seconds.
  strip.changeAnswers(OrvoBleOpcode.previewTopology, (payload) => payload.with(5 + 6, 0))
  await expect(session.previewTopology(thirtyUnits)).rejects.toThrow('orvoble_topology_preview_mismatch')
  // The rejected preview wasn't remembered, so there is nothing to commit.
  await expect(session.commitTopology(1, 1)).rejects.toThrow('orvoble_topology_preview_missing')
})
