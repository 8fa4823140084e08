// One strip colour in two forms: in the gardener's units, as the app and the cloud write it, and in the
// strip's own units, as payloads and fingerprints carry it.

import { hasExactKeys, isNumberWithin, isPlainRecord, isWholeNumberWithin } from '../plain-values'
import {
  lightCodeToHue,
  lightHueToCode,
  lightKelvinToMireds,
  lightLevelToPercent,
  lightPercentToLevel,
} from './level-units'

/**
 * `mode` decides which other members exist. In `xy` the coordinates are whole device codes up to
 * `maxChromaticity`, not fractions from 0 to 1.
 */
export type LightStripColor =
  | HueSaturationColor
  | { mode: 'colorTemperature'; kelvin: number; brightnessPercent: number }
  | { mode: 'xy'; x: number; y: number; brightnessPercent: number }

export type HueSaturationColor = {
  mode: 'hueSaturation'
  hueDegrees: number
  saturationPercent: number
  brightnessPercent: number
}

/** Fingerprints are compared as texts, so the members always stand in this order. */
export type LightStripDeviceColor =
  | { source: 1; hue: number; saturation: number; brightness: number }
  | { source: 2; mireds: number; brightness: number }
  | { source: 3; x: number; y: number; brightness: number }

/** Red, green and blue, each 0 to 255. */
export type Rgb = readonly [red: number, green: number, blue: number]

export const colorModes = ['hueSaturation', 'colorTemperature', 'xy'] as const

export const maxChromaticity = 65_279
/**
 * Applied to the converted value, so it sets a lower limit for kelvin.
 */
export const maxMireds = 65_535

/**
 * Accepts a colour only with exactly the members of its mode, so a `kelvin` left over in a
 * `hueSaturation` colour makes it fail. NaN fails too, because every comparison with it is false.
 */
export function isLightStripColor(value: unknown): value is LightStripColor {
  if (!isPlainRecord(value) || !isNumberWithin(value.brightnessPercent, 0, 100)) return false
  switch (value.mode) {
    case 'hueSaturation':
      // Both ends of the circle pass: 0 and 360 degrees are the same hue but remain different
      // numbers.
      return (
        hasExactKeys(value, ['mode', 'hueDegrees', 'saturationPercent', 'brightnessPercent']) &&
        isNumberWithin(value.hueDegrees, 0, 360) &&
        isNumberWithin(value.saturationPercent, 0, 100)
      )
    case 'colorTemperature':
      // The range check comes first, so the conversion gets a number of at least 1 and can't
      // divide by 0. A mired is a million divided by kelvin: 10 K would be 100,000 and is refused,
      // while 16 K gives 62,500 and passes.
      return (
        hasExactKeys(value, ['mode', 'kelvin', 'brightnessPercent']) &&
        isNumberWithin(value.kelvin, 1, 1_000_000) &&
        lightKelvinToMireds(value.kelvin) <= maxMireds
      )
    case 'xy':
      return (
        hasExactKeys(value, ['mode', 'x', 'y', 'brightnessPercent']) &&
        isWholeNumberWithin(value.x, 0, maxChromaticity) &&
        isWholeNumberWithin(value.y, 0, maxChromaticity)
      )
    default:
      return false
  }
}

/**
 * Rounds to the strip's steps but doesn't check ranges, so unchecked input should pass
 * `isLightStripColor` first. A brightness of 15.748 % becomes level 40.
 */
export function toDeviceColor(color: LightStripColor): LightStripDeviceColor {
  const brightness = lightPercentToLevel(color.brightnessPercent)
  switch (color.mode) {
    case 'hueSaturation':
      return {
        source: 1,
        hue: lightHueToCode(color.hueDegrees),
        saturation: lightPercentToLevel(color.saturationPercent),
        brightness,
      }
    case 'colorTemperature':
      return { source: 2, mireds: lightKelvinToMireds(color.kelvin), brightness }
    case 'xy':
      // These are device codes already and pass unchanged, which is why the guard demands whole
      // numbers.
      return { source: 3, x: color.x, y: color.y, brightness }
  }
}

/** The colour that falls exactly on the strip's steps. */
export function colorFromDeviceSteps(
  hue: number,
  saturation: number,
  brightness: number,
): HueSaturationColor {
  // The results keep their fractions, so that `toDeviceColor` finds the same steps again: level 40
  // becomes 15.748031496062993 % and then 40.
  return {
    mode: 'hueSaturation',
    hueDegrees: lightCodeToHue(hue),
    saturationPercent: lightLevelToPercent(saturation),
    brightnessPercent: lightLevelToPercent(brightness),
  }
}

export function isRgb(value: unknown): value is Rgb {
  // The length is checked as well because `every` is true for an empty array.
  return (
    Array.isArray(value) && value.length === 3 && value.every((part) => isWholeNumberWithin(part, 0, 255))
  )
}

/** Not rounded: the strip's steps are applied only when the colour is sent or compared. */
export function rgbHueAndSaturation(rgb: Rgb) {
  const max = Math.max(...rgb)
  const delta = max - Math.min(...rgb)
  // A `delta` of 0 means grey, white or black, where `rgbHue` would divide by 0; hue 0 stands in.
  return {
    hueDegrees: delta === 0 ? 0 : rgbHue(rgb, max, delta),
    saturationPercent: max === 0 ? 0 : (delta * 100) / max,
  }
}

/**
 * Needs a `delta` above 0. When two channels tie for the maximum, red is tried first, then green.
 */
function rgbHue([red, green, blue]: Rgb, max: number, delta: number): number {
  if (max === red) {
    const hue = 60 * ((green - blue) / delta)
    // More blue than green puts the hue just below 0: 255, 0, 128 gives -30.12, returned as
    // 329.88.
    return hue < 0 ? hue + 360 : hue
  }
  // Green is centred on 2 sixths and blue on 4. For 0, 255, 255 the green branch gives 60 * (1 +
  // 2) = 180.
  return max === green ? 60 * ((blue - red) / delta + 2) : 60 * ((red - green) / delta + 4)
}

/** Saturation and value run from 0 to 1. */
export function hsvToRgb(hueDegrees: number, saturation: number, value: number): Rgb {
  const sector = hueDegrees / 60
  const chroma = value * saturation
  // The middle channel rises and falls between 0 and `chroma` from sector to sector. Hue 30 at
  // full saturation and value has sector 0.5, so `second` is 0.5 and the result is 255, 128, 0.
  const second = chroma * (1 - Math.abs((sector % 2) - 1))
  // `value - chroma` is the share common to all three channels; at saturation 0 it is the whole
  // value, which gives grey.
  const toByte = (channel: number) => Math.round((channel + value - chroma) * 255)
  const [red, green, blue] = sectorChannels(sector, chroma, second)
  return [toByte(red), toByte(green), toByte(blue)]
}

function sectorChannels(sector: number, chroma: number, second: number): Rgb {
  if (sector < 1) return [chroma, second, 0]
  if (sector < 2) return [second, chroma, 0]
  if (sector < 3) return [0, chroma, second]
  if (sector < 4) return [0, second, chroma]
  if (sector < 5) return [second, 0, chroma]
  // Also takes sector 6, so hue 360 gives the same red as hue 0, since `second` is 0 at both.
  return [chroma, 0, second]
}

/**
 * Compares exactly, without rounding to steps: hue 0 and hue 360 count as different, and so do
 * colours that differ only in their last digits.
 */
export const sameSegmentPaintColor = (one: HueSaturationColor, other: HueSaturationColor) =>
  one.hueDegrees === other.hueDegrees &&
  one.saturationPercent === other.saturationPercent &&
  one.brightnessPercent === other.brightnessPercent
