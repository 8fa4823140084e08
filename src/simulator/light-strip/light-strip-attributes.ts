// What the strip tells about itself in the Qel data model.

import {
  ColorFeature,
  encodeQelSchedule,
  field,
  OrvoBleStatus,
  Qel,
  type QelPath,
  type QelReportEntry,
  type QelValue,
  tlv,
} from '../../light-protocol'
import { recipeNode } from '../../light-protocol/qel/color-show'
import { activeSegmentsOf, type StripDevice, segmentsOf } from './light-strip-state'

/** Null where this strip lacks the attribute. */
type Attribute = (device: StripDevice) => QelValue | null

const { hueSaturation, colorTemperature } = ColorFeature

/**
 * Yields null when the strip's feature map lacks the bit, which keeps the attribute out of reports
 * instead of reporting a meaningless value.
 */
const ofColorMode =
  (feature: number, value: (device: StripDevice) => number): Attribute =>
  (device) =>
    device.hardware.colorFeatureMap & feature ? tlv.uint(value(device)) : null

/**
 * Looked up by cluster, then by item. Values are computed from the device at each read, so nothing
 * here needs updating when the state changes.
 */
const attributes: Readonly<Record<number, Readonly<Record<number, Attribute>>>> = {
  [Qel.onOff]: { 0: ({ state }) => tlv.bool(state.isOn) },
  [Qel.level]: { 0: ({ state }) => tlv.uint(state.level) },
  [Qel.color]: {
    0: ofColorMode(hueSaturation, ({ state }) => state.hue),
    1: ofColorMode(hueSaturation, ({ state }) => state.saturation),
    7: ofColorMode(colorTemperature, ({ state }) => state.mireds),
    8: ({ state }) => tlv.uint(state.colorMode === 'hueSaturation' ? 0 : 2),
    [Qel.featureMap]: ({ hardware }) => tlv.uint(hardware.colorFeatureMap),
    // Follows a running preview, so it can change when the preview starts or expires, without a
    // commit. The maximum below depends only on the profile.
    [Qel.activeSegments]: (device) => tlv.uint(activeSegmentsOf(device)),
    [Qel.maxSegments]: (device) => tlv.uint(segmentsOf(device, device.hardware.profile.maxCutUnits)),
    [Qel.active]: ({ state }) => tlv.bool(state.show !== null),
    [Qel.loop]: showPart(0),
    [Qel.sequence]: showPart(1),
    [Qel.defaults]: showPart(2),
    [Qel.target]: showPart(3),
  },
  [Qel.universalSchedule]: {
    [Qel.scheduleTable]: ({ state }) =>
      tlv.array(state.schedules.map((schedule) => encodeQelSchedule(schedule))),
    [Qel.lastRunStatus]: ({ state }) =>
      tlv.array(
        state.lastRuns.map(({ entryId, timestampSeconds, status, errorCode }) =>
          tlv.struct([
            tlv.uint(entryId, 0),
            tlv.uint(timestampSeconds, 1),
            tlv.uint(status, 2),
            errorCode === null ? tlv.null(3) : tlv.uint(errorCode, 3),
          ]),
        ),
      ),
  },
}

/** Still colours are a show without units, which have neither sequence nor target. */
function showPart(tag: number): Attribute {
  return ({ state: { show } }) => {
    // A status is a value, not null, so without a show these attributes still appear in the
    // report, with the reason in place of the value.
    if (!show) return { kind: 'status', value: OrvoBleStatus.invalidState }
    if (show.kind === 'static') return tag === 0 ? tlv.uint(0) : tlv.null()
    const part = field(recipeNode(show.recipe), tag)
    // The tag marks the part's place inside the recipe. Here the part stands alone as an
    // attribute's value, so the tag is taken off. A part that the recipe lacks is left out of the
    // report.
    return part && { ...part, tag: null }
  }
}

/** Attributes that the strip lacks are left out. */
export function reportAttributes(device: StripDevice, paths: readonly QelPath[]): QelReportEntry[] {
  return paths.flatMap((path) => {
    // An unknown endpoint, cluster or item ends as null or undefined and gives no entry. A report
    // can therefore hold fewer entries than there were paths, and must be matched by path, not by
    // position.
    const attribute = path.endpoint === Qel.endpoint ? attributes[path.cluster]?.[path.item] : null
    const value = attribute?.(device)
    return value ? [{ path, value }] : []
  })
}

/** What the strip reports of its own accord when its light changes. */
export function reportLight(device: StripDevice): QelReportEntry[] {
  const path = (cluster: number) => (item: number) => ({ endpoint: Qel.endpoint, cluster, item })
  // Hue, saturation and mireds are asked for on any strip. reportAttributes drops those that its
  // colour features don't cover.
  const colorPaths = [Qel.active, 8, 0, 1, 7].map(path(Qel.color))
  return reportAttributes(device, [path(Qel.onOff)(0), path(Qel.level)(0), ...colorPaths])
}
