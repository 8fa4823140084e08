// The app doesn't use this yet.

// A range of calendar dates as the seconds that it covers in one time zone.

import { isDateRange } from './schedule-fields'

type DateRangeEpoch = { StartEpoch: number; EndEpoch: number; RepeatYearly: false }

const daySeconds = 86_400
const latestEpoch = 0xffff_ffff

/** Without a time zone, the phone's own counts. */
export function calendarDateRangeEpoch(
  startDate: string,
  endDate: string,
  timeZone?: string,
): DateRangeEpoch {
  if (!isDateRange(startDate, endDate)) throw new Error('schedule_date_range_invalid')

  const localDay = localDayIn(timeZone)
  const StartEpoch = firstSecondOf(utcDay(startDate), localDay)
  const EndEpoch = firstSecondOf(utcDay(endDate) + daySeconds, localDay) - 1
  if (StartEpoch < 0 || EndEpoch > latestEpoch || EndEpoch < StartEpoch) {
    throw new Error('schedule_epoch_out_of_range')
  }
  return { StartEpoch, EndEpoch, RepeatYearly: false }
}

/** A calendar day is counted by the second at which it begins in UTC. */
const utcDay = (date: string) => Date.parse(`${date}T00:00:00.000Z`) / 1000

/** Tells which calendar day a zone's clocks show at a given second. */
function localDayIn(timeZone: string | undefined): (epochSecond: number) => number {
  const format = new Intl.DateTimeFormat('en-US', {
    timeZone,
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
  })
  return (epochSecond) => {
    const parts = format.formatToParts(epochSecond * 1000)
    const numberOf = (type: string) => Number(parts.find((part) => part.type === type)?.value)
    return Date.UTC(numberOf('year'), numberOf('month') - 1, numberOf('day')) / 1000
  }
}

/** Clocks may skip midnight, or a whole day, so the day's first second is searched for. */
function firstSecondOf(day: number, localDay: (epochSecond: number) => number): number {
  // No zone is further from UTC than a day and a half.
  let low = day - 1.5 * daySeconds
  let high = day + 1.5 * daySeconds
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    if (localDay(middle) < day) low = middle + 1
    else high = middle
  }
  if (localDay(low) !== day) throw new Error('schedule_date_not_in_timezone')
  return low
}
