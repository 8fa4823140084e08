// Everything that the rest of the app takes from the light strips' protocol and model.

export * from './bytes'
export * from './constants'
export * from './diy'
export * from './frames/crc8'
export * from './frames/fragments'
export * from './frames/frame'
export * from './frames/frame-stream'
export * from './frames/sequence-allocator'
export * from './light/color-model'
export * from './light/colors'
export * from './light/daily-presets'
export {
  lightChannelKindFromProtocol,
  lightControlDomainFromProtocol,
  lightRuntimeModeFromProtocol,
  outputBusTypeFromProtocol,
  type ProfileBus,
  type ProfileChannel,
  type ProfileDetail,
  pixelCodecFromProtocol,
  profileSupportsChannels,
  profileSupportsWholeStripCctMix,
} from './light/hardware-profile'
export { type HsvColor, hsvToRgb, type RgbColor, rgbToHex, rgbToHsv } from './light/hsv-color'
export * from './light/light-group'
export * from './light/screen-capabilities'
export * from './light/strip-profile'
export * from './light/topology'
export * from './messages/commands'
export * from './messages/features'
export * from './messages/music-codes'
export * from './messages/protocol-errors'
export { decodeOrvoBleProtocolInfo, type OrvoBleProtocolInfo } from './messages/protocol-info'
export * from './messages/response'
export * from './messages/scene-parameters'
export {
  validateWifiNetworkCredentials,
  type WifiNetworkCredentials,
  type WifiProvisioningErrorName,
  type WifiProvisioningPhase,
  type WifiProvisioningState,
  wifiProvisioningErrorMessage,
} from './messages/wifi-provisioning'
export * from './qel'
export * from './recipes'
export * from './schedules/device-schedule-entry'
export {
  type QelSchedule,
  type QelScheduleTransition,
  scaleQelScheduleRecipeBrightness,
  validateQelSchedule,
} from './schedules/schedule'
export * from './schedules/schedule-errors'
export * from './schedules/schedule-messages'
export * from './schedules/time-synchronization'
export * from './utf8'
