export type * from './contract'
export * from './controller-schedules-provider'
export { type ControllerSchedulesStore, createControllerSchedulesStore } from './controller-schedules-store'
export * from './schedule-mapping'
