/*
 * Brings a library design to the strip over the current Bluetooth session. A segment design needs
 * two steps, power and then the colours, while other kinds are turned into a recipe and sent in
 * one call. The same check runs at the start and again before the writes, because the session, the
 * strip's segments or the wish for the design may change while a step is awaited.
 */
import type { StripSegmentDesign } from '../../../domain'
import { type CommandParameters, type SegmentAssignment, throwIfAborted } from '../../core'
import { validateBluetoothStripEffect } from '../effect-playability'
import { stripDesignBluetoothRecipe } from '../recipe-conversion'
import type { LightStripSessionController } from '../session/light-strip-session-controller'
import type { LightAction } from './light-action'

/** Plays an effect of the library. Before every write it asks again whether the strip still fits the effect. */
export const applyDesign: LightAction<'light.effect.applyDesign'> = async ({
  session,
  deviceId,
  parameters,
  markWriting,
}) => {
  const { design } = assertPlayable(session, parameters)
  const beforeWrite = () => {
    // The check comes before the mark, so a write that is refused here isn't marked as begun.
    assertPlayable(session, parameters)
    markWriting()
  }
  if (design.kind !== 'segment') {
    const recipe = stripDesignBluetoothRecipe(design)
    return { observation: await session.applyRecipe(deviceId, recipe, beforeWrite) }
  }

  await session.setPower(deviceId, true, beforeWrite)
  // Read again after the power step, which may have taken a while, so that painting uses the
  // revision of the current snapshot and not an earlier one.
  const { topologyRevision } = assertPlayable(session, parameters).snapshot.topology
  const assignments = design.assignments.map(toSegmentAssignment)
  return {
    observation: await session.paintSegments(deviceId, assignments, topologyRevision, beforeWrite),
  }
}

function assertPlayable(
  { snapshot, transport }: LightStripSessionController,
  { design, producerSignal, requiredSegmentCount }: CommandParameters['light.effect.applyDesign'],
) {
  // Whoever made the design may have left it by now.
  throwIfAborted(producerSignal)
  if (!snapshot || !transport.isCurrent()) throw new Error('ble_connected_session_required')
  // Null and undefined both mean that the design asks for no certain count. A design for ten
  // segments fails on a strip with five active ones.
  if (requiredSegmentCount != null && requiredSegmentCount !== snapshot.activeLogicalSegments) {
    throw new Error('effect_topology_changed')
  }
  validateBluetoothStripEffect(design, snapshot)
  return { design, snapshot }
}

/**
 * Each assignment becomes a range of a single segment: index 4 gives start 4 and end 4. Neighbours
 * with the same colour are not joined.
 */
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
