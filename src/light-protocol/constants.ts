// The vocabulary of ORVO-BLE 5.0, the Bluetooth protocol of the light strips.

export const ORVO_BLE_UUIDS = {
  service: '7998cacd-b7ce-42e5-ac7b-404a6d5c2f96',
  protocolInfo: 'b15beb0d-5f82-47cf-b84e-6fe4bdf72029',
  /** The app writes frames here. */
  rx: '3cd1fe0e-3843-4c69-b7d5-3b46b5478a80',
  /** The light notifies answers and events here. */
  tx: '56177172-9b15-43a3-a671-f9cb773ba7d1',
  deviceInformationService: '0000180a-0000-1000-8000-00805f9b34fb',
  firmwareRevision: '00002a26-0000-1000-8000-00805f9b34fb',
} as const

export type OrvoBleVersion = { major: number; minor: number }

export const ORVO_BLE_PROTOCOL_VERSION: Readonly<OrvoBleVersion> = { major: 5, minor: 0 }

export const ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH = 8192
/** Bytes that a frame adds to its payload. */
export const ORVO_BLE_FRAME_OVERHEAD = 6
export const ORVO_BLE_MAX_FRAME_LENGTH = ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH + ORVO_BLE_FRAME_OVERHEAD
/** The largest frame the app receives, and the most it ever writes at once. */
export const ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT = 244
/** With less, the first fragment has no room for data. */
export const ORVO_BLE_MIN_PHYSICAL_FRAME_LIMIT = 12
export const ORVO_BLE_MAX_SCHEDULE_ENTRIES = 16
export const ORVO_BLE_MAX_SCHEDULE_TRANSITIONS = 8
export const ORVO_BLE_MUSIC_FEATURE_SCHEMA = 1

/** The control byte: fragment kind in bits 0-1, "wants an answer" in bit 3, frame type in bits 4-5. */
export const OrvoBleControl = {
  fragmentMask: 0x03,
  fragmentComplete: 0,
  fragmentFirst: 1,
  fragmentContinue: 2,
  fragmentLast: 3,
  frameTypeMask: 0x30,
  requestComplete: 0x00,
  requestAck: 0x08,
  responseComplete: 0x10,
  eventComplete: 0x20,
} as const

export const OrvoBleOpcode = {
  hello: 0x01,
  qelBody: 0x02,
  getWifiProvisioningState: 0x20,
  setWifiCredentials: 0x21,
  cancelWifiProvisioning: 0x22,
  pushMusicFeatures: 0x37,
  getTopology: 0x50,
  previewTopology: 0x52,
  commitTopology: 0x53,
  cancelTopology: 0x54,
  getProfileSummary: 0x55,
  getProfileBus: 0x56,
  getProfileChannel: 0x57,
  enterBleOta: 0x77,
} as const

export const OrvoBleStatus = {
  ok: 0x00,
  unsupported: 0x01,
  invalidLength: 0x02,
  invalidParameter: 0x03,
  invalidState: 0x04,
  topologyChanged: 0x05,
  segmentOutOfRange: 0x06,
  busy: 0x07,
  timeout: 0x08,
  crcError: 0x09,
  unsupportedVersion: 0x10,
  transactionMismatch: 0x11,
  persistence: 0x12,
  profileNotFound: 0x13,
  scheduleNotFound: 0x14,
  scheduleTableFull: 0x15,
  clockUnavailable: 0x16,
  sceneNotFound: 0x17,
  sceneTableFull: 0x18,
  readOnly: 0x19,
} as const

export const ORVO_BLE_FEATURE_STATE_EVENT = 0x0000_2000
export const ORVO_BLE_FEATURE_BUILTIN_RECIPE = 0x0008_0000
export const ORVO_BLE_FEATURE_PHONE_MUSIC_INPUT = 0x0010_0000
export const ORVO_BLE_FEATURE_WIFI_PROVISIONING = 0x0020_0000
export const ORVO_BLE_FEATURE_SCHEDULE = 0x0080_0000
export const ORVO_BLE_FEATURE_BLE_OTA = 0x0100_0000
export const ORVO_BLE_FEATURE_FRAGMENTATION = 0x0200_0000
export const ORVO_BLE_FEATURE_RECIPE_SCENE_STORE = 0x0400_0000
export const ORVO_BLE_FEATURE_QEL_BODY = 0x0800_0000

/** A light's colour formats form a mask with bit n for code n. */
export const OrvoBleColorFormat = { rgb8: 0, rgbww8: 1, rgbw8: 4, nativeU16: 16 } as const

export const ORVO_BLE_STATE_CHANGE_POWER = 1
export const ORVO_BLE_STATE_CHANGE_BRIGHTNESS = 2
export const ORVO_BLE_STATE_CHANGE_MODE = 4
export const ORVO_BLE_STATE_CHANGE_RECIPE = 8
export const ORVO_BLE_STATE_CHANGE_ALL = 15
