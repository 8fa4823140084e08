/*
 * Condenses a light's detailed hardware profile into the few numbers needed to reckon with cut
 * units. `stripProfileFromDetail` derives them from the profile's id, buses and channels; the two
 * functions at the end then turn a count of cut units into segments or a length.
 */
import { type ProfileDetail, profileSupportsChannels } from './hardware-profile'

/** How the cut units of a strip map to logical segments and to its length. */
export type StripProfile = {
  id: number
  driverProfileId: number
  /** A code of its own, 1 to 5. */
  colorModel: number
  /** 0 when the whole strip is one logical segment. */
  logicalSegmentsPerCutUnit: number
  physicalLedsPerLogicalSegment: number
  cutUnitLengthTenthMillimeter: number
  flags: number
}

/**
 * An id that isn't listed gets driver 0.
 */
const driverProfileIds: Readonly<Record<number, number>> = {
  1: 0x01,
  257: 0x11,
  513: 0x21,
  769: 0x31,
  770: 0x31,
}

export function stripProfileFromDetail(detail: ProfileDetail): StripProfile {
  // `every` is true for an empty list, so without the length check a profile with no buses would
  // become a single segment.
  const isAllPwm = detail.buses.length > 0 && detail.buses.every((bus) => bus.type === 'pwm')
  return {
    id: detail.id,
    driverProfileId: driverProfileIds[detail.id] ?? 0,
    colorModel: colorModelCode(detail),
    logicalSegmentsPerCutUnit: isAllPwm ? 0 : 1,
    physicalLedsPerLogicalSegment: detail.id === 1 ? 6 : 1,
    cutUnitLengthTenthMillimeter: detail.cutUnitLengthTenthMillimeter,
    flags: detail.featureFlags,
  }
}

function colorModelCode(detail: ProfileDetail): number {
  const kinds = new Set(detail.channels.map((channel) => channel.kind))
  // Must come first: coolWhite, white and warmWhite together are 4, though the next test would
  // match too.
  if (kinds.has('coolWhite') && kinds.has('white')) return 4
  if (kinds.has('coolWhite') && kinds.has('warmWhite')) {
    return profileSupportsChannels(detail, 'perSegment', ['red', 'green', 'blue']) ? 3 : 5
  }
  return kinds.has('white') ? 2 : 1
}

export function logicalSegmentsForCutUnits(
  profile: Pick<StripProfile, 'logicalSegmentsPerCutUnit'>,
  cutUnits: number,
): number {
  return profile.logicalSegmentsPerCutUnit === 0 ? 1 : cutUnits * profile.logicalSegmentsPerCutUnit
}

export function stripLengthTenthMillimeter(
  profile: Pick<StripProfile, 'cutUnitLengthTenthMillimeter'>,
  cutUnits: number,
): number {
  return cutUnits * profile.cutUnitLengthTenthMillimeter
}
