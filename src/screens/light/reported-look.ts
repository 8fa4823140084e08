// How a strip looks, by what the cloud was told.

import type { LightControlState } from '../../cloud'
import { lightLevelToHue, lightLevelToShare, lightMiredsToKelvin, presetKeyOfFingerprint } from '../../domain'
import { LIGHT_SCENE_CATALOG } from '../../light-protocol'
import { type HsvColor, rgbOfTone, rgbToHsv } from '../light-controls/colors'

export type ReportedLook =
  | {
      kind: 'effect'
      /** Null for an effect that is no built-in scene. */
      sceneId: number | null
    }
  | { kind: 'white'; kelvin: number }
  | { kind: 'color'; hsv: HsvColor }

/** Null where the cloud doesn't know. */
export function reportedLook({
  reportedLight,
  colorShow,
  presetReport,
}: LightControlState): ReportedLook | null {
  // What it knows of the colour is from before the effect.
  if (colorShow?.active) return { kind: 'effect', sceneId: sceneIdOf(presetReport?.fingerprint) }
  if (!reportedLight) return null
  const { colorMode, hue, saturation, colorTemperatureMireds } = reportedLight
  if (colorMode.value === 'colorTemperature' && colorTemperatureMireds.value) {
    return { kind: 'white', kelvin: Math.round(lightMiredsToKelvin(colorTemperatureMireds.value)) }
  }
  if (colorMode.value === 'hueSaturation' && hue.value !== null && saturation.value !== null) {
    return { kind: 'color', hsv: toneOf(hue.value, saturation.value) }
  }
  return null
}

/** Takes a strip's levels. */
export const toneOf = (hue: number, saturation: number): HsvColor =>
  rgbToHsv(rgbOfTone({ hue: lightLevelToHue(hue), saturation: lightLevelToShare(saturation) }))

function sceneIdOf(fingerprint: string | null | undefined): number | null {
  const presetKey = fingerprint ? presetKeyOfFingerprint(fingerprint) : null
  return LIGHT_SCENE_CATALOG.find(({ key }) => key === presetKey)?.descriptor.sceneId ?? null
}
