export type { BleCharacteristicRef } from '../platform/bluetooth'
export {
  type BleAccessDecision,
  type BlePermissionStatus,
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
  BleFoundationError,
  bleErrorDiagnostic,
  bleNativeDebugDetails,
  normalizeBleError,
  redactBleDiagnosticText,
} from './ble-error'
export {
  getSharedBleCentral,
  resetSharedBleCentralForTests,
  SharedBleCentral,
  type SharedBleCentralOptions,
} from './central'
export * from './diagnostics'
export type { BleConnectionContext, BleDriver, BleDriverClaim, BleDriverMatch } from './driver'
export { BleDriverRegistry } from './driver-registry'
export { bleMacAddressFromBytes, normalizeBleMacAddress, standardManufacturerMacAddress } from './mac-address'
export { normalizeBleId, sameBleId } from './peripheral-id'
export type { BleScanHandle, BleScanListener, BleScanOptions, BleScanState } from './scanner'
export {
  BleCommandExecutionError,
  type BleCommandPolicy,
  BleCommandScheduler,
} from './sessions/command-scheduler'
export { BleConnectionPool, maximumBleConnections } from './sessions/connection-pool'
export type { BleConnection, BleConnectionRequest } from './sessions/connector'
export type { LinkImportance } from './sessions/link-keeper'
export {
  assertBleSessionTransition,
  type BleSessionState,
  canTransitionBleSession,
} from './sessions/session-state'
export {
  type BleNotificationSubscription,
  type BleSessionTransport,
  BleSessionTransportImpl,
} from './sessions/session-transport'
export type { BleSessionSnapshot } from './sessions/sessions'
export type { BleDebugFailure } from './trace'
export { sameBleUuid } from './uuid'
