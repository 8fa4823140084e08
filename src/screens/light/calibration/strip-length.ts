// A strip is cut, and extended, in whole cut units.

import { isWholeNumberWithin } from '../../../domain'
import { formatNumber } from '../../../i18n'
import { type StripProfile, stripLengthTenthMillimeter } from '../../../light-protocol'

/** Null where the strip doesn't tell how long its cut units are. */
export function formatStripLength(
  profile: Pick<StripProfile, 'cutUnitLengthTenthMillimeter'>,
  cutUnits: number,
): string | null {
  if (profile.cutUnitLengthTenthMillimeter <= 0) return null
  const length = stripLengthTenthMillimeter(profile, cutUnits)
  return length >= 10_000 ? `${rounded(length / 10_000, 4)} m` : `${rounded(length / 100, 3)} cm`
}

/** Without zeros at its end. */
const rounded = (value: number, decimals: number) => formatNumber(Number(value.toFixed(decimals)))

/** What the user typed; null unless the strip can have that length. */
export function parseStripCutUnits(text: string, { maxCutUnits }: { maxCutUnits: number }): number | null {
  const digits = text.trim()
  const count = /^\d+$/.test(digits) ? Number(digits) : null
  return isWholeNumberWithin(count, 1, maxCutUnits) ? count : null
}
