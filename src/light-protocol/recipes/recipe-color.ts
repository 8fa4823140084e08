import { lightHueToCode } from '../../domain'
import type { Rgb8Color } from '../light/colors'
import type { RecipeColor } from './recipe-model'

/**
 * The recipe colour of a red, green and blue mix; white is left out. Running scenes are recognised byte for
 * byte, so every step keeps its order: another one could round differently.
 */
export function rgbwToHsb({ red, green, blue }: Rgb8Color): RecipeColor {
  const maximum = Math.max(red, green, blue)
  const spread = maximum - Math.min(red, green, blue)
  return {
    source: 'hsb',
    value1: lightHueToCode(hueDegrees(red, green, blue, maximum, spread)),
    value2: maximum === 0 ? 0 : Math.round((spread * 254) / maximum),
    brightness: Math.round((maximum * 254) / 255),
  }
}

function hueDegrees(red: number, green: number, blue: number, maximum: number, spread: number): number {
  if (spread === 0) return 0
  if (maximum === red) {
    const degrees = 60 * (((green - blue) / spread) % 6)
    return degrees < 0 ? degrees + 360 : degrees
  }
  if (maximum === green) return 60 * ((blue - red) / spread + 2)
  return 60 * ((red - green) / spread + 4)
}
