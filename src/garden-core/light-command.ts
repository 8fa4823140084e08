import type {
  LightStripColor,
  LightStripDirection,
  LightStripRecipe,
  StripCompatibility,
  StripMusicConfig,
  StripSourceEffect,
} from '../domain'

export type GlobalLightColor = Exclude<LightStripColor, { mode: 'xy' }>

export type LightIntent =
  | { operation: 'setPower'; on: boolean }
  /** Percent. */
  | { operation: 'setBrightness'; brightness: number }
  | { operation: 'setGlobalColor'; color: GlobalLightColor }
  | {
      operation: 'paintSegments'
      ranges: { startIndex: number; segmentCount: number; color: LightStripColor }[]
      compatibility?: StripCompatibility
      sourceEffect?: StripSourceEffect
    }
  | ApplyPresetIntent
  | { operation: 'configureMusic'; configuration: StripMusicConfig }
  | {
      operation: 'applyRecipe'
      recipe: LightStripRecipe
      compatibility: StripCompatibility
      sourceEffect?: StripSourceEffect
    }
  | { operation: 'stopColorShow' }

export type ApplyPresetIntent = {
  operation: 'applyPreset'
  key: string
  catalogRevision?: string
  speed: number
  intensity: number
  direction: LightStripDirection
  /** "#rrggbb" */
  customColor?: string | null
  /** Music presets only. */
  sensitivity?: number
}

export type LightCommandRequest = {
  yardId: string
  deviceId: string
  /** Every attempt at the same command carries the same one. */
  requestId: string
  intent: LightIntent
  /** From `deviceWriteEpoch`: once the light was stopped or switched off, older values no longer count. */
  writeEpoch?: string
  /** Whoever makes a stream of values ends it with this. */
  producerSignal?: AbortSignal
}

export type LightCommandProgress = {
  requestId: string
  /** Missing until the cloud has accepted the command. */
  commandExecutionId?: string
  /** "executed" is what the cloud says of the light, "reported" what the light itself shows. */
  state: 'accepted' | 'pending' | 'executed' | 'reported' | 'failed' | 'ambiguous'
  /** The light won't report the new state. */
  stateReadbackSkipped?: true
  /** The light can't be asked for its recipe. */
  readbackUnavailable?: true
}
