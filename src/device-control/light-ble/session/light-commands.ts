// Power, brightness and still colours. Each command reads the light back once the strip has taken it.

import {
  type DeviceObservation,
  isNumberWithin,
  isWholeNumberWithin,
  lightPercentToLevel,
} from '../../../domain'
import { Qel, type QelRequest, qelColorShowStaticRanges, tlv } from '../../../light-protocol'
import type { ChannelColor, SegmentAssignment } from '../../core'
import { rgb8ToWholeHsb, toDeviceSemanticColor16, toRgbw8 } from '../color-conversions'
import { LIGHT_CCT_MAX_MIREDS, LIGHT_CCT_MIN_MIREDS } from '../color-temperature'
import type { BeforeWrite } from '../command-queue'
import { mergeAdjacentAssignments, staticRange } from '../segment-painting'
import { readObservation } from './basic-state'
import { requireLogicalColor, requireSnapshot } from './capability-guards'
import type { LightStripSession } from './light-strip-session'
import { invokeQel } from './qel-requests'
import { clearRecipe } from './show-state'

/**
 * The device id is bound before sending and stays bound if the command fails. The result is what
 * the strip reports afterwards, not what was asked for.
 */
export async function setPower(
  session: LightStripSession,
  deviceId: string,
  on: boolean,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> {
  session.deviceId = deviceId
  await invokeQel(session, { cluster: Qel.onOff, command: on ? 1 : 0 }, beforeWrite)
  return readObservation(session, deviceId)
}

export async function setBrightness(
  session: LightStripSession,
  deviceId: string,
  percent: number,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> {
  session.deviceId = deviceId
  // Checked before the conversion, so a value like 100.5 is refused and not clamped.
  if (!isNumberWithin(percent, 0, 100)) throw new Error('light_brightness_invalid')
  await invokeQel(session, withNumbers(Qel.level, 0, lightPercentToLevel(percent), 0), beforeWrite)
  return readObservation(session, deviceId)
}

/** A colour of the whole strip has no white in it. */
export async function setGlobalColor(
  session: LightStripSession,
  deviceId: string,
  color: ChannelColor,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> {
  session.deviceId = deviceId
  requireLogicalColor(session, 'rgb')
  // The result is dropped: the call is there for what it throws. A channel such as red 256 must be
  // refused before anything is sent.
  toDeviceSemanticColor16(color)
  // These channels may be present as long as they are 0, so a full set of red, green, blue and
  // white with white 0 passes.
  if (color.white || color.yellow || color.coolWhite || color.warmWhite) {
    throw new Error('light_physical_color_channels_unsupported')
  }
  const { hue, saturation } = rgb8ToWholeHsb(toRgbw8(color))
  await invokeQel(session, withNumbers(Qel.color, 6, hue, saturation, 0), beforeWrite)
  // Reached after the strip has accepted the colour. A refusal throws in the line above and leaves
  // the recipe state as it was.
  clearRecipe(session)
  return readObservation(session, deviceId)
}

export async function setWholeColorTemperature(
  session: LightStripSession,
  deviceId: string,
  mireds: number,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> {
  session.deviceId = deviceId
  requireLogicalColor(session, 'cw')
  // Fractions are refused as well as values outside the limits, so 200.5 doesn't pass.
  if (!isWholeNumberWithin(mireds, LIGHT_CCT_MIN_MIREDS, LIGHT_CCT_MAX_MIREDS)) {
    throw new Error('light_color_temperature_invalid')
  }
  await invokeQel(session, withNumbers(Qel.color, 10, mireds, 0), beforeWrite)
  clearRecipe(session)
  return readObservation(session, deviceId)
}

export async function paintSegments(
  session: LightStripSession,
  deviceId: string,
  assignments: readonly SegmentAssignment[],
  expectedTopologyRevision: number,
  beforeWrite?: BeforeWrite,
): Promise<DeviceObservation> {
  session.deviceId = deviceId
  const { topology, activeLogicalSegments } = requireSnapshot(session)
  // Segment numbers mean something just for the topology that the caller saw. If the strip has
  // been cut since, the same numbers could name other segments.
  if (topology.topologyRevision !== expectedTopologyRevision) {
    throw new Error('orvoble_topology_revision_changed')
  }
  // All ranges are checked before the one request goes out, so a bad assignment never leaves the
  // strip half painted. Merging comes first and keeps the number of ranges down.
  const ranges = mergeAdjacentAssignments(assignments).map((assignment) => {
    // The end is inclusive: with 50 active segments, 49 is the highest that passes.
    if (assignment.end >= activeLogicalSegments) throw new Error('orvoble_segment_assignment_invalid')
    const range = staticRange(assignment)
    // Decided for each range by itself, so a painting that mixes colours and whites needs a strip
    // with both.
    requireLogicalColor(session, range.color.source === 'cct' ? 'cw' : 'rgb')
    return range
  })
  await invokeQel(session, qelColorShowStaticRanges(ranges), beforeWrite)
  // Unlike a colour of the whole strip, static ranges run as a show, so the state says running
  // with no recipe.
  clearRecipe(session, { running: true })
  return readObservation(session, deviceId)
}

/**
 * The position of a number becomes its tag: a temperature of 300 followed by 0 gives tag 0 the
 * value 300 and tag 1 the value 0. Leaving out a number or changing the order would therefore
 * shift the meaning of the fields.
 */
const withNumbers = (cluster: number, command: number, ...numbers: readonly number[]): QelRequest => ({
  cluster,
  command,
  fields: tlv.struct(numbers.map((value, tag) => tlv.uint(value, tag))),
})
