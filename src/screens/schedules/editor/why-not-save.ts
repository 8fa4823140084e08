/*
 * Turns the state of the editor view into one translated sentence that explains why saving is
 * impossible. The checks go from the general to the particular: permission, target, calendar,
 * problems of the draft, zone clash and finally the controller. The first that applies wins, so
 * their order decides what the user reads. Lookup tables map obstacles and problems to message
 * keys.
 */
import { CONTROLLER_SCHEDULE_LIMIT } from '../../../domain'
import { type MessageKey, tx } from '../../../i18n'
import { type ScheduleProblem, zoneNames } from '../model'
import { type CalendarObstacle, type ControllerTarget, type EditorView, maxLightActions } from './editor-view'

/** The first thing that keeps the schedule from being saved, and what to do about it. */
export function whyNotSave(view: EditorView): string | null {
  const { option, controller, calendarObstacle, problems, zoneClash } = view
  if (view.canSave) return null
  if (!view.mayControl) return tx('schedule.viewOnly')
  if (!option) return tx(view.isTargetMissing ? 'schedule.targetMissing' : 'schedule.startChooseTarget')
  if (calendarObstacle) return tx(obstacleKeys[calendarObstacle])
  // Just the first problem is told; the next one appears once this is solved.
  if (problems[0]) return problemText(problems[0])
  if (zoneClash) return zoneClashText(zoneClash, controller)
  // What follows concerns controllers alone. For other targets null here means that saving is
  // barred without a reason to show.
  if (!controller) return null
  // Without a snapshot, an error tells a failed read from one that is still going on. Room can't
  // be judged before that.
  if (!controller.snapshot) return tx(controller.error ? 'mcl.scheduleReadFailed' : 'mcl.scheduleLoading')
  if (!controller.hasRoom) return tx('schedule.zoneFull', { count: CONTROLLER_SCHEDULE_LIMIT })
  // Reached when every check above has passed and saving is still not possible.
  return tx('schedule.repeatWeeklyOnly')
}

/**
 * The Record type makes the compiler demand a message for each obstacle that is added.
 */
export const obstacleKeys: Record<CalendarObstacle, MessageKey> = {
  reading: 'schedule.calendarReading',
  failed: 'schedule.calendarReadFailed',
  'solar-date-range': 'schedule.calendarSolarDateRange',
  unavailable: 'schedule.calendarUnavailable',
}

export const zoneClashText = (
  { outputId, time }: NonNullable<EditorView['zoneClash']>,
  controller: ControllerTarget | null,
) => tx('schedule.zoneClash', { zone: zoneNames([outputId], controller?.controller?.outputs), time })

export function problemText(problem: ScheduleProblem): string {
  // Handled apart because its text needs the name of the missing field, not a count. The return
  // also narrows the type for the lookup below.
  if (problem === 'name-required') return tx('common.stillMissing', { what: tx('schedule.taskName') })
  return tx(problemKeys[problem], { count: maxLightActions })
}

const problemKeys: Record<Exclude<ScheduleProblem, 'name-required'>, MessageKey> = {
  'action-required': 'schedule.addAction',
  'light-state-required': 'schedule.explicitRequired',
  'action-time-required': 'schedule.setActionTime',
  'action-limit-exceeded': 'schedule.actionLimitHint',
  'duplicate-action-time': 'schedule.duplicateActionTime',
  'weekday-required': 'schedule.chooseWeekdays',
  'date-required': 'schedule.pickDate',
  'date-range-invalid': 'schedule.pickDate',
  'date-expired': 'schedule.repeatDateExpired',
  'holiday-calendar-unavailable': 'schedule.repeatHolidayPending',
  'stop-strategy-required': 'schedule.stopMethodHint',
  'stop-strategy-conflict': 'schedule.stopMethodHint',
  'duration-out-of-range': 'schedule.stopMethodHint',
}
