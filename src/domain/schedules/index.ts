// Schedules as the app keeps them, and the calendar schedules that the cloud runs on light strips.

export * from './calendar-schedule'
export * from './date-range-epoch'
export type * from './explicit-light-state'
export type * from './multi-channel-light-state'
export type * from './schedule-definition'
export * from './schedule-draft'
export { isClockTime, isScheduleName, isTransitionId, isWeekdayList } from './schedule-fields'
export * from './schedule-state'
export type * from './schedule-target'
