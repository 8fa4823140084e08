export type * from './contract'
export { mayReadController, useTidroDevice } from './device-context'
export { OfflineNotice } from './offline-notice'
