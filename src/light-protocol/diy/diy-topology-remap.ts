// The app doesn't use this yet.

import { cloneProgram, type DiyLayerProgram } from './diy-layer-program'
import { cleanSelection } from './segment-selection'

/** Lays a program out for a strip whose segments changed. The user is to confirm a new layout. */
export function remapDiyProgramTopology(
  program: DiyLayerProgram,
  segmentCount: number,
  topologyRevision: number,
  now = Date.now(),
) {
  if (!Number.isInteger(segmentCount) || segmentCount < 1) throw new Error('diy_segment_count_invalid')
  const previousSegmentCount = program.segmentCount
  const copy = cloneProgram(program)
  const requiresConfirmation =
    previousSegmentCount !== segmentCount || program.topologyRevision !== topologyRevision

  if (requiresConfirmation) {
    copy.segmentCount = segmentCount
    copy.topologyRevision = topologyRevision
    copy.updatedAt = now
    for (const layer of copy.layers) {
      const moved = layer.selectedSegments.map((segment) =>
        Math.min(Math.floor((segment * segmentCount) / previousSegmentCount), segmentCount - 1),
      )
      layer.selectedSegments = cleanSelection(moved, segmentCount)
    }
  }
  return { program: copy, requiresConfirmation, previousSegmentCount, nextSegmentCount: segmentCount }
}
