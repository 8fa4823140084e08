/*
 * Starts music mode on a strip with a complete configuration, or stops the running effect when
 * music is switched off. Optional parameters get their defaults and colours become RGBW before the
 * session is called, so bad input throws without anything being written.
 */
import { isOneOf } from '../../../domain'
import { RGBW8_BLACK } from '../../../light-protocol'
import type { ChannelColor, LightMusicCommand } from '../../core'
import { toRgbw8 } from '../color-conversions'
import type { LightMusicConfig } from '../session/snapshot'
import type { LightAction } from './light-action'
import { requireColor, requirePercent } from './parameter-checks'

export const configureMusic: LightAction<'light.music.configure'> = async ({
  session,
  deviceId,
  parameters,
  markWriting,
}) => {
  // When music is switched off, the other parameters aren't checked.
  const observation = parameters.enabled
    ? await session.configureMusic(deviceId, musicConfigOf(parameters), markWriting)
    : await session.stopEffect(deviceId, markWriting)
  return { observation }
}

function musicConfigOf({
  sensitivity,
  intensity,
  source,
  effect = 'rhythm',
  colorMode,
  direction = 'outward',
  color,
  colors,
}: LightMusicCommand): LightMusicConfig {
  requirePercent(sensitivity, 'light_music_sensitivity_invalid')
  requirePercent(intensity, 'light_music_intensity_invalid')
  if (!isOneOf(source, ['controller-microphone', 'phone-microphone'])) {
    throw new Error('light_music_source_invalid')
  }
  const singleColor = color ? toRgbw8(requireColor(color)) : null
  const chosenColors = colors ? requireColors(colors) : []
  // A given colorMode wins. Without one, a single colour or a list makes the mode 'manual', and
  // neither makes it 'automatic'.
  const usualColorMode = singleColor || chosenColors.length > 0 ? 'manual' : 'automatic'
  return {
    effect,
    sensitivity,
    intensity,
    colorMode: colorMode ?? usualColorMode,
    direction,
    inputSource: source === 'phone-microphone' ? 'phone' : 'device',
    color: singleColor ?? RGBW8_BLACK,
    colors: chosenColors,
  }
}

function requireColors(colors: readonly ChannelColor[]) {
  // An empty list is an error, whereas a missing one passes as no colours.
  if (colors.length < 1 || colors.length > 8) {
    throw new Error('light_music_color_count_invalid')
  }
  return colors.map((color) => toRgbw8(requireColor(color)))
}
