import type { LightGroupIntent } from '../../../cloud'
import {
  type HueSaturationColor,
  lightStripReferenceCatalog,
  lightStripReferenceRevision,
  presetParametersForRevision,
} from '../../../domain/light'
import type { PlainRecord } from '../../../domain/plain-values'
import { type ChannelColor, clamp, hueSaturationAndValue } from './channel-color'
import { sceneKey } from './scene-key'

/** What a light group is to do for the action of a light; null for an action that it doesn't take. */
export function cloudGroupIntentForAction(action: string, parameters: PlainRecord): LightGroupIntent | null {
  switch (action) {
    case 'light.brightness.set':
      return { operation: 'setBrightness', brightness: parameters.brightness as number }
    case 'light.color.setGlobal': {
      const { color, brightnessPercent } = parameters as GlobalColor
      return { operation: 'setGlobalColor', color: cloudHueSaturationColor(color, brightnessPercent) }
    }
    case 'light.scene.apply':
      return presetIntent(parameters.sceneId)
    case 'light.effect.stop':
      return { operation: 'stopColorShow' }
    default:
      return null
  }
}

type GlobalColor = { color: ChannelColor; brightnessPercent?: number | null }

/** All in whole numbers. Without a brightness, the colour's own holds. */
export function cloudHueSaturationColor(
  color: ChannelColor,
  brightnessPercent?: number | null,
): HueSaturationColor {
  const parts = hueSaturationAndValue(color)
  if (!parts) throw new Error('light_cloud_color_temperature_requires_kelvin')
  return {
    mode: 'hueSaturation',
    hueDegrees: Math.round(parts.hueDegrees),
    saturationPercent: Math.round(parts.saturationPercent),
    brightnessPercent: Math.round(clamp(brightnessPercent ?? parts.value * 100, 100)),
  }
}

function presetIntent(sceneId: unknown): LightGroupIntent {
  const key = sceneKey(sceneId)
  if (key === null || !lightStripReferenceCatalog.has(key)) throw new Error('light_cloud_preset_unsupported')
  const { speed, intensity, direction } = presetParametersForRevision(key, lightStripReferenceRevision)
  return {
    operation: 'applyPreset',
    key,
    catalogRevision: lightStripReferenceRevision,
    speed,
    intensity,
    direction,
  }
}
