export type * from './contract'
export * from './controllers-provider'
export { type ControllersStore, createControllersStore } from './controllers-store'
export { controllerOperationsOf } from './tracked-command'
