import { LIGHT_SCENE_CATALOG, type LightSceneCatalogEntry } from '../../../light-protocol'
import { DAILY_LIGHT_PRESETS, type DailyLightPreset, dailyPresetMatchesReported } from '../daily-presets'
import { isLightOn, type LightDeskState, toldPower } from './light-desk'

/** Null for an effect of the user's own, or a plain colour. */
export const shownScene = ({ selection }: LightDeskState): LightSceneCatalogEntry | null =>
  LIGHT_SCENE_CATALOG.find(({ descriptor }) => descriptor.sceneId === selection.sceneId) ?? null

/** A light doesn't know that it shows a preset: it does as long as it looks like it. */
export function shownDailyPreset(state: LightDeskState): DailyLightPreset | null {
  const { isSelecting, selection, isBrightnessKnown, brightness } = state
  if (isSelecting) return DAILY_LIGHT_PRESETS.find(({ id }) => id === selection.dailyPresetId) ?? null
  const color = isBrightnessKnown ? shownColor(state) : null
  return (
    DAILY_LIGHT_PRESETS.find((preset) => color && dailyPresetMatchesReported(preset, color, brightness)) ??
    null
  )
}

/** What the light is, or will be in a moment. */
export const isShownOn = (state: LightDeskState): boolean => state.light.askedPower ?? isLightOn(state)

/** It's still to become what it's shown as. */
export const isSwitching = (state: LightDeskState): boolean =>
  state.light.askedPower !== null && state.light.askedPower !== toldPower(state)

export const isPowerKnown = (state: LightDeskState): boolean =>
  isShownOn(state) || (state.light.askedPower ?? toldPower(state)) !== null

/** Null while the light is white, plays an effect, or hasn't told. */
export function shownColor({ isColored, isSelecting, selection, basicState, color }: LightDeskState) {
  if (!isColored || selection.sceneId !== null) return null
  return isSelecting || basicState?.mode !== 'recipe' ? color : null
}
