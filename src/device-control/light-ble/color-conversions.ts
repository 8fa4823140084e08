// Colours come as 8-bit channels; a strip takes them as hue and saturation, or as a colour temperature.

import {
  hsvToRgb,
  isNumberWithin,
  lightCodeToHue,
  lightHueToLevel,
  lightLevelToShare,
  lightPercentToLevel,
  rgbHueAndSaturation,
} from '../../domain'
import type { RecipeColor, Rgb8Color, Rgbw8Color, SemanticColor16 } from '../../light-protocol'
import type { ChannelColor } from '../core'

export { rgbwToHsb as rgbw8ToRecipeColor } from '../../light-protocol'

/** Also serves to check colours that come from outside. */
export const toDeviceSemanticColor16 = (color: ChannelColor): Required<SemanticColor16> => ({
  red: toChannel16(color.red),
  green: toChannel16(color.green),
  blue: toChannel16(color.blue),
  white: toChannel16(color.white),
  coolWhite: toChannel16(color.coolWhite),
  warmWhite: toChannel16(color.warmWhite),
  yellow: toChannel16(color.yellow),
})

function toChannel16(given: number | null | undefined): number {
  const value = given ?? 0
  if (!isNumberWithin(value, 0, 255)) throw new RangeError('light_color_channel_out_of_range')
  return Math.round(value) * 257
}

export function toRgbw8({ red, green, blue, white }: ChannelColor): Rgbw8Color {
  return { red: red ?? 0, green: green ?? 0, blue: blue ?? 0, white: white ?? 0 }
}

/** Both from 0 to 254. */
export function rgb8ToWholeHsb({ red, green, blue }: Rgb8Color): { hue: number; saturation: number } {
  const { hueDegrees, saturationPercent } = rgbHueAndSaturation([red, green, blue])
  return { hue: lightHueToLevel(hueDegrees), saturation: lightPercentToLevel(saturationPercent) }
}

/** White stands for every colour that isn't given by hue and saturation. */
export function recipeColorToRgbw8({ source, value1, value2, brightness }: RecipeColor): Rgbw8Color {
  if (source !== 'hsb') return { red: 255, green: 255, blue: 255, white: 0 }
  const [red, green, blue] = hsvToRgb(
    lightCodeToHue(value1),
    lightLevelToShare(value2),
    lightLevelToShare(brightness),
  )
  return { red, green, blue, white: 0 }
}
