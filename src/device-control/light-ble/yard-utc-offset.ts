import { isWholeNumberWithin } from '../../domain'

/** How far the clocks of an IANA time zone are ahead of UTC at that moment, summer time included. */
export function yardUtcOffsetSeconds(timeZone: string, instant: Date): number {
  const offsetSeconds = zoneClockSeconds(timeZone, instant) - Math.floor(instant.getTime() / 1000)
  if (!isWholeNumberWithin(offsetSeconds, -43_200, 50_400)) throw new Error('light_timezone_invalid')
  return offsetSeconds
}

/** What the zone's clocks show, read as if it were UTC; not a number for an unknown zone or no real moment. */
function zoneClockSeconds(timeZone: string, instant: Date): number {
  // Without a name, the phone's own zone would count.
  if (!timeZone?.trim()) return Number.NaN
  try {
    const parts = clockOf(timeZone).formatToParts(instant)
    const numberOf = (type: string) => Number(parts.find((part) => part.type === type)?.value)
    // An iPhone set to 12 hours answers in them, whatever it is asked for.
    const half = parts.find(({ type }) => type === 'dayPeriod')?.value
    const hour = half ? (numberOf('hour') % 12) + (/^p/i.test(half) ? 12 : 0) : numberOf('hour')
    const time = [hour, numberOf('minute'), numberOf('second')] as const
    return Date.UTC(numberOf('year'), numberOf('month') - 1, numberOf('day'), ...time) / 1000
  } catch {
    return Number.NaN
  }
}

const clockOf = (timeZone: string) =>
  new Intl.DateTimeFormat('en-US-u-ca-gregory-nu-latn', {
    timeZone,
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
    second: 'numeric',
  })
