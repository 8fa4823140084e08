// What device screens and the automation tab take from the schedules.

export { DeviceScheduleSection, type DeviceScheduleSectionProps } from './device-schedule-section'
export * from './model'
export {
  buildScheduleCardCopy,
  filterSchedulesForTarget,
  type ScheduleCardCopy,
  scheduledLightStateDetail,
} from './schedule-card-copy'
export { useStripScheduleReads } from './use-strip-schedule-reads'
