// The app doesn't use this yet.

import { roundWithin } from '../../domain'
import {
  defaultLampColors,
  type LampColor,
  type LampPatch,
  MAX_EFFECT_COLORS,
  type MultiChannelLamp,
  warmWhite,
} from '../lamps'

/** A single colour takes the place of the first one. The brightness is taken as it is. */
export function patchedLamp(lamp: MultiChannelLamp, patch: LampPatch): MultiChannelLamp {
  const colors = effectColors(
    patch.colors ?? (patch.color ? [patch.color, ...lamp.colors.slice(1)] : lamp.colors),
  )
  const strength = (name: 'speed' | 'musicSensitivity') => {
    const value = patch[name]
    return value === undefined ? lamp[name] : roundWithin(value, 1, 100)
  }
  return {
    ...lamp,
    ...patch,
    brightness: patch.brightness ?? lamp.brightness,
    temperature:
      patch.temperature === undefined ? lamp.temperature : roundWithin(patch.temperature, 2700, 5700),
    speed: strength('speed'),
    musicSensitivity: strength('musicSensitivity'),
    colors,
    color: colors[0] ?? warmWhite,
    effect: patch.effect ?? lamp.effect,
  }
}

/** Never empty. */
export function effectColors(colors: readonly LampColor[]): LampColor[] {
  const known = colors.length > 0 ? colors : defaultLampColors
  return known.slice(0, MAX_EFFECT_COLORS).map((color) => ({ ...color, hex: color.hex.toUpperCase() }))
}
