// Where a garden lies. Its sunrise and sunset follow from it.

import { isNumberWithin } from './plain-values'

/** Degrees. */
type Coordinates = { longitude: number; latitude: number }

export const validYardCoordinates = (
  position: { [Axis in keyof Coordinates]?: number | null } | null | undefined,
): position is Coordinates =>
  isNumberWithin(position?.longitude, -180, 180) && isNumberWithin(position?.latitude, -90, 90)

/** Whether this phone knows the zone. */
export function validYardTimeZone(timeZone: string): boolean {
  if (!timeZone.trim()) return false
  try {
    new Intl.DateTimeFormat('en', { timeZone })
    return true
  } catch {
    return false
  }
}
