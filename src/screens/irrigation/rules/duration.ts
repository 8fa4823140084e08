/*
 * Writes a number of seconds as clock text; fractions are dropped and negative input counts as
 * zero, so 59.9 gives "0:59".
 */
import { twoDigits } from '../../../domain'

/** Such as "5:00", and from an hour on "1:05:00". */
export function formatDuration(durationSeconds: number): string {
  const total = Math.max(0, Math.floor(durationSeconds))
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor((total % 3600) / 60)
  const seconds = twoDigits(total % 60)
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`
}
