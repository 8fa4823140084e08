export type * from './contract'
export { useTidroDevice } from './device-context'
export { OfflineNotice } from './offline-notice'
