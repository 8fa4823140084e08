// What a controller tells of its valves, its sensors and its battery.

import { trueNow } from '../../platform/clock'
import type { TidroModelCapabilities } from '../model/controller-model'
import { remainingSecondsAt } from '../model/countdown'
import type { TidroRuntimeSnapshot } from '../model/runtime'
import { withSite } from '../model/site-mask'
import type { DecodedFrame } from './frame'
import { fieldOf, getKlvValues, KLV, type KlvField, type KlvIdentity, readField } from './klv'

/**
 * Only the fields of a frame are needed here, so a caller can pass any object that has them.
 */
type WithFields = Pick<DecodedFrame, 'fields'>

/**
 * One of these is enough to make a frame a runtime report. KLV.siteOnOff is among them though
 * runtimeFieldsOf never lists it, because mergeRuntimeReport reads it too.
 */
const runtimeFields: readonly KlvIdentity[] = [
  KLV.siteState,
  KLV.siteOnOff,
  KLV.remainingTime,
  KLV.totalTime,
  KLV.battery,
  KLV.soilState,
  KLV.rainState,
]

/**
 * A model without either sensor gets four fields, one with both gets six.
 */
export const runtimeFieldsOf = ({
  supportsSoilSensorState,
  supportsRainSensor,
}: TidroModelCapabilities): KlvIdentity[] => [
  KLV.siteState,
  KLV.remainingTime,
  KLV.totalTime,
  KLV.battery,
  ...(supportsSoilSensorState ? [KLV.soilState] : []),
  ...(supportsRainSensor ? [KLV.rainState] : []),
]

export const hasRuntimeFields = (frame: WithFields) =>
  runtimeFields.some((field) => getKlvValues(frame, field).length > 0)

/**
 * With nothing to fall back on, a missing mask becomes 0, missing totals become zeros, and
 * battery, soil and rain become null.
 */
export const parseRuntimeResponse = (
  frame: WithFields,
  channelCount: number,
  now = trueNow(),
): TidroRuntimeSnapshot => mergeRuntimeReport(null, frame, channelCount, now)

/** What a report doesn't tell, or not in a way that can be read, stays as it was. */
export function mergeRuntimeReport(
  previous: TidroRuntimeSnapshot | null,
  report: WithFields,
  channelCount: number,
  now = trueNow(),
): TidroRuntimeSnapshot {
  // A reported 0 counts as an answer and closes every site. Only null or undefined falls back to
  // the previous mask.
  const openSiteMask = readField(report, KLV.siteState) ?? previous?.openSiteMask ?? 0
  // Without this field both names are undefined, and the mask below stays as it is. Otherwise the
  // one switched site is put on top of the mask, whether that was just reported or kept from
  // before.
  const [switchedSite, isOpen] = readField(report, KLV.siteOnOff) ?? []
  // The snapshot gets `now` as its capturedAt, so the previous seconds, which belong to an earlier
  // moment, can't be copied as they are.
  const remainingSeconds = readField(report, KLV.remainingTime) ?? remainingSecondsAt(previous, now)
  const totalSeconds = readField(report, KLV.totalTime) ?? previous?.totalSeconds ?? []
  return {
    batteryDecivolts: readField(report, KLV.battery) ?? previous?.batteryDecivolts ?? null,
    soilMoistureLevel: readField(report, KLV.soilState) ?? previous?.soilMoistureLevel ?? null,
    wiredRainWet: readField(report, KLV.rainState) ?? previous?.wiredRainWet ?? null,
    openSiteMask: switchedSite ? withSite(openSiteMask, switchedSite, isOpen === 1) : openSiteMask,
    remainingSeconds: forEachSite(remainingSeconds, channelCount),
    totalSeconds: forEachSite(totalSeconds, channelCount),
    capturedAt: now,
  }
}

/** What a controller answers of these. */
export function encodeRuntime(runtime: Omit<TidroRuntimeSnapshot, 'capturedAt'>): KlvField[] {
  // Null values are left out instead of written as 0, so that a reader can tell "unknown" from a
  // real 0 or false.
  const { batteryDecivolts, soilMoistureLevel, wiredRainWet } = runtime
  return [
    fieldOf(KLV.siteState, runtime.openSiteMask),
    fieldOf(KLV.remainingTime, runtime.remainingSeconds),
    fieldOf(KLV.totalTime, runtime.totalSeconds),
    ...(batteryDecivolts === null ? [] : [fieldOf(KLV.battery, batteryDecivolts)]),
    ...(soilMoistureLevel === null ? [] : [fieldOf(KLV.soilState, soilMoistureLevel)]),
    ...(wiredRainWet === null ? [] : [fieldOf(KLV.rainState, wiredRainWet)]),
  ]
}

/**
 * Fills up with zeros or cuts off: with four channels, [300, 60] becomes [300, 60, 0, 0].
 */
const forEachSite = (values: readonly number[], channelCount: number) =>
  Array.from({ length: channelCount }, (_, index) => values[index] ?? 0)
