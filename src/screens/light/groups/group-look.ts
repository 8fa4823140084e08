// What a group of strips shows as one, as far as its members have told.

import type { DeviceHub } from '../../../device-hub'
import { builtinSceneIdForRecipe, unifiedLightGroupSceneId } from '../../../light-protocol'

type KnownOfStrips = Pick<DeviceHub, 'getLightSession' | 'deviceStateSnapshots'>

const usualBrightness = 50

/** The mean of those that are known, in percent. */
export function groupBrightness(hub: KnownOfStrips, memberIds: readonly string[]): number {
  const known = memberIds.flatMap((id) => brightnessOf(hub, id) ?? [])
  if (known.length === 0) return usualBrightness
  return Math.round(known.reduce((sum, brightness) => sum + brightness, 0) / known.length)
}

/** The scene that all members play, or null. */
export const groupSceneId = (hub: KnownOfStrips, memberIds: readonly string[]): number | null =>
  unifiedLightGroupSceneId(memberIds.map((id) => sceneIdOf(hub, id)))

const brightnessOf = (hub: KnownOfStrips, id: string) =>
  hub.getLightSession(id)?.snapshot?.basicState.brightness ?? observedStrip(hub, id)?.brightness

/** Over Bluetooth a strip doesn't name its scene: its recipe tells. */
function sceneIdOf(hub: KnownOfStrips, id: string) {
  const snapshot = hub.getLightSession(id)?.snapshot
  return snapshot
    ? snapshot.basicState.sourceSceneId || builtinSceneIdForRecipe(snapshot.recipeState?.recipe ?? null)
    : observedStrip(hub, id)?.sceneId
}

function observedStrip({ deviceStateSnapshots }: KnownOfStrips, id: string) {
  const state = deviceStateSnapshots[id]?.observation.state
  return state?.kind === 'light-strip' ? state : null
}
