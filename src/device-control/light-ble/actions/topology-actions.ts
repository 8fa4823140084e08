// A strip that was cut takes its new length in two steps: it shows the length as a preview for a while, and only a
// commit makes it last.

import { isWholeNumberWithin } from '../../../domain'
import { requireSnapshot } from '../session/capability-guards'
import type { LightAction, LightActionRun } from './light-action'
import { isIndex } from './parameter-checks'

/**
 * parseTopologyToken spells this prefix out again in its pattern, so the two must change together.
 */
const transactionPrefix = 'orvoble:'

export const previewTopology: LightAction<'light.topology.preview'> = async ({
  session,
  parameters,
  markWriting,
}) => {
  const { totalSegments, expectedRevision, profileId } = parameters
  // Has to come before the snapshot is read, since the strip profile in it decides the division
  // into cut units below.
  await session.ensureProfileLoaded()
  const { capabilities, stripProfile, topology } = requireSnapshot(session)
  if (
    !isWholeNumberWithin(totalSegments, 1, capabilities.maxSupportedLogicalSegments) ||
    !isIndex(expectedRevision)
  ) {
    throw new Error('light_topology_preview_invalid')
  }
  // Without a profile of its own, the request keeps the one the strip has now.
  const stripProfileId = profileId ?? topology.stripProfileId
  if (!isIndex(stripProfileId)) throw new Error('light_topology_profile_invalid')

  const { logicalSegmentsPerCutUnit } = stripProfile
  // A started unit counts as a whole one: 10 segments at 3 per unit give 3.33, so 4 units. A
  // profile with 0 segments per unit would divide to infinity and takes 1 unit instead.
  const activeCutUnits =
    logicalSegmentsPerCutUnit === 0 ? 1 : Math.ceil(totalSegments / logicalSegmentsPerCutUnit)
  const request = { expectedTopologyRevision: expectedRevision, stripProfileId, activeCutUnits }
  const preview = await session.previewTopology(request, markWriting)
  const { pendingToken, previewRemainingSeconds, effectiveCutUnits } = preview
  // The token travels as text: 513 becomes 'orvoble:513', which commit and cancel turn back into
  // 513.
  return {
    transactionId: `${transactionPrefix}${pendingToken}`,
    result: { previewRemainingSeconds, effectiveCutUnits },
  }
}

export const commitTopology: LightAction<'light.topology.commit'> = async (run) => {
  const { session, parameters, markWriting } = run
  const token = parseTopologyToken(parameters.transactionId)
  const { expectedRevision } = parameters
  if (!isIndex(expectedRevision)) throw new Error('orvoble_topology_revision_invalid')
  // A failed commit rejects the action; only the reading after it may fail quietly.
  await session.commitTopology(token, expectedRevision, markWriting)
  return readBack(run)
}

export const cancelTopology: LightAction<'light.topology.cancel'> = async (run) => {
  const { session, parameters, markWriting } = run
  // Cancelling uses the revision the session knows, whereas a commit must bring the one its caller
  // expects.
  const { topologyRevision } = requireSnapshot(session).topology
  const token = parseTopologyToken(parameters.transactionId)
  await session.cancelTopology(token, topologyRevision, markWriting)
  return readBack(run)
}

export function parseTopologyToken(transactionId: string): number {
  const [, digits] = /^orvoble:(\d+)$/.exec(transactionId) ?? []
  // Without a match digits is undefined and becomes NaN, which the range check refuses. It also
  // refuses 'orvoble:70000', which fits the pattern but is above 65535.
  const token = Number(digits)
  if (!isWholeNumberWithin(token, 0, 0xffff)) throw new Error('orvoble_topology_transaction_invalid')
  return token
}

/** The session has checked the new length by now, so a light that can't be read changes nothing about it. */
async function readBack({ readState }: LightActionRun) {
  const observation = await readState().catch(() => null)
  return observation ? { observation } : {}
}
