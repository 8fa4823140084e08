/*
 * Words a length for the calibration: as a measure where the length of a cut unit is known,
 * otherwise as a count of units. unitsAndLength puts the count beside what lengthText gives.
 */
import { formatNumber, tx } from '../../../i18n'
import type { LengthConfiguration } from './light-length-calibration'
import { formatStripLength } from './strip-length'

/** "64 cut units" where nobody knows how long one is. */
export const lengthText = ({ profile }: LengthConfiguration, cutUnits: number): string =>
  formatStripLength(profile, cutUnits) ?? tx('light.calibration.cutUnits', { count: cutUnits })

export const unitsAndLength = (configuration: LengthConfiguration, count: number): string =>
  tx('light.calibration.unitsAndLength', { count, length: lengthText(configuration, count) })

export function stepHint({ profile }: LengthConfiguration): string {
  // 1667 tenths become 166.7, and 1000 become 100 without a trailing zero. What rounds to 0 counts
  // as unknown.
  const millimeters = Number((profile.cutUnitLengthTenthMillimeter / 10).toFixed(1))
  return millimeters > 0
    ? tx('light.calibration.stepHint', { length: formatNumber(millimeters) })
    : tx('light.calibration.stepUnknown')
}
