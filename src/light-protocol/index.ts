// Everything that the rest of the app takes from the light strips' protocol and model.

export * from './bytes'
export * from './color-model'
export * from './colors'
export * from './commands'
export * from './constants'
export * from './crc8'
export * from './daily-presets'
export * from './device-schedule-entry'
export * from './diy'
export * from './features'
export * from './fragments'
export * from './frame'
export * from './frame-stream'
export {
  type LightControlDomain,
  type LightRuntimeMode,
  lightChannelKindFromProtocol,
  lightControlDomainFromProtocol,
  lightRuntimeModeFromProtocol,
  type OutputBusType,
  outputBusTypeFromProtocol,
  type PixelCodec,
  type ProfileBus,
  type ProfileChannel,
  type ProfileDetail,
  pixelCodecFromProtocol,
  profileSupportsChannels,
  profileSupportsWholeStripCctMix,
} from './hardware-profile'
export { type HsvColor, hsvToRgb, type RgbColor, rgbToHex, rgbToHsv } from './hsv-color'
export * from './light-group'
export * from './music-codes'
export * from './protocol-errors'
export { decodeOrvoBleProtocolInfo, type OrvoBleProtocolInfo } from './protocol-info'
export * from './qel'
export * from './recipes'
export * from './response'
export * from './scene-parameters'
export {
  type QelSchedule,
  type QelScheduleTransition,
  type ScheduleTimeReference,
  scaleQelScheduleRecipeBrightness,
  validateQelSchedule,
} from './schedule'
export * from './schedule-errors'
export * from './schedule-messages'
export * from './screen-capabilities'
export * from './sequence-allocator'
export * from './strip-profile'
export * from './time-synchronization'
export * from './topology'
export * from './utf8'
export {
  validateWifiNetworkCredentials,
  type WifiNetworkCredentials,
  type WifiProvisioningErrorName,
  type WifiProvisioningPhase,
  type WifiProvisioningState,
  wifiProvisioningErrorMessage,
} from './wifi-provisioning'
