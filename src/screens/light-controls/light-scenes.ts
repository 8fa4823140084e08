// Which built-in scenes are shown, and under which names.

import type { MessageKey } from '../../i18n'
import { type LightSceneCatalogEntry, lightSceneKeyForId, type Rgbw8Color } from '../../light-protocol'

/**
 * Also the order of the chips. All but 'recommended' and 'all' are compared with a scene's
 * category.
 */
export const lightSceneFilters = ['recommended', 'natural', 'ambient', 'dynamic', 'festival', 'all'] as const

export type LightSceneFilter = (typeof lightSceneFilters)[number]

export function scenesForFilter(
  scenes: readonly LightSceneCatalogEntry[],
  filter: LightSceneFilter,
): readonly LightSceneCatalogEntry[] {
  // Hands back the list itself, not a copy.
  if (filter === 'all') return scenes
  if (filter !== 'recommended') return scenes.filter(({ descriptor }) => descriptor.category === filter)

  const recommended = scenes.filter((scene) => scene.recommended)
  // A list without recommendations would leave the tab empty, so its first six scenes stand in. An
  // empty list stays empty.
  return recommended.length > 0 ? recommended : scenes.slice(0, 6)
}

export const lightSceneNameKey = (sceneId: number) =>
  `lightScenes.${lightSceneKeyForId(sceneId) ?? 'unknown'}` as MessageKey

/** White light makes each channel brighter. */
export function stripeColor({ red, green, blue, white }: Rgbw8Color): string {
  // Red 200 with white 80 would be 280 and stops at 255.
  const [r, g, b] = [red, green, blue].map((channel) => Math.min(255, channel + white))
  return `rgb(${r}, ${g}, ${b})`
}
