// What other screens take from the lights'. Screens themselves are opened by their routes.

export {
  LIGHT_AUTO_CONNECT_FALLBACK_DELAY_MS,
  scheduleAfterInteractions,
  scheduleLightAutoConnect,
} from './auto-connect'
export { BrightnessDraftGuard, submitBrightnessPreservingColor } from './brightness-draft-guard'
export {
  type LightConnection,
  LightConnectionStatus,
  LightConnectionSummary,
  lightConnection,
} from './connection-status'
export { DAILY_LIGHT_PRESETS, type DailyLightPreset, dailyPresetMatchesReported } from './daily-presets'
export { type LightEffectSelection, LightEffectSelectionGuard, noEffect } from './effect-selection-guard'
export {
  DEFAULT_MUSIC_CONFIG,
  type LightMusicCommand,
  type LightMusicConfig,
  musicCommandParameters,
  musicConfigForDevice,
  saveMusicConfig,
} from './music-config'
export type { LightChannelColor } from './segment-colors'
