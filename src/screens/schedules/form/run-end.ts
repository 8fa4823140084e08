/*
 * Gives back new actions when a start or an end changes, leaving the one passed in as it was. An
 * end by time and an end by duration displace each other, and a new start replaces the end time
 * when the two would no longer be of one kind.
 */
import type { ScheduleAction, ScheduleTime } from '../../../domain'
import type { ClockTime } from '../model'

/** Shown where an action has no clock time of its own. */
export const usualClockTime: ClockTime = { kind: 'clock', hour: 19, minute: 30 }

export const clockTimeOr = (time: ScheduleTime | null | undefined, otherwise: ClockTime): ClockTime =>
  time?.kind === 'clock' ? time : otherwise

/** A run ends by the clock or by the sun, as it began. */
export function stopTimeForStart(start: ScheduleTime | null, stop: ScheduleTime | undefined): ScheduleTime {
  if (!start) return stop ?? usualClockTime
  if (stop?.kind === start.kind) return stop
  if (start.kind === 'clock') return usualClockTime
  // An hour after the start, but within six hours of the sun's event: a start at -30 ends at 30,
  // and one at 330 ends at 360 rather than 390.
  return { ...start, offsetMinutes: Math.min(360, Math.max(-360, start.offsetMinutes + 60)) }
}

export function startingAt(action: ScheduleAction, time: ScheduleTime): ScheduleAction {
  const { kind, stopTime } = action
  if (kind !== 'run' || !stopTime) return { ...action, time }
  return { ...action, time, stopTime: stopTimeForStart(time, stopTime) }
}

export function runningFor({ stopTime, ...action }: ScheduleAction, durationSeconds: number): ScheduleAction {
  return { ...action, durationSeconds }
}

export function stoppingAt(
  { durationSeconds, ...action }: ScheduleAction,
  stopTime: ScheduleTime,
): ScheduleAction {
  return { ...action, stopTime }
}
