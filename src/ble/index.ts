export type { BleCharacteristicRef } from '../platform/bluetooth'
export {
  type BleAccessDecision,
  type BlePermissionStatus,
  type BlePermissionStatuses,
  type BlePlatform,
  decideBleAccess,
  decideRuntimeBleAccess,
  normalizePlatform,
  openBlePermissionSettings,
  readRuntimePermissionStatuses,
  requestAndroidBluetoothEnable,
  requestRuntimeBlePermissions,
  requiredBlePermissions,
} from './access'
export { type BleAdvertisement, emptyAdvertisement, type ScannedPeripheral } from './advertisement'
export {
  type BleErrorDiagnostic,
  BleFoundationError,
  type BleNativeDebugDetails,
  bleErrorDiagnostic,
  bleNativeDebugDetails,
  normalizeBleError,
  redactBleDiagnosticText,
} from './ble-error'
export {
  type BleAppStateHook,
  getSharedBleCentral,
  resetSharedBleCentralForTests,
  SharedBleCentral,
  type SharedBleCentralOptions,
} from './central'
export {
  type BleCommandContext,
  BleCommandExecutionError,
  type BleCommandPolicy,
  BleCommandScheduler,
} from './command-scheduler'
export { BleConnectionPool } from './connection-pool'
export type { BleConnection, BleConnectionRequest } from './connector'
export * from './diagnostics'
export type {
  BleConnectionContext,
  BleDriver,
  BleDriverClaim,
  BleDriverLifecycle,
  BleDriverMatch,
} from './driver'
export { BleDriverRegistry } from './driver-registry'
export { bleMacAddressFromBytes, normalizeBleMacAddress, standardManufacturerMacAddress } from './mac-address'
export { normalizeBleId, sameBleId } from './peripheral-id'
export type { BleRestorationAuthorizer } from './restoration'
export type { BleScanHandle, BleScanListener, BleScanOptions, BleScanState } from './scanner'
export { assertBleSessionTransition, type BleSessionState, canTransitionBleSession } from './session-state'
export {
  type BleNotificationSubscription,
  type BleReadOptions,
  type BleSessionTransport,
  BleSessionTransportImpl,
  type BleSubscribeOptions,
  type BleWriteOptions,
} from './session-transport'
export type { BleSessionListener, BleSessionSnapshot } from './sessions'
export type { BleDebugFailure, BleDebugLogger } from './trace'
export { sameBleUuid } from './uuid'
