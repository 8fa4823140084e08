// What a scheduled transition sets a light strip to.

import type { LightStripPresetParameters } from '../light/presets/preset-catalog'
import { lightStripReferenceRevision } from '../light/revisions'
import {
  hasExactKeys,
  hasOnlyKeys,
  hasOwnKey,
  isNumberWithin,
  isPlainRecord,
  isWholeNumberWithin,
  type PlainRecord,
} from '../plain-values'

/**
 * Validation looks at the types only: the parameters must be a plain record, but their content is
 * not compared with the catalog here.
 */
export type LightPresetSelection = {
  key: string
  catalogRevision: string
  parameters: LightStripPresetParameters
}

export type LightScheduleEffect =
  | { kind: 'app-preset'; selection: LightPresetSelection }
  /** An effect saved in the yard's library. */
  | { kind: 'library-effect'; id: string; revision: number }
  /** A scene read back from the strip through the cloud. */
  | { kind: 'device-scene'; source: { commandExecutionId: string; hash: string } }
  | { kind: 'static-color'; hueDegrees: number; saturationPercent: number }

/**
 * Brightness and effect exist only together with power 'on'; either may be missing, which leaves
 * plain switching.
 */
export type LightScheduleState =
  { power: 'off' } | { power: 'on'; brightness?: number; effect?: LightScheduleEffect }

type LightScheduleStateProblem =
  | 'schedule_state_invalid'
  | 'schedule_power_invalid'
  | 'schedule_brightness_invalid'
  | 'schedule_effect_invalid'
  | 'schedule_preset_invalid'
  | 'schedule_effect_unsupported'
  | 'schedule_source_invalid'
  | 'schedule_color_invalid'

/**
 * Returns the first problem found, or null for a valid state. Power is checked before the keys
 * because the allowed keys depend on it: { power: true, brightness: 0 } is a power problem, not a
 * brightness one.
 */
export function validateScheduleState(value: unknown): LightScheduleStateProblem | null {
  if (!isPlainRecord(value)) return 'schedule_state_invalid'
  if (value.power !== 'on' && value.power !== 'off') return 'schedule_power_invalid'

  const allowedKeys = value.power === 'on' ? ['power', 'brightness', 'effect'] : ['power']
  if (!hasOnlyKeys(value, allowedKeys)) return 'schedule_state_invalid'
  // A key that is present must hold a good value, so a null brightness is refused while a missing
  // one is fine. Fractions pass: 50.5 is valid, 0.5 lies below the range.
  if (hasOwnKey(value, 'brightness') && !isNumberWithin(value.brightness, 1, 100))
    return 'schedule_brightness_invalid'
  return hasOwnKey(value, 'effect') ? effectProblem(value.effect) : null
}

/** Whether the transition sets more than power. */
export function scheduleNeedsScene(state: LightScheduleState): boolean {
  return state.power === 'on' && (state.brightness !== undefined || state.effect !== undefined)
}

function effectProblem(effect: unknown): LightScheduleStateProblem | null {
  if (!isPlainRecord(effect)) return 'schedule_effect_invalid'
  switch (effect.kind) {
    case 'app-preset':
      if (!hasExactKeys(effect, ['kind', 'selection']) || !isPresetSelection(effect.selection)) {
        return 'schedule_preset_invalid'
      }
      // Asked only once the shape is known to be right, since canBeScheduled calls a string method
      // on the key.
      return canBeScheduled(effect.selection) ? null : 'schedule_effect_unsupported'
    case 'library-effect':
      return isLibraryEffect(effect) ? null : 'schedule_source_invalid'
    case 'device-scene':
      return hasExactKeys(effect, ['kind', 'source']) && isSceneSource(effect.source)
        ? null
        : 'schedule_source_invalid'
    // Every other kind lands here, a missing or unknown one too, so isStaticColor must test the
    // kind itself; 'constructor' comes out as a color problem.
    default:
      return isStaticColor(effect) ? null : 'schedule_color_invalid'
  }
}

function isPresetSelection(value: unknown): value is LightPresetSelection {
  return (
    isPlainRecord(value) &&
    hasExactKeys(value, ['key', 'catalogRevision', 'parameters']) &&
    typeof value.key === 'string' &&
    typeof value.catalogRevision === 'string' &&
    isPlainRecord(value.parameters)
  )
}

/** Music needs somebody listening, and only the reference catalog's sunrise runs as a plain effect. */
function canBeScheduled({ key, catalogRevision }: LightPresetSelection): boolean {
  // The revision matters for 'sunrise' alone; other keys pass with any revision unless they begin
  // with 'music_'.
  return !key.startsWith('music_') && (key !== 'sunrise' || catalogRevision === lightStripReferenceRevision)
}

/**
 * An id is 36 hex digits and hyphens in either case, and revisions count from 1.
 */
function isLibraryEffect(effect: PlainRecord): boolean {
  return (
    hasExactKeys(effect, ['kind', 'id', 'revision']) &&
    isTextLike(effect.id, /^[0-9a-f-]{36}$/i) &&
    isWholeNumberWithin(effect.revision, 1, Number.MAX_SAFE_INTEGER)
  )
}

function isSceneSource(source: unknown): boolean {
  return (
    isPlainRecord(source) &&
    hasExactKeys(source, ['commandExecutionId', 'hash']) &&
    isTextLike(source.commandExecutionId, /^[A-Za-z0-9._:-]{1,200}$/) &&
    isTextLike(source.hash, /^[0-9a-f]{64}$/)
  )
}

function isStaticColor(effect: PlainRecord): boolean {
  return (
    hasExactKeys(effect, ['kind', 'hueDegrees', 'saturationPercent']) &&
    effect.kind === 'static-color' &&
    isNumberWithin(effect.hueDegrees, 0, 360) &&
    isNumberWithin(effect.saturationPercent, 0, 100)
  )
}

/**
 * The test finds a form anywhere in the text, so callers must anchor theirs with ^ and $ to cover
 * the whole value.
 */
function isTextLike(value: unknown, form: RegExp): boolean {
  return typeof value === 'string' && form.test(value)
}
