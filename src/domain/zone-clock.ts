/**
 * What the clocks of an IANA time zone show at that moment, summer time included, written as if it were UTC: hours are read by
 * `getUTCHours`. Null for a zone that this phone doesn't know, and for no real moment.
 */
export function clockInZone(timeZone: string, moment: Date): Date | null {
  // Without a name, the phone's own zone would count.
  if (!timeZone?.trim()) return null
  try {
    const parts = formatOf(timeZone).formatToParts(moment)
    const numberOf = (type: string) => Number(parts.find((part) => part.type === type)?.value)
    // An iPhone set to 12 hours answers in them, whatever it is asked for.
    const half = parts.find(({ type }) => type === 'dayPeriod')?.value
    const hour = half ? (numberOf('hour') % 12) + (/^p/i.test(half) ? 12 : 0) : numberOf('hour')
    const time = [hour, numberOf('minute'), numberOf('second')] as const
    return new Date(Date.UTC(numberOf('year'), numberOf('month') - 1, numberOf('day'), ...time))
  } catch {
    return null
  }
}

const formatOf = (timeZone: string) =>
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
