import { isOneOf, type PlainRecord } from '../../../domain/plain-values'
import {
  type MusicColorMode,
  type MusicDirection,
  type MusicEffect,
  RGBW8_BLACK,
} from '../../../light-protocol'
import { toRgbw8 } from '../color-conversions'
import type { LightMusicConfig } from '../session/snapshot'
import type { LightAction } from './light-action'
import { requireColor, requirePercent } from './parameter-checks'

export const isMusicWanted = ({ enabled }: PlainRecord) => enabled === true

export const configureMusic: LightAction = async ({ session, deviceId, parameters, markWriting }) => {
  const observation = isMusicWanted(parameters)
    ? await session.configureMusic(deviceId, musicConfigOf(parameters), markWriting)
    : await session.stopEffect(deviceId, markWriting)
  return { observation }
}

function musicConfigOf({
  sensitivity,
  intensity,
  source,
  effect,
  colorMode,
  direction,
  color,
  colors,
}: PlainRecord): LightMusicConfig {
  requirePercent(sensitivity, 'light_music_sensitivity_invalid')
  requirePercent(intensity, 'light_music_intensity_invalid')
  if (!isOneOf(source, ['controller-microphone', 'phone-microphone'])) {
    throw new Error('light_music_source_invalid')
  }
  const singleColor = color == null ? null : toRgbw8(requireColor(color))
  const chosenColors = colors == null ? [] : requireColors(colors)
  const usualColorMode = singleColor || chosenColors.length > 0 ? 'manual' : 'automatic'
  return {
    // The session refuses effects that it doesn't know.
    effect: (effect as MusicEffect) ?? 'rhythm',
    sensitivity,
    intensity,
    colorMode: (colorMode as MusicColorMode) ?? usualColorMode,
    direction: (direction as MusicDirection) ?? 'outward',
    inputSource: source === 'phone-microphone' ? 'phone' : 'device',
    color: singleColor ?? RGBW8_BLACK,
    colors: chosenColors,
  }
}

function requireColors(colors: unknown) {
  if (!Array.isArray(colors) || colors.length < 1 || colors.length > 8) {
    throw new Error('light_music_color_count_invalid')
  }
  return colors.map((color) => toRgbw8(requireColor(color)))
}
