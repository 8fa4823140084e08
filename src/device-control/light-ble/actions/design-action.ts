import type { StripEffectDesign, StripSegmentDesign } from '../../../domain/light'
import type { PlainRecord } from '../../../domain/plain-values'
import { throwIfAborted } from '../../core'
import { validateBluetoothStripEffect } from '../effect-playability'
import { stripDesignBluetoothRecipe } from '../recipe-conversion'
import type {
  LightStripSessionController,
  SegmentAssignment,
} from '../session/light-strip-session-controller'
import type { LightAction } from './light-action'

/** Plays an effect of the library. Before every write it asks again whether the strip still fits the effect. */
export const applyDesign: LightAction = async ({ session, deviceId, parameters, markWriting }) => {
  const { design } = assertPlayable(session, parameters)
  const beforeWrite = () => {
    assertPlayable(session, parameters)
    markWriting()
  }
  if (design.kind !== 'segment') {
    const recipe = stripDesignBluetoothRecipe(design)
    return { observation: await session.applyRecipe(deviceId, recipe, beforeWrite) }
  }

  await session.setPower(deviceId, true, beforeWrite)
  const { topologyRevision } = assertPlayable(session, parameters).snapshot.topology
  const assignments = design.assignments.map(toSegmentAssignment)
  return {
    observation: await session.paintSegments(deviceId, assignments, topologyRevision, beforeWrite),
  }
}

function assertPlayable(
  { snapshot, transport }: LightStripSessionController,
  { design, producerSignal, requiredSegmentCount }: PlainRecord,
) {
  // Whoever made the design may have left it by now.
  throwIfAborted(producerSignal as AbortSignal | null | undefined)
  if (!snapshot || !transport.isCurrent()) throw new Error('ble_connected_session_required')
  if (requiredSegmentCount != null && requiredSegmentCount !== snapshot.activeLogicalSegments) {
    throw new Error('effect_topology_changed')
  }
  validateBluetoothStripEffect(design, snapshot)
  return { design: design as StripEffectDesign, snapshot }
}

const toSegmentAssignment = ({
  index,
  rgb: [red, green, blue],
  relativeBrightness,
}: StripSegmentDesign['assignments'][number]): SegmentAssignment => ({
  start: index,
  end: index,
  color: { red, green, blue },
  brightness: relativeBrightness,
})
