import {
  ORVO_BLE_FEATURE_FRAGMENTATION,
  ORVO_BLE_FEATURE_PHONE_MUSIC_INPUT,
  ORVO_BLE_FEATURE_QEL_BODY,
  ORVO_BLE_FEATURE_SCHEDULE,
  ORVO_BLE_FEATURE_WIFI_PROVISIONING,
} from '../constants'

/**
 * Bits of a light's feature word. A light that speaks the Qel body offers state events, built-in recipes
 * and the recipe scene store with it, so all four are one bit.
 */
export const LightCapabilityFeature = {
  cutCalibration: 0x0000_0800,
  extension: 0x0000_1000,
  stripProfile: 0x0000_8000,
  topologyTransaction: 0x0001_0000,
  profileDetailV4: 0x0002_0000,
  nativeColorV4: 0x0004_0000,
  phoneMusicInput: ORVO_BLE_FEATURE_PHONE_MUSIC_INPUT,
  wifiProvisioning: ORVO_BLE_FEATURE_WIFI_PROVISIONING,
  schedule: ORVO_BLE_FEATURE_SCHEDULE,
  fragmentation: ORVO_BLE_FEATURE_FRAGMENTATION,
  stateEvent: ORVO_BLE_FEATURE_QEL_BODY,
  builtinRecipe: ORVO_BLE_FEATURE_QEL_BODY,
  recipeSceneStore: ORVO_BLE_FEATURE_QEL_BODY,
  qelBody: ORVO_BLE_FEATURE_QEL_BODY,
} as const

/** Bits of a light's colour feature map. */
export const ColorFeature = { hueSaturation: 1, xy: 8, colorTemperature: 16 } as const

export function hasLightFeature(record: { featureBits: number }, flag: number): boolean {
  return (record.featureBits & flag) !== 0
}
