export * from './garden-provider'
export type * from './garden-state'
export * from './yard-schedules'
export * from './yard-workspace'
