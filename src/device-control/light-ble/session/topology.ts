// The strip's length. A new one is previewed for some seconds, then committed or cancelled; what counts is always
// the topology read afterwards, because an answer may get lost.

import { isWholeNumberWithin } from '../../../domain'
import {
  createCancelTopologyCommand,
  createCommitTopologyCommand,
  createGetTopologyCommand,
  createPreviewTopologyCommand,
  isTopologyPreviewActive,
  type LightTopology,
  logicalSegmentsForCutUnits,
  Qel,
  type TopologyFinish,
  type TopologyFinishRequest,
  type TopologyPreview,
  type TopologyPreviewRequest,
  uint,
  verifyCommittedTopology,
} from '../../../light-protocol'
import { steadyNow } from '../../../platform/clock'
import { failureText } from '../../core'
import { type BeforeWrite, isResponseTimeout } from '../command-queue'
import { requireSnapshot } from './capability-guards'
import { ensureProfileLoaded } from './hardware-profile'
import type { LightStripSession } from './light-strip-session'
import { learn } from './observations'
import { readQelAttributes } from './qel-requests'

/**
 * What a caller has to give. It's also kept with the running preview, because the commit is
 * checked against it.
 */
export type TopologyPreviewOptions = Omit<TopologyPreviewRequest, 'previewMode'>

export async function readTopology(session: LightStripSession): Promise<LightTopology> {
  // Length and active segments come from two separate requests, as the topology answer alone
  // doesn't give the segments here.
  const answer = await session.queue.execute((sequence) => createGetTopologyCommand(sequence))
  const topology = answer.decodeTopology()
  const values = await readQelAttributes(session, Qel.color, [Qel.activeSegments])
  const activeLogicalSegments = uint(values[Qel.activeSegments])
  // Before there is a snapshot the strip's own limit isn't known, so only the 16-bit maximum
  // applies.
  const maximum = session.snapshot?.capabilities.maxSupportedLogicalSegments ?? 0xffff
  if (activeLogicalSegments < 1 || activeLogicalSegments > maximum) {
    throw new Error('qel_active_segments_invalid')
  }
  // Learned in one go, and only after the check, so a count out of range changes nothing in the
  // snapshot.
  learn(session, { topology, activeLogicalSegments })
  return topology
}

export async function previewTopology(
  session: LightStripSession,
  request: TopologyPreviewOptions,
  beforeWrite?: BeforeWrite,
): Promise<TopologyPreview> {
  // Checked and worked out before anything is sent. The segments are needed again below, to
  // compare with the strip's answer.
  const segments = await segmentsOfPreview(session, request)
  const build = (sequence: number) => createPreviewTopologyCommand(sequence, request)
  const answer = await session.queue.execute(build, { beforeWrite })
  const preview = answer.decodeTopologyPreview()
  const { pendingToken, effectiveCutUnits, activeLogicalSegments, previewRemainingSeconds } = preview
  // The strip must confirm exactly what was asked for and leave some time. Otherwise neither the
  // snapshot nor `topologyPreview` changes, and there is nothing to commit.
  if (
    effectiveCutUnits !== request.activeCutUnits ||
    activeLogicalSegments !== segments ||
    previewRemainingSeconds === 0
  ) {
    throw new Error('orvoble_topology_preview_mismatch')
  }

  const { topology } = requireSnapshot(session)
  // Sets the lowest bit and keeps the others: 2 | 1 = 3. The snapshot can then show the preview
  // without another read.
  const flags = topology.flags | 1
  session.update({
    topology: { ...topology, effectiveCutUnits, flags, previewRemainingSeconds },
    activeLogicalSegments,
  })
  // Needed for the commit: the token, the revision and a deadline on the steady clock. With 30
  // seconds left, that is 30,000 ms from now.
  session.topologyPreview = {
    ...request,
    pendingToken,
    expiresAt: steadyNow() + previewRemainingSeconds * 1000,
  }
  return preview
}

/** Fails for a length that this strip can't have. */
async function segmentsOfPreview(
  session: LightStripSession,
  { expectedTopologyRevision, stripProfileId, activeCutUnits }: TopologyPreviewOptions,
): Promise<number> {
  // Must come before the snapshot is taken, since loading the profile can replace it.
  const stripProfile = await ensureProfileLoaded(session)
  const { topology, profileDetail, capabilities } = requireSnapshot(session)
  // The stricter of the two limits counts. Without profile details the limit is 0, so no length
  // passes the check from 1 to 0.
  const maxCutUnits = Math.min(topology.maxCutUnits, profileDetail?.maxCutUnits ?? 0)
  const segments = logicalSegmentsForCutUnits(stripProfile, activeCutUnits)
  if (
    expectedTopologyRevision !== topology.topologyRevision ||
    stripProfileId !== stripProfile.id ||
    !isWholeNumberWithin(activeCutUnits, 1, maxCutUnits) ||
    segments > capabilities.maxSupportedLogicalSegments
  ) {
    throw new Error('orvoble_topology_preview_invalid')
  }
  return segments
}

export async function commitTopology(
  session: LightStripSession,
  pendingToken: number,
  expectedTopologyRevision: number,
  beforeWrite?: BeforeWrite,
): Promise<TopologyFinish> {
  // Only a preview that this session began and still holds can be committed. When there is none,
  // the token compares with undefined and fails as well.
  const expectation = session.topologyPreview
  if (expectation?.pendingToken !== pendingToken) throw new Error('orvoble_topology_preview_missing')
  // The exact moment of expiry already counts as too late. The topology is read first, so that the
  // snapshot drops the previewed length, for instance from 30 back to 50; if that read fails, its
  // error is thrown in place of this one.
  if (steadyNow() >= expectation.expiresAt) {
    session.topologyPreview = null
    await readTopology(session)
    throw new Error('orvoble_topology_preview_expired')
  }
  // The preview stays, so the caller can still commit it with the right revision.
  if (expectedTopologyRevision !== expectation.expectedTopologyRevision) {
    throw new Error('orvoble_topology_revision_changed')
  }
  // Forgotten before the request goes out: however the commit ends, the same token can't be sent
  // again from here.
  session.topologyPreview = null

  const answer = await sendCommit(session, { expectedTopologyRevision, pendingToken }, beforeWrite)
  // Read even when the answer arrived. After a lost answer it's the only way to learn whether the
  // strip has taken the new length.
  const topology = await readBack(session)
  const { stripProfile: knownProfile } = requireSnapshot(session)
  // Another profile than the known one makes the loaded one useless. The flag has to be cleared
  // first, or `ensureProfileLoaded` would keep the old profile and the segments below would be
  // worked out from it.
  if (knownProfile.id !== topology.stripProfileId) session.update({ hardwareProfileLoaded: false })
  const stripProfile = await ensureProfileLoaded(session)

  const segments = logicalSegmentsForCutUnits(stripProfile, topology.committedCutUnits)
  // A preview that still runs, or segments that don't fit the committed length, mean that the
  // commit didn't take effect.
  if (isTopologyPreviewActive(topology) || requireSnapshot(session).activeLogicalSegments !== segments) {
    throw new Error('orvoble_topology_commit_mismatch')
  }
  // Without an answer the result is built from what was read: 30 units committed at revision
  // 0xffff give 30 units and revision 0.
  const result = answer ?? {
    cutUnits: topology.committedCutUnits,
    activeLogicalSegments: segments,
    topologyRevision: topology.topologyRevision,
  }
  return verifyCommittedTopology({ result, authoritativeTopology: topology, stripProfile, expectation })
}

/** Null when the answer got lost. The request isn't repeated: the strip may have carried it out. */
async function sendCommit(
  { queue }: LightStripSession,
  request: TopologyFinishRequest,
  beforeWrite?: BeforeWrite,
): Promise<TopologyFinish | null> {
  const build = (sequence: number) => createCommitTopologyCommand(sequence, request)
  try {
    const answer = await queue.execute(build, { beforeWrite })
    return answer.decodeTopologyFinish()
  } catch (error) {
    // Only a timeout leaves the outcome open. Other errors go to the caller, and then no topology
    // is read back.
    if (isResponseTimeout(error)) return null
    throw error
  }
}

/** Also ends a preview that another session began. */
export async function cancelTopology(
  session: LightStripSession,
  pendingToken: number,
  expectedTopologyRevision: number,
  beforeWrite?: BeforeWrite,
): Promise<TopologyFinish> {
  // A token from another session leaves this session's own preview alone. Its own preview is
  // forgotten before sending, so it can't be committed any more even if the cancel fails.
  if (session.topologyPreview?.pendingToken === pendingToken) session.topologyPreview = null
  const request = { expectedTopologyRevision, pendingToken }
  const build = (sequence: number) => createCancelTopologyCommand(sequence, request)
  // A timeout isn't caught here, unlike in `sendCommit`: a lost answer makes the call fail before
  // the topology is read.
  const answer = await session.queue.execute(build, { beforeWrite })
  const result = answer.decodeTopologyFinish()
  const topology = await readBack(session)
  // The strip's answer and the fresh topology have to agree in length, segments and revision, and
  // the effective length must be the committed one again.
  const isCancelled =
    !isTopologyPreviewActive(topology) &&
    topology.effectiveCutUnits === topology.committedCutUnits &&
    result.cutUnits === topology.committedCutUnits &&
    result.activeLogicalSegments === requireSnapshot(session).activeLogicalSegments &&
    result.topologyRevision === topology.topologyRevision
  if (!isCancelled) throw new Error('orvoble_topology_cancel_mismatch')
  return result
}

/** A strip that refuses to tell its length has not refused the command before: nobody knows how that ended. */
async function readBack(session: LightStripSession): Promise<LightTopology> {
  // The new error keeps the text but not the class of the old one, so callers who test for a
  // refusal by its class don't find one. The original stays within reach as `cause`.
  try {
    return await readTopology(session)
  } catch (error) {
    throw new Error(failureText(error), { cause: error })
  }
}
