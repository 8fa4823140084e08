/*
 * Turns the times, actions and repeat rules of a schedule into sentences in the current language.
 * The words come from the message catalogue, and the code here picks the message and fills in its
 * parts. An action's text is built from the text of its time, and the preview reuses the text of
 * an action. Lengths pass through one helper that counts in seconds and leaves out units that are
 * zero, so it gives an empty text for zero and its callers have to deal with that case.
 */
import {
  type RepeatRule,
  type ScheduleAction,
  type ScheduleDefinition,
  type ScheduleTime,
  twoDigits,
} from '../../../domain'
import { formatDate, type MessageKey, tx, weekdayWithin } from '../../../i18n'

/** "At 07:05", "At sunset", "15 minutes before sunrise" */
export function formatScheduleTime(time: ScheduleTime): string {
  if (time.kind === 'clock') return tx('schedule.clockTime', { time: clockText(time) })

  const { offsetMinutes } = time
  const event = tx(time.event === 'sunrise' ? 'schedule.sunrise' : 'schedule.sunset')
  // Handled first, because an offset of zero has no length text to put in front of the event.
  if (offsetMinutes === 0) return tx('schedule.solarOnTime', { event })
  // The sign picks before or after, and the size alone gives the length. With -90 minutes, 5400
  // seconds become 1 hour 30 minutes before the event.
  return tx('schedule.solarOffset', {
    offset: lengthText(Math.abs(offsetMinutes) * 60),
    direction: tx(offsetMinutes < 0 ? 'schedule.beforeShort' : 'schedule.afterShort'),
    event,
  })
}

/** "06:30 On · run 5 minutes" */
export function formatScheduleAction({ kind, time, durationSeconds, stopTime }: ScheduleAction): string {
  const action = tx(actionKeys[kind])
  // A solar time goes through a message, so that each language can arrange the two parts. A clock
  // time, or the note that none is set, is simply followed by a space and the action.
  const start =
    time?.kind === 'solar'
      ? tx('schedule.solarAction', { time: formatScheduleTime(time), action })
      : `${time ? clockText(time) : tx('schedule.timeUnset')} ${action}`
  // A duration and a stop time are mentioned for runs alone, even if another kind carries them.
  if (kind !== 'run') return start

  // False when there is no duration. A duration of 0 gives a text, so it is still shown.
  const duration = durationSeconds !== undefined && durationText(durationSeconds)
  // Joined without a separator, since the messages bring their own.
  return [
    start,
    duration ? tx('schedule.runDuration', { duration }) : '',
    stopTime ? tx('schedule.stopAt', { time: bareTime(stopTime) }) : '',
  ].join('')
}

/**
 * Typed as a full record, so a new kind of action does not compile until it has a text.
 */
const actionKeys: Record<ScheduleAction['kind'], MessageKey> = {
  'power-on': 'schedule.powerOn',
  'power-off': 'schedule.powerOff',
  run: 'schedule.run',
  pulse: 'schedule.pulse',
  'execute-scene': 'schedule.executeScene',
}

/** "Daily", "Weekly Mon, Sun", "May 1, 2026 to May 10, 2026" */
export function formatRepeatRule(rule: RepeatRule): string {
  switch (rule.kind) {
    case 'daily':
      return tx('schedule.daily')
    case 'weekly': {
      // Copied first, because sorting works in place and would reorder the days of the rule
      // itself.
      const days = [...rule.weekdays].sort((a, b) => a - b)
      // The sorted days joined by commas have to match exactly: 5, 4, 3, 2, 1 reads as weekdays,
      // but a sixth day makes it a plain list.
      if (days.join() === '1,2,3,4,5') return tx('schedule.weekdaysSummary')
      if (days.join() === '6,7') return tx('schedule.weekendSummary')
      // The key is put together from the day number, hence the cast: the compiler cannot check
      // that such a message exists.
      const names = days.map((day) => weekdayWithin(tx(`schedule.weekdayShort.${day}` as MessageKey)))
      return tx('schedule.weekly', { days: names.join(tx('schedule.listJoin')) })
    }
    case 'date-range': {
      const { startDate, endDate } = rule
      // Half a range counts as none, so a start without an end is not shown.
      if (!startDate || !endDate) return tx('schedule.dateRangeNone')
      return tx('schedule.dateRangeWith', { start: formatDate(startDate), end: formatDate(endDate) })
    }
    case 'holiday':
      return tx(holidayPolicyKeys[rule.policy])
    default:
      return ''
  }
}

export const holidayPolicyKeys: Record<Extract<RepeatRule, { kind: 'holiday' }>['policy'], MessageKey> = {
  'official-workdays': 'schedule.workdays',
  holidays: 'schedule.holidays',
  'weekends-and-holidays': 'schedule.weekendsHolidays',
}

/** Of the first action whose time is set. */
export function previewNextScheduleAction({ actions }: Pick<ScheduleDefinition, 'actions'>): string | null {
  // Goes by the order of the list, not by the clock: an action at 20:00 listed before one at 06:30
  // is the one shown.
  const next = actions.find(({ time }) => time !== null)
  return next ? formatScheduleAction(next) : null
}

/**
 * Pads both parts to two digits, so 7 and 5 give 07:05.
 */
export const clockText = ({ hour, minute }: { hour: number; minute: number }) =>
  `${twoDigits(hour)}:${twoDigits(minute)}`

/**
 * Leaves out the “At” of the full time text, because the stop message has wording of its own
 * around the time.
 */
const bareTime = (time: ScheduleTime) => (time.kind === 'clock' ? clockText(time) : formatScheduleTime(time))

/**
 * Rounds to whole seconds and treats negative values as zero. The length text is then empty, which
 * is what brings in the text for zero seconds.
 */
const durationText = (seconds: number) =>
  lengthText(Math.max(0, Math.round(seconds))) || tx('schedule.zeroSeconds')

/** "1 hour 30 minutes" */
const lengthText = (seconds: number) =>
  (
    [
      ['schedule.hours', Math.floor(seconds / 3600)],
      ['schedule.minutes', Math.floor((seconds % 3600) / 60)],
      ['schedule.seconds', seconds % 60],
    ] as const
  )
    .flatMap(([key, count]) => (count > 0 ? [tx(key, { count })] : []))
    .join(' ')
