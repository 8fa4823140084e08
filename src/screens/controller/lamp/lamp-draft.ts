// How a lamp is to look once its draft is applied. What nobody has touched follows the lamp.

import { CONTROLLER_PREVIEW_MAX_COLORS } from '../../../domain'
import { type LampColor, type LampPatch, lampColorFromRgb, type MultiChannelLamp } from '../../../state/lamps'
import type { HsvColor, RgbColor } from '../../light-controls/colors'
import { nextUniqueEffectColor } from '../../light-controls/palette/effect-colors'

type RgbEffect = MultiChannelLamp['rgbEffect']

export type LampDraft = {
  values: Pick<LampPatch, 'brightness' | 'temperature' | 'speed'>
  /** Only lamps with colours and white have these. */
  look: Pick<MultiChannelLamp, 'colorMode' | 'rgbEffect' | 'colors'>
}

export const createLampDraft = ({ colorMode, rgbEffect, colors }: MultiChannelLamp): LampDraft => ({
  values: {},
  look: { colorMode, rgbEffect, colors: distinct(colors).slice(0, CONTROLLER_PREVIEW_MAX_COLORS) },
})

/** `hasWhite`: whether the lamp's white can be set. Where it can't, a lamp with colours shows these. */
export function draftedLamp(
  source: MultiChannelLamp,
  { values, look }: LampDraft,
  hasWhite: boolean,
): MultiChannelLamp {
  if (source.type !== 'rgbtw') return { ...source, ...values }
  return { ...source, ...values, ...look, colorMode: hasWhite ? look.colorMode : 'rgb' }
}

/** The whole look of a drafted lamp, to be sent; null where there is none to set. */
export function appearanceOf(lamp: MultiChannelLamp, hasWhite: boolean): LampPatch | null {
  const { type, brightness, temperature, speed, colorMode, rgbEffect, colors } = lamp
  if (type === 'tw') return hasWhite ? { brightness, temperature, speed, on: true } : null
  if (type !== 'rgbtw') return null
  return colorMode === 'cct'
    ? { colorMode, brightness, temperature, speed, on: true }
    : { colorMode, rgbEffect, brightness, speed, colors, on: true }
}

export function colorsForEffect(
  effect: RgbEffect,
  { colors, color }: Pick<MultiChannelLamp, 'colors' | 'color'>,
  chosen: LampColor,
  wheel: HsvColor,
): LampColor[] {
  if (effect === 'static') return [chosen]
  if (effect === 'pulse' || colors.length > 1) return colors
  return [colors[0] ?? color, nextUniqueEffectColor(colors, wheel) ?? lampColorFromRgb(lakeBlue)]
}

/** Where the colour stands in the palette then, and the palette; null when there is no room or no colour. */
export function withColor(
  colors: LampColor[],
  wheel: HsvColor,
  wanted?: RgbColor,
): { colors: LampColor[]; index: number } | null {
  const color = wanted ? lampColorFromRgb(wanted) : nextUniqueEffectColor(colors, wheel)
  if (!color) return null
  const index = colors.findIndex((known) => keyOf(known) === keyOf(color))
  if (index >= 0) return { colors, index }
  if (colors.length >= CONTROLLER_PREVIEW_MAX_COLORS) return null
  return { colors: [...colors, color], index: colors.length }
}

const lakeBlue = { red: 68, green: 167, blue: 209 }

const distinct = (colors: readonly LampColor[]) =>
  colors.filter((color, index) => colors.findIndex((other) => keyOf(other) === keyOf(color)) === index)

const keyOf = ({ hex }: LampColor) => hex.trim().toUpperCase()
