// The days on which a program waters, in the phone's time zone. The controller never tells its next run, so
// the phone works it out. A day is its local midnight; with a change of the clocks it has 23 or 25 hours.

import { parseCalendarDate } from '../calendar-date'
import type { TidroProgram } from './program'

/** False for intervals that another phone began, with a controller that doesn't tell on which day. */
export const areRunDaysKnown = ({ parameters, intervalsFrom }: TidroProgram): boolean =>
  parameters.repeatMode !== 2 || intervalsFrom !== null

/** The run days from today on, up to `lastOffset` days after today; none that nobody can know. */
export function* comingRunDays(program: TidroProgram, now: number, lastOffset: number) {
  if (!areRunDaysKnown(program)) return
  const today = new Date(now)
  const from = parseCalendarDate(program.intervalsFrom)
  const anchor = from
    ? new Date(from.year, from.month - 1, from.day)
    : new Date(program.lastDownloadedAt ?? now)
  for (let offset = 0; offset <= lastOffset; offset++) {
    const day = new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset)
    if (isRunDay(program, day, anchor)) yield day
  }
}

type ProgramStart = {
  /** Epoch milliseconds: 6:00 is when the clock on the wall shows it. */
  startsAt: number
  /** The same on a clock that never changes, as a controller has one. */
  steadyStartsAt: number
}

/** The program's starts on that day, earliest first. */
export const startsOn = (program: TidroProgram, day: Date): ProgramStart[] =>
  [...program.startTimesSeconds]
    .sort((a, b) => a - b)
    .map((seconds) => ({
      startsAt: new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, 0, seconds).getTime(),
      steadyStartsAt: utcMidnight(day) + seconds * 1000,
    }))

/** Intervals are counted from the anchor, the day on which the controller took the program. */
function isRunDay({ parameters }: TidroProgram, day: Date, anchor: Date): boolean {
  const weekday = (day.getDay() + 6) % 7
  if (parameters.repeatMode === 1) return parameters.weekdays[weekday] === '1'
  if (parameters.skipDays[weekday] === '1') return false
  if (parameters.repeatMode === 2) {
    const daysSinceAnchor = (utcMidnight(day) - utcMidnight(anchor)) / 86_400_000
    return daysSinceAnchor >= 0 && daysSinceAnchor % Math.max(1, parameters.intervalDays + 1) === 0
  }
  return day.getDate() % 2 === (parameters.evenOdd === 1 ? 0 : 1)
}

/** The date's midnight on a clock that never changes: from one to the next it is always 24 hours. */
const utcMidnight = (day: Date) => Date.UTC(day.getFullYear(), day.getMonth(), day.getDate())
