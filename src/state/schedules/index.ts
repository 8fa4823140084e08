export { isCopyOf, type LightScheduleCopies, type StripTable } from './light-schedule-copies'
export { deviceScheduleSaveError } from './schedule-error'
export * from './schedules-provider'
export { createSchedulesStore, type SchedulesStore } from './schedules-store'
