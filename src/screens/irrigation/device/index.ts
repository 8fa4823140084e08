export type * from './contract'
export { mayReadController, useTidroDevice } from './device-context'
export { DeviceRoute } from './device-route'
export { OfflineNotice } from './offline-notice'
