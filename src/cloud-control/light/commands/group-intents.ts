/*
 * Translates an action meant for one light into an intent for a group, by looking up a converter
 * in a table and handing it the parameters. Nothing is sent from here. Null means that groups
 * don't take the action, whereas an error means that they do but the given colour or scene can't
 * be expressed.
 */
import type { LightGroupIntent } from '../../../cloud'
import type { ChannelColor, CommandParameters, StripAction } from '../../../device-control'
import {
  type HueSaturationColor,
  lightStripReferenceCatalog,
  lightStripReferenceRevision,
  presetParametersForRevision,
} from '../../../domain'
import { clamp, hueSaturationAndValue } from './channel-color'
import { sceneKey } from './scene-key'

/** What a light group is to do for the action of a light; null for an action that it doesn't take. */
export const cloudGroupIntentForAction = <Action extends StripAction>(
  action: Action,
  parameters: CommandParameters[Action],
): LightGroupIntent | null => groupIntents[action](parameters)

const untaken = () => null

/**
 * The type demands an entry for every strip action, so a new action must be given a converter or
 * be marked as untaken.
 */
const groupIntents: {
  [Action in StripAction]: (parameters: CommandParameters[Action]) => LightGroupIntent | null
} = {
  // Groups are switched by an operation of their own.
  'light.power.set': untaken,
  'light.brightness.set': ({ brightness }) => ({ operation: 'setBrightness', brightness }),
  'light.color.setGlobal': ({ color, brightnessPercent }) => ({
    operation: 'setGlobalColor',
    color: cloudHueSaturationColor(color, brightnessPercent),
  }),
  'light.color.setTemperature': untaken,
  'light.color.paintSegments': untaken,
  'light.scene.apply': ({ sceneId }) => presetIntent(sceneId),
  'light.scene.parameters.set': untaken,
  'light.effect.stop': () => ({ operation: 'stopColorShow' }),
  'light.music.configure': untaken,
}

/** All in whole numbers. Without a brightness, the colour's own holds. */
export function cloudHueSaturationColor(
  color: ChannelColor,
  brightnessPercent?: number | null,
): HueSaturationColor {
  const parts = hueSaturationAndValue(color)
  // Null here means that a white or yellow channel shines, which hue and saturation can't express.
  if (!parts) throw new Error('light_cloud_color_temperature_requires_kelvin')
  // Red 255 with green 128 gives hue 30, saturation 100 and brightness 100; a given brightness of
  // 40.4 makes the last one 40, and 130 is cut to 100.
  return {
    mode: 'hueSaturation',
    hueDegrees: Math.round(parts.hueDegrees),
    saturationPercent: Math.round(parts.saturationPercent),
    brightnessPercent: Math.round(clamp(brightnessPercent ?? parts.value * 100, 100)),
  }
}

function presetIntent(sceneId: number): LightGroupIntent {
  const key = sceneKey(sceneId)
  // A scene without a key and a key that the catalogue lacks end alike.
  if (key === null || !lightStripReferenceCatalog.has(key)) throw new Error('light_cloud_preset_unsupported')
  // Read for the same revision that the intent names, so the settings and the catalogue belong
  // together.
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
