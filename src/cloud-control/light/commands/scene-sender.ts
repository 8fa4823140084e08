// A built-in scene is a preset of the cloud's catalog. With colours of the user's own it becomes a recipe.

import type { ChannelColor, CommandParameters } from '../../../device-control'
import {
  type LightStripRecipe,
  type LightStripReferencePreset,
  lightStripAbiRevision,
  lightStripPresetCatalog,
  lightStripReferenceCatalog,
  lightStripReferenceRevision,
  presetParametersForRevision,
  type StripAbiUnit,
  type StripCloudIntent,
  stripRgbColor,
} from '../../../domain'
import { sceneKey } from './scene-key'
import { demand, readControlState, type StripCommandRun, type StripSender, write } from './strip-command'
import { dispatchStrip } from './strip-intent-sender'

/** Null for a scene that the cloud doesn't have. */
export function presetKeyForSceneCommand({
  parameters,
}: {
  parameters: CommandParameters['light.scene.apply']
}): string | null {
  const key = sceneKey(parameters.sceneId)
  // A scene in the app's own catalog may still have no preset in the cloud, so the key is looked
  // up in both. An unknown id and a scene without a preset give the same null.
  return key !== null && lightStripPresetCatalog.has(key) ? key : null
}

/**
 * Takes one of two ways after reading the control state. Without colours it writes a preset
 * itself; with colours it builds a recipe and leaves the remaining checks and the write to
 * dispatchStrip, which reads the state again.
 */
export const applyScene: StripSender<'light.scene.apply' | 'light.scene.parameters.set'> = async (run) => {
  const { light, binding, command } = run
  const unsupported = 'light_cloud_preset_unsupported'
  const key = presetKeyForSceneCommand(command)
  demand(key !== null, unsupported)
  const { presetControl, recipeControl } = await readControlState(light, binding, command)
  // Fails for a missing preset control too, which is why the next line can read availableKeys
  // without a check.
  demand(presetControl?.catalogRevision === lightStripReferenceRevision, unsupported)
  demand(presetControl.availableKeys.includes(key), unsupported)

  // A plain apply has no settings of its own, so it goes out with the preset's defaults.
  const changes: SceneChanges = command.action === 'light.scene.parameters.set' ? command.parameters : {}
  const { colors = [] } = changes
  if (colors.length === 0) {
    // The command's settings are spread last and win. If the preset has speed 35 and the command
    // names 80, then 80 is sent and the intensity stays the preset's.
    const parameters = {
      ...presetParametersForRevision(key, lightStripReferenceRevision),
      ...sceneSettings(changes),
    }
    return write(
      run,
      (strip) =>
        light.applyPreset({ ...strip, key, catalogRevision: lightStripReferenceRevision, parameters }),
      { resultMetadata: { presetKey: key } },
    )
  }

  const preset = lightStripReferenceCatalog.get(key)
  demand(preset !== undefined, unsupported)
  const compatibility = recipeControl?.compatibility ?? null
  // The recipe is bound to the compatibility just reported. If the strip changes before
  // dispatchStrip reads it again, the command is refused.
  demand(compatibility !== null, 'light_cloud_recipe_unavailable')
  const recipe = recoloredRecipe(preset, changes, colors)
  return dispatchStrip(withIntent(run, { operation: 'applyRecipe', recipe, compatibility }))
}

/** Only what the command names. */
function sceneSettings({ speed, intensity, direction }: SceneChanges) {
  // A setting left undefined must not become a key, or it would overwrite the preset's default in
  // the spread above. A speed of 0 is kept.
  return {
    ...(speed !== undefined && { speed }),
    ...(intensity !== undefined && { intensity }),
    ...(direction !== undefined && { direction }),
  }
}

type SceneChanges = Partial<CommandParameters['light.scene.parameters.set']>

function recoloredRecipe(
  preset: LightStripReferencePreset,
  changes: SceneChanges,
  colors: readonly ChannelColor[],
): LightStripRecipe {
  // Settings that the command leaves out come from the preset, and a colour channel left out
  // counts as 0.
  const parameters = {
    payloadVersion: 1,
    effect: preset.effect,
    variant: preset.variant,
    speed: changes.speed ?? preset.speed,
    intensity: changes.intensity ?? preset.intensity,
    direction: changes.direction ?? preset.direction,
    paletteId: 0,
    colors: colors.map(({ red, green, blue }) => stripRgbColor([red ?? 0, green ?? 0, blue ?? 0])),
  } as StripAbiUnit
  return {
    schemaVersion: 1,
    abiRevision: lightStripAbiRevision,
    loopType: 'Loop',
    units: [{ kind: 'builtIn', parameters }],
    target: { scope: 'wholeEndpoint' },
  }
}

/**
 * Binding, options, markDispatched and the operation id stay the same, so the cloud still sees one
 * command of the user.
 */
const withIntent = (
  run: StripCommandRun,
  intent: StripCloudIntent,
): StripCommandRun<'light.strip.execute'> => ({
  ...run,
  command: { ...run.command, action: 'light.strip.execute', parameters: { intent } },
})
