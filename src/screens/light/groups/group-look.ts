// What a group of strips shows as one, as far as its members have told.

import type { LightControlState } from '../../../cloud'
import type { DeviceHub } from '../../../device-hub'
import { lightLevelToPercent } from '../../../domain'
import { builtinSceneIdForRecipe, type HsvColor, unifiedLightGroupSceneId } from '../../../light-protocol'
import { unlessFuture } from '../../../platform/clock'
import { isSameTone } from '../../light-controls/colors'
import { reportedLook, toneOf } from '../reported-look'

type KnownOfStrips = Pick<DeviceHub, 'getLightSession' | 'deviceStateSnapshots'>

type States = readonly (LightControlState | null)[] | null

/** The mean of those that are known, in percent; null without any. The states are the cloud's, in the members' order. */
export function groupBrightness(
  hub: KnownOfStrips,
  memberIds: readonly string[],
  states: States = null,
): number | null {
  const known = memberIds.flatMap((id, index) => brightnessOf(hub, id, states?.[index]) ?? [])
  if (known.length === 0) return null
  return Math.round(known.reduce((sum, brightness) => sum + brightness, 0) / known.length)
}

/** The scene that all members play, or null. */
export const groupSceneId = (
  hub: KnownOfStrips,
  memberIds: readonly string[],
  states: States = null,
): number | null =>
  unifiedLightGroupSceneId(memberIds.map((id, index) => sceneIdOf(hub, id, states?.[index])))

/** The colour that all members have; null where they differ, play an effect, or haven't told. */
export function groupTone(
  hub: KnownOfStrips,
  memberIds: readonly string[],
  states: States = null,
): HsvColor | null {
  const [first = null, ...others] = memberIds.map((id, index) => toneOfStrip(hub, id, states?.[index]))
  return first && others.every((tone) => tone && isSameTone(tone, first)) ? first : null
}

/** A connected strip knows best, then whoever heard of it last. */
function brightnessOf(hub: KnownOfStrips, id: string, state: LightControlState | null = null) {
  const snapshot = connectedSnapshot(hub, id)
  if (snapshot) return snapshot.basicState.brightness
  const level = state?.reportedLight?.level
  const heardAt = unlessFuture(hub.deviceStateSnapshots[id]?.observation.observedAt) ?? 0
  const isOutdated = heardAt > Date.parse(level?.observedAt ?? '')
  if (typeof level?.value === 'number' && !isOutdated) return Math.round(lightLevelToPercent(level.value))
  return observedStrip(hub, id)?.brightness
}

/** Over Bluetooth a strip doesn't name its scene: its recipe tells. */
function sceneIdOf(hub: KnownOfStrips, id: string, state: LightControlState | null = null) {
  const snapshot = connectedSnapshot(hub, id)
  if (snapshot) {
    return snapshot.basicState.sourceSceneId || builtinSceneIdForRecipe(snapshot.recipeState?.recipe ?? null)
  }
  const look = state && reportedLook(state)
  if (look) return look.kind === 'effect' ? look.sceneId : null
  return observedStrip(hub, id)?.sceneId
}

function toneOfStrip(hub: KnownOfStrips, id: string, state: LightControlState | null = null) {
  const snapshot = connectedSnapshot(hub, id)
  if (!snapshot) {
    const look = state && reportedLook(state)
    return look?.kind === 'color' ? look.hsv : null
  }
  const { mode, colorMode, currentHue, currentSaturation } = snapshot.basicState
  const isColored = mode !== 'recipe' && colorMode === 'rgb'
  return isColored && currentHue !== null && currentSaturation !== null
    ? toneOf(currentHue, currentSaturation)
    : null
}

function connectedSnapshot(hub: KnownOfStrips, id: string) {
  const session = hub.getLightSession(id)
  return session?.transport.isCurrent() ? session.snapshot : null
}

function observedStrip({ deviceStateSnapshots }: KnownOfStrips, id: string) {
  const state = deviceStateSnapshots[id]?.observation.state
  return state?.kind === 'light-strip' ? state : null
}
