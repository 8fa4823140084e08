// The lamp or group that a screen is about, and what may be done with its lighting.

import type { ControllerLightingTarget } from '../../../domain'
import {
  allGroups,
  allLamps,
  deviceGroupMembers,
  isAway,
  type LampGroup,
  type MultiChannelLamp,
  type MultiChannelLightRouteSource,
} from '../../../state/lamps'

export type LampSubject = {
  /** Null for a single lamp. */
  group: LampGroup | null
  members: MultiChannelLamp[]
  /** How it looks: for a group, as a whole. */
  appearance: MultiChannelLamp
  target: ControllerLightingTarget
  title: string
}

/** Null when the controller has no such lamp or group. */
export function findLampSubject(
  { device, groupAppearanceSource }: MultiChannelLightRouteSource,
  { targetKind, targetId }: { targetKind: 'group' | 'lamp'; targetId: string },
): LampSubject | null {
  if (targetKind === 'lamp') {
    const lamp = allLamps(device).find(({ id }) => id === targetId)
    const target = { kind: 'child', childDeviceId: targetId } as const
    // A single lamp is its own only member and its own appearance, so lampPermissions can use
    // appearance.id as the id of the lamp to control.
    return lamp ? { group: null, members: [lamp], appearance: lamp, target, title: lamp.name } : null
  }
  const group = allGroups(device).find(({ id }) => id === targetId)
  if (!group) return null
  const members = deviceGroupMembers(device, group)
  // The group's own appearance comes first and the first member stands in for it. A group with
  // neither gives null below, just like an unknown id.
  const appearance = groupAppearanceSource?.(targetId) ?? members[0]
  const target = { kind: 'group', groupId: targetId } as const
  return appearance ? { group, members, appearance, target, title: group.name } : null
}

/** Only lamps keep their lighting; strips and switched loads don't. */
export const hasLighting = ({ type }: Pick<MultiChannelLamp, 'type'>): boolean =>
  type === 'tw' || type === 'rgbtw'

type Situation = {
  api: MultiChannelLightRouteSource
  subject: LampSubject
  /** The subject with what its memory knows. */
  shown: MultiChannelLamp
  mayControl: boolean
  isBusy: boolean
}

export function lampPermissions({ api, subject, shown, mayControl, isBusy }: Situation) {
  const { group, appearance } = subject
  const isCloud = api.mode === 'cloud'
  // Only an rgbtw lamp in rgb mode with a running effect counts as moving and needs the 'effect'
  // permission. Anything else, strips included, is asked about as a 'preview'.
  const isMoving = shown.type === 'rgbtw' && shown.colorMode === 'rgb' && shown.rgbEffect !== 'static'
  const can = (action: 'power' | 'effect' | 'preview') =>
    group ? api.canControlGroup(group.id, action) : api.canControlLamp(appearance.id, action)

  const canPlay = can(isMoving ? 'effect' : 'preview')
  // False outside the cloud, so there the panel depends on canPlay alone.
  const canSave =
    isCloud && (group ? api.canSaveGroupLighting(group.id) : api.canSaveLampLighting(appearance.id))
  // Such a group opens the panel even when it may neither save nor play. The separate play and
  // save locks then still hold.
  const isCloudGroup = isCloud && group !== null && hasLighting(shown)
  // In the cloud, a tw lamp without a known temperature range keeps the whole panel locked,
  // whatever else is allowed.
  const lacksWhite = isCloud && shown.type === 'tw' && shown.temperatureRange === undefined
  const isPanelLocked = !mayControl || !(isCloudGroup || canSave || canPlay) || lacksWhite || isBusy
  return {
    canSwitch: mayControl && can('power'),
    isPanelLocked,
    isPlayLocked: isPanelLocked || !canPlay,
    isSaveLocked: isPanelLocked || (isCloud && !canSave),
  }
}

/** Whether the group's lamps differ from how it is shown. Those that are away don't count. */
export const isMixed = ({ members, appearance }: Pick<LampSubject, 'members' | 'appearance'>): boolean =>
  members.length > 1 && members.some((member) => !isAway(member) && differ(member, appearance))

/**
 * Two strips are compared by what drives them: a library effect first, then a scene, then plain
 * colours. Any other pair is compared field by field.
 */
function differ(one: MultiChannelLamp, other: MultiChannelLamp): boolean {
  const areStrips = one.type === 'light-strip' && other.type === 'light-strip'
  const isOther = (names: readonly (keyof MultiChannelLamp)[]) =>
    names.some((name) => one[name] !== other[name])
  if (!areStrips) return isOther(lampLook) || colorsOf(one) !== colorsOf(other)

  if (isOther(['on', 'brightness'])) return true
  const [effect, otherEffect] = [one.stripLibraryEffect, other.stripLibraryEffect]
  // Once either strip has a library effect, only its id and revision count: the same effect at
  // revisions 1 and 2 differs, while different leftover colours don't. If just one strip has an
  // effect, the other's id is undefined, so they differ.
  if (effect || otherEffect) {
    return effect?.id !== otherEffect?.id || effect?.revision !== otherEffect?.revision
  }
  if (one.stripSceneId || other.stripSceneId) return isOther(sceneLook)
  return colorsOf(one) !== colorsOf(other)
}

const sceneLook = ['stripSceneId', 'speed', 'sceneIntensity', 'sceneDirection'] as const

const lampLook = [
  ...sceneLook,
  'on',
  'brightness',
  'temperature',
  'colorMode',
  'rgbEffect',
  'stripFeature',
  'musicActive',
  'musicSensitivity',
] as const

/**
 * Joined into one string because !== on two arrays would compare identity. The same colours in
 * another order count as different.
 */
const colorsOf = ({ colors }: MultiChannelLamp) => colors.map(({ hex }) => hex).join('|')
