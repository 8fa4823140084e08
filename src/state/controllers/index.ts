export type * from './contract'
export * from './controller-groups'
export * from './controllers-provider'
export { controllerOperationsOf } from './writes/tracked-command'
