export * from './corvane-provider'
export type * from './corvane-state'
export { createCorvaneStore } from './corvane-store'
