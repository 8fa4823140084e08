// A light group while it is made or changed: its name and its strips.

import type { CloudScene } from '../../../cloud'
import type { YardLightGroup } from '../../../device-hub'
import { boundCloudDeviceId, type LocalDevice } from '../../../domain'
import { isFoundBy } from '../../../i18n'

export type GroupDraft = {
  /** As it was when the editor took it over; null for a new one. */
  group: YardLightGroup | null
  name: string
  /** In the order in which they were chosen. */
  memberIds: readonly string[]
  isTouched: boolean
}

export const draftOf = (group: YardLightGroup): GroupDraft => ({
  group,
  name: group.name,
  memberIds: group.memberIds,
  isTouched: false,
})

export const newDraft = (name: string): GroupDraft => ({ group: null, name, memberIds: [], isTouched: false })

/**
 * The garden's groups may arrive after the editor was opened. By then the user may have begun another group, which stays
 * another one.
 */
export const awaitsGroup = ({ group, isTouched }: GroupDraft): boolean => group === null && !isTouched

/** A strip that somebody has removed from the garden isn't a member any more. */
export const presentMembers = (
  devices: readonly Pick<LocalDevice, 'id'>[],
  memberIds: readonly string[],
): string[] => memberIds.filter((memberId) => devices.some(({ id }) => id === memberId))

/** They would switch nothing without it. */
export const scenesWithGroup = (scenes: readonly CloudScene[], groupId: string): CloudScene[] =>
  scenes.filter(({ actions }) =>
    actions.some(({ targetKind, deviceId }) => targetKind === 'light-group' && deviceId === groupId),
  )

export type StripCandidate = {
  strip: LocalDevice
  isBound: boolean
  /** Groups live in the cloud, so only strips that it knows can join. Any member can leave. */
  isUnfit: boolean
}

export function stripCandidates(
  devices: readonly LocalDevice[],
  memberIds: readonly string[],
  search: string,
): StripCandidate[] {
  return devices
    .filter(
      ({ kind, displayName, model }) =>
        kind === 'light-strip' && isFoundBy(search, `${displayName} ${model}`),
    )
    .map((strip) => {
      const isBound = boundCloudDeviceId(strip) !== null
      return { strip, isBound, isUnfit: !isBound && !memberIds.includes(strip.id) }
    })
}
