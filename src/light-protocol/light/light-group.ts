// What a group of lights is and can do as one, although its members report apart and differ.

import { SceneParameterFlags } from '../messages/scene-parameters'
import { type LightSceneCatalogEntry, supportedLightScenes } from '../recipes/scene-catalog'
import type { LightColorModel } from './color-model'
import {
  globalWhiteEmitters,
  localLightCapabilities,
  supportsRgbColor,
  type WhiteEmitterKind,
} from './screen-capabilities'

/** Null while it isn't known. */
export type LightMemberPower = boolean | null
export type LightGroupPower = 'unknown' | 'on' | 'off' | 'mixed'

/** A member as both routes saw it; times are epoch milliseconds. */
export type LightMemberObservations = {
  localPower?: boolean | null
  localObservedAt?: number | null
  localSnapshotUpdatedAt?: number | null
  cloudPower?: boolean | null
  cloudObservedAt?: number | null
  bleReady?: boolean
}

export type LightGroupMember = { capabilities: unknown }

/** The newer report wins; where the times don't tell, the route in use does. */
export function resolveLightGroupMemberPower(member: LightMemberObservations): LightMemberPower {
  const { localPower, cloudPower } = member
  if (typeof localPower !== 'boolean') return typeof cloudPower === 'boolean' ? cloudPower : null
  if (typeof cloudPower !== 'boolean') return localPower

  const localTime = knownTime(member.localObservedAt) ?? knownTime(member.localSnapshotUpdatedAt)
  const cloudTime = knownTime(member.cloudObservedAt)
  if (localTime !== null && cloudTime !== null && localTime !== cloudTime) {
    return localTime > cloudTime ? localPower : cloudPower
  }
  return member.bleReady ? localPower : cloudPower
}

function knownTime(time: number | null | undefined): number | null {
  return typeof time === 'number' && Number.isFinite(time) && time >= 0 ? time : null
}

/** One unknown member makes the whole group unknown. */
export function aggregateLightGroupPower(powers: readonly LightMemberPower[]): LightGroupPower {
  if (powers.length === 0 || !powers.every((power) => typeof power === 'boolean')) return 'unknown'
  if (powers.every((power) => power)) return 'on'
  return powers.some((power) => power) ? 'mixed' : 'off'
}

/** What the group's power button sends; null disables it. */
export function nextLightGroupPower(power: LightGroupPower): boolean | null {
  return power === 'unknown' ? null : power === 'off'
}

const allSceneParameters =
  SceneParameterFlags.speed |
  SceneParameterFlags.intensity |
  SceneParameterFlags.direction |
  SceneParameterFlags.color

/** The scenes that every member has, with the parameters that every member lets change. */
export function commonLightGroupScenes(members: readonly LightGroupMember[]): LightSceneCatalogEntry[] {
  if (members.length === 0) return []
  const capabilities = members.map(localLightCapabilities)
  const sceneBitmap = capabilities.reduce((bits, one) => bits & one.supportedSceneBitmap, -1)
  const parameters = capabilities.reduce((bits, one) => bits & one.sceneParameterFeatures, allSceneParameters)

  return supportedLightScenes(sceneBitmap).map((scene) => {
    const parameterFlags = scene.descriptor.parameterFlags & parameters
    const takesColors = (parameterFlags & SceneParameterFlags.color) !== 0
    const customColorSlots = takesColors ? scene.descriptor.customColorSlots : 0
    return { ...scene, descriptor: { ...scene.descriptor, parameterFlags, customColorSlots } }
  })
}

const whiteEmitters: Record<LightColorModel, readonly WhiteEmitterKind[]> = {
  rgbww: ['warmWhite', 'coolWhite'],
  rgbw: ['white'],
  rgb: [],
}

export function commonLightGroupWhiteEmitters(members: readonly LightGroupMember[]): WhiteEmitterKind[] {
  const [first = [], ...others] = members.map(memberWhiteEmitters)
  return first.filter((kind) => others.every((kinds) => kinds.includes(kind)))
}

function memberWhiteEmitters(member: LightGroupMember): readonly WhiteEmitterKind[] {
  const capabilities = localLightCapabilities(member)
  const emitters = globalWhiteEmitters(capabilities)
  return emitters.length > 0 || capabilities.profileDetail ? emitters : whiteEmitters[capabilities.colorModel]
}

export function lightGroupSupportsRgb(members: readonly LightGroupMember[]): boolean {
  return members.length > 0 && members.every((member) => supportsRgbColor(localLightCapabilities(member)))
}

type SceneIds = readonly (number | null | undefined)[]

/** The scene that all members run, or null. */
export function unifiedLightGroupSceneId(sceneIds: SceneIds): number | null {
  const first = sceneIds[0] ?? 0
  return first > 0 && !lightGroupScenesAreMixed(sceneIds) ? first : null
}

export function lightGroupScenesAreMixed(sceneIds: SceneIds): boolean {
  return sceneIds.some((sceneId) => (sceneId ?? 0) !== (sceneIds[0] ?? 0))
}

/** A ready connection without a usable light session is on its way back. */
export function effectiveLightConnectionState<State extends string>(
  state: State | null,
  usable: boolean,
): State | 'reconnecting' | null {
  return state === 'ready' && !usable ? 'reconnecting' : state
}
