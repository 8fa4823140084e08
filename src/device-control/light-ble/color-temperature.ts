// The colour temperatures that a light strip can show.

import { isNumberWithin, lightKelvinToMireds } from '../../domain'

export const LIGHT_CCT_MIN_KELVIN = 2700
export const LIGHT_CCT_MAX_KELVIN = 6500
/** Mireds fall as the light gets colder. */
export const LIGHT_CCT_MIN_MIREDS = 154
export const LIGHT_CCT_MAX_MIREDS = 370

export type KelvinRange = { minimumKelvin: number; maximumKelvin: number }

export function assertCctKelvin(kelvin: unknown): asserts kelvin is number {
  if (!isNumberWithin(kelvin, LIGHT_CCT_MIN_KELVIN, LIGHT_CCT_MAX_KELVIN)) {
    throw new Error('light_color_temperature_invalid')
  }
}

export function kelvinToMireds(kelvin: unknown): number {
  assertCctKelvin(kelvin)
  return lightKelvinToMireds(kelvin)
}

/** The part of a reported range that the light controls offer; null when there is none. */
export function supportedLightCctRange(range: KelvinRange | null | undefined): KelvinRange | null {
  if (!range || !Number.isFinite(range.minimumKelvin) || !Number.isFinite(range.maximumKelvin)) return null
  const minimumKelvin = Math.max(LIGHT_CCT_MIN_KELVIN, Math.ceil(range.minimumKelvin))
  const maximumKelvin = Math.min(LIGHT_CCT_MAX_KELVIN, Math.floor(range.maximumKelvin))
  return minimumKelvin <= maximumKelvin ? { minimumKelvin, maximumKelvin } : null
}
