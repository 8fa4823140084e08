// What a session tells of its strip. Records are replaced, never changed in place, so whoever holds one keeps a
// consistent view.

import type {
  BuiltInRecipe,
  EffectCapabilities,
  LightChannel,
  LightTopology,
  MusicColorMode,
  MusicDirection,
  MusicEffect,
  MusicInputSource,
  OrvoBleVersion,
  ProfileDetail,
  Rgbw8Color,
  StripProfile,
} from '../../../light-protocol'

export type LightStripSessionSnapshot = {
  /** The peripheral id and the connection's generation, joined by a colon. */
  sessionId: string
  negotiatedProtocolVersion: OrvoBleVersion
  firmwareVersion: string
  topology: LightTopology
  /** Derived from the topology alone until the hardware profile is loaded. */
  stripProfile: StripProfile
  capabilities: LightStripCapabilities
  basicState: LightBasicState
  activeLogicalSegments: number
  hardwareProfileLoaded: boolean
  /** A strip doesn't tell over Bluetooth which one it is. */
  hardwareIdentity: null
  identityQuality: 'provisional'
  profileDetail: ProfileDetail | null
  /** Null until a show was started, ended or read, as is the music state. */
  recipeState: LightRecipeState | null
  musicState: LightMusicState | null
}

export type LightStripCapabilities = {
  colorModel: 'rgb'
  /** Bits of `ColorFeature`; never 0. */
  colorFeatureMap: number
  channels: readonly LightChannel[]
  supportedColorFormats: 0
  featureBits: number
  maxSupportedLogicalSegments: number
  effects: EffectCapabilities
}

export type LightBasicState = {
  power: boolean
  /** Percent. */
  brightness: number
  mode: 'off' | 'static' | 'recipe'
  sourceSceneId: number | null
  /** The built-in effect last started, by its code, and its variant. */
  effectId: number | null
  variant: number | null
  stateRevision: number
  /** These four are null until the strip has reported them. Hue and saturation run from 0 to 254. */
  colorMode: 'rgb' | 'cw' | null
  currentHue: number | null
  currentSaturation: number | null
  colorTemperatureMireds: number | null
}

export type LightRecipeState = {
  running: boolean
  /** Strips don't report where in a show they are, nor the scene that it came from. */
  sourceSceneId: null
  currentUnit: null
  currentFrame: null
  /** Null while nothing runs, and for shows that are no built-in recipe. */
  recipe: BuiltInRecipe | null
}

export type LightMusicState = { active: boolean; config: LightMusicConfig }

export type LightMusicConfig = {
  effect: MusicEffect
  /** Percent, as is the intensity. */
  sensitivity: number
  intensity: number
  colorMode: MusicColorMode
  direction: MusicDirection
  /** Whose microphone hears the music. */
  inputSource: MusicInputSource
  colors: readonly Rgbw8Color[]
  /** Counts when there are no colours. */
  color: Rgbw8Color
}
