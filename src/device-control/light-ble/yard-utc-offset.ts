import { clockInZone, isWholeNumberWithin } from '../../domain'

/** How far the clocks of an IANA time zone are ahead of UTC at that moment, summer time included. */
export function yardUtcOffsetSeconds(timeZone: string, instant: Date): number {
  const shownMs = clockInZone(timeZone, instant)?.getTime() ?? Number.NaN
  const offsetSeconds = shownMs / 1000 - Math.floor(instant.getTime() / 1000)
  if (!isWholeNumberWithin(offsetSeconds, -43_200, 50_400)) throw new Error('light_timezone_invalid')
  return offsetSeconds
}
