// A strip's topology is its active length in cut units. A new length is previewed first, then committed or
// cancelled; these checks tell whether the light really took it.

import { logicalSegmentsForCutUnits, type StripProfile } from './strip-profile'

export type LightTopology = {
  stripProfileId: number
  maxCutUnits: number
  committedCutUnits: number
  /** The previewed length while a preview runs, else the committed one. */
  effectiveCutUnits: number
  flags: number
  previewRemainingSeconds: number
  /** 16 bits; rises by one with every commit. */
  topologyRevision: number
}

export type TopologyPreview = {
  /** Names the preview when it is committed or cancelled. */
  pendingToken: number
  effectiveCutUnits: number
  activeLogicalSegments: number
  previewRemainingSeconds: number
}

/** The answer to a commit or a cancellation. */
export type TopologyFinish = { cutUnits: number; activeLogicalSegments: number; topologyRevision: number }

export type TopologyCommitExpectation = {
  stripProfileId: number
  activeCutUnits: number
  /** The revision from which the preview started. */
  expectedTopologyRevision: number
}

type TopologyFlags = Pick<LightTopology, 'flags'>

export const isTopologyPreviewActive = (topology: TopologyFlags) => (topology.flags & 1) !== 0
export const isUsingFactoryTopologyDefault = (topology: TopologyFlags) => (topology.flags & 2) !== 0
export const isPersistedTopologyValid = (topology: TopologyFlags) => (topology.flags & 4) !== 0
export const isStripProfileSelectable = (topology: TopologyFlags) => (topology.flags & 8) !== 0

export class TopologyVerificationError extends Error {
  override name = 'TopologyVerificationError'
  readonly actualTopology: LightTopology

  constructor(message: string, actualTopology: LightTopology) {
    super(message)
    this.actualTopology = actualTopology
  }
}

/** The number of logical segments of the effective length. */
export function validateTopologyPair({
  topology,
  stripProfile,
  maxSupportedLogicalSegments,
}: {
  topology: LightTopology
  stripProfile: StripProfile
  maxSupportedLogicalSegments: number
}): number {
  if (stripProfile.id !== topology.stripProfileId) {
    throw new TopologyVerificationError('Device topology and strip profile do not match', topology)
  }
  const segments = logicalSegmentsForCutUnits(stripProfile, topology.effectiveCutUnits)
  if (segments > maxSupportedLogicalSegments) {
    throw new TopologyVerificationError(
      'Active strip length exceeds the device logical segment limit',
      topology,
    )
  }
  return segments
}

/** Gives the commit's answer back when the topology read afterwards confirms it in every field. */
export function verifyCommittedTopology({
  result,
  authoritativeTopology: actual,
  stripProfile,
  expectation,
}: {
  result: TopologyFinish
  authoritativeTopology: LightTopology
  stripProfile: StripProfile
  expectation: TopologyCommitExpectation
}): TopologyFinish {
  const isConfirmed =
    result.cutUnits === actual.committedCutUnits &&
    actual.effectiveCutUnits === actual.committedCutUnits &&
    result.activeLogicalSegments === logicalSegmentsForCutUnits(stripProfile, actual.committedCutUnits) &&
    result.topologyRevision === actual.topologyRevision &&
    actual.topologyRevision === (expectation.expectedTopologyRevision + 1) % 0x10000 &&
    actual.stripProfileId === expectation.stripProfileId &&
    actual.committedCutUnits === expectation.activeCutUnits
  if (!isConfirmed) {
    throw new TopologyVerificationError(
      'Authoritative topology does not confirm the requested commit',
      actual,
    )
  }
  return result
}
