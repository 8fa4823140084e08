// What a group of strips shows as one, as far as its members have told.

import type { LightControlState } from '../../../cloud'
import type { DeviceHub } from '../../../device-hub'
import { lightLevelToPercent } from '../../../domain'
import { builtinSceneIdForRecipe, unifiedLightGroupSceneId } from '../../../light-protocol'

type KnownOfStrips = Pick<DeviceHub, 'getLightSession' | 'deviceStateSnapshots'>

const usualBrightness = 50

/** The mean of those that are known, in percent. The states are the cloud's, in the members' order. */
export function groupBrightness(
  hub: KnownOfStrips,
  memberIds: readonly string[],
  states: readonly (LightControlState | null)[] | null = null,
): number {
  const known = memberIds.flatMap((id, index) => brightnessOf(hub, id, states?.[index]) ?? [])
  if (known.length === 0) return usualBrightness
  return Math.round(known.reduce((sum, brightness) => sum + brightness, 0) / known.length)
}

/** The scene that all members play, or null. */
export const groupSceneId = (hub: KnownOfStrips, memberIds: readonly string[]): number | null =>
  unifiedLightGroupSceneId(memberIds.map((id) => sceneIdOf(hub, id)))

/** A connected strip knows best, then whoever heard of it last. */
function brightnessOf(hub: KnownOfStrips, id: string, state: LightControlState | null = null) {
  const session = hub.getLightSession(id)
  if (session?.snapshot && session.transport.isCurrent()) return session.snapshot.basicState.brightness
  const level = state?.reportedLight?.level
  const heardAt = hub.deviceStateSnapshots[id]?.observation.observedAt ?? 0
  const isOutdated = heardAt > Date.parse(level?.observedAt ?? '')
  if (typeof level?.value === 'number' && !isOutdated) return Math.round(lightLevelToPercent(level.value))
  return observedStrip(hub, id)?.brightness
}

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
