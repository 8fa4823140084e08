// A scheduled look is a colour, a built-in scene or a saved effect. Whoever tries another kind and comes back finds the
// earlier effect again.

import type { ScheduledLightEffect } from '../../../domain'
import { type RgbColor, rgbOfTone } from '../../light-controls/colors'
import type { EditedLightState } from '../editor/contract'
import { type LightCapabilitySet, type ScheduledColorChannel, staticColorEffect } from '../model'

type State = Extract<EditedLightState, { mode: 'explicit' }>
type StaticColorEffect = Extract<ScheduledLightEffect, { kind: 'static-color' }>
type Capabilities = LightCapabilitySet | null

export type LightMode = 'static' | 'effect' | 'library'

/**
 * A state without a brightness counts as 70.
 */
export const brightnessOf = ({ brightness = 70 }: State): number => brightness

/**
 * Defined by exclusion, so an effect of any further kind counts as saved. No effect at all does
 * not.
 */
const isSaved = (effect: ScheduledLightEffect | undefined) =>
  effect !== undefined && effect.kind !== 'static-color' && effect.kind !== 'preset-scene'

export function deviceScenesOf(capabilities: Capabilities): { groupId: number; sceneId: number }[] {
  if (!capabilities?.savedDeviceScenes) return []
  // Keys with a group win over plain ids. Ids alone are put in group 0, so [3, 5] becomes scenes 3
  // and 5 of group 0.
  const { deviceSceneKeys, deviceSceneIds = [] } = capabilities
  return deviceSceneKeys ?? deviceSceneIds.map((sceneId) => ({ groupId: 0, sceneId }))
}

export function lightModes(capabilities: Capabilities, { effect }: State): LightMode[] {
  // The value may be a string, an object or undefined instead of a boolean; it is used for its
  // truth alone.
  const hasSaved =
    capabilities?.cloudSources || capabilities?.defaultRecipe || deviceScenesOf(capabilities).length > 0
  return [
    ...(capabilities?.colorChannels.length ? (['static'] as const) : []),
    ...(capabilities?.supportedSceneIds.length ? (['effect'] as const) : []),
    ...(hasSaved || isSaved(effect) ? (['library'] as const) : []),
  ]
}

/**
 * The mode to open with. An existing colour or saved effect decides by itself; otherwise scenes
 * come before colours, and "library" is what remains.
 */
export function naturalMode(capabilities: Capabilities, { effect }: State): LightMode {
  if (effect?.kind === 'static-color') return 'static'
  if (isSaved(effect)) return 'library'
  if (capabilities?.supportedSceneIds.length) return 'effect'
  return capabilities?.colorChannels.length ? 'static' : 'library'
}

/** With the brightness that is shown, where the light has any. */
export const withEffect = (
  state: State,
  effect: ScheduledLightEffect,
  capabilities: Capabilities,
): State => ({
  ...state,
  ...(capabilities?.brightness && { brightness: brightnessOf(state) }),
  effect,
})

/** Gives the same state while there is nothing of that kind to show. */
export function withMode(state: State, mode: LightMode, capabilities: Capabilities): State {
  const { effect, effectDraft } = state
  // Sets the current effect aside as the draft. Otherwise it adds nothing, and a draft already in
  // the state stays as it was.
  const holding = (isWorthKeeping: boolean) => (isWorthKeeping && effect ? { effectDraft: effect } : {})
  const isStatic = effect?.kind === 'static-color'

  if (mode === 'library') {
    // Only a saved effect in the draft can be shown here. Returning the same object lets callers
    // see that nothing changed.
    if (!effectDraft || !isSaved(effectDraft)) return state
    return { ...withEffect(state, effectDraft, capabilities), ...holding(isStatic) }
  }
  if (mode === 'static') {
    // The current colour comes before the one in the draft. With neither, staticColorEffect gets
    // no colour and uses its own default.
    const earlier = [effect, effectDraft].find((candidate) => candidate?.kind === 'static-color')
    const channels = capabilities?.colorChannels ?? []
    const color = staticColorEffect(channels, earlier?.kind === 'static-color' ? earlier.color : undefined)
    // A scene or saved effect goes into the draft. When a colour is already shown there is nothing
    // to set aside.
    return { ...withEffect(state, color, capabilities), ...holding(!isStatic) }
  }

  const sceneIds = capabilities?.supportedSceneIds ?? []
  const earlier = effectDraft?.kind === 'preset-scene' && sceneIds.includes(effectDraft.sceneId)
  const first: ScheduledLightEffect = { kind: 'preset-scene', sceneId: sceneIds[0] ?? 0 }
  // The current scene stays, then comes the one in the draft if the light still supports it, then
  // the first supported. With 205 in the draft and [200, 205] supported, 205 is chosen over 200.
  const scene = effect?.kind === 'preset-scene' ? effect : earlier ? effectDraft : first
  return { ...withEffect(state, scene, capabilities), ...holding(isStatic) }
}

/** The cloud keeps no more than the tone. */
export function shownRgb({ color: { red, green, blue }, cloudColor }: StaticColorEffect): RgbColor {
  if (!cloudColor) return { red, green, blue }
  const { hueDegrees, saturationPercent } = cloudColor
  // Saturation is a percentage in the cloud form but a fraction here: 40 becomes 0.4.
  return rgbOfTone({ hue: hueDegrees, saturation: saturationPercent / 100 })
}

/** The colour that came from the cloud no longer counts. */
export const withColorLevels = (
  { kind, colorChannelMask, color }: StaticColorEffect,
  levels: Partial<Record<ScheduledColorChannel, number>>,
): StaticColorEffect => ({ kind, colorChannelMask, color: { ...color, ...levels } })
