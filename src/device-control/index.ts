// Commands to devices, from the check of what is asked to the receipt.

export * from './core'
export * from './diy/light-diy-editor'
export * from './light-ble/color-temperature'
export * from './light-ble/current-capabilities'
export * from './light-ble/discovery-recovery'
export { LIGHT_STRIP_DRIVER_ID, LightBleDriverRuntime } from './light-ble/driver'
export * from './light-ble/effect-playability'
export * from './light-ble/firmware-update'
export * from './light-ble/group-effect'
export {
  DEFAULT_BLE_RECENTLY_SEEN_WINDOW_MS,
  type LightBleBindingResolver,
  LightBleControlAdapter,
  type LightBleReadinessOptions,
} from './light-ble/light-ble-control-adapter'
export * from './light-ble/recipe-conversion'
export type { LightStripSessionController } from './light-ble/session/light-strip-session-controller'
export * from './light-ble/session/snapshot'
export * from './light-ble/wifi-provisioning-controller'
