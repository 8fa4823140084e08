// A group of a controller's lamps while it is made or changed.

import { isFoundBy } from '../../../i18n'
import {
  allGroups,
  allLamps,
  type LampGroup,
  type MultiChannelLamp,
  type MultiChannelPreviewDevice,
} from '../../../state/lamps'

type LampType = MultiChannelLamp['type']

export type GroupDraft = {
  /** Of a new group, too: whatever is tried again is still the same group. */
  id: string
  name: string
  type: LampType
  /** In the order in which they were chosen. */
  memberIds: string[]
  /** As it was when the editor took it over; null for a new one. */
  group: LampGroup | null
}

type Beginning = {
  group: LampGroup | null
  newId: string
  newName: string
  types: readonly LampType[]
  initialType?: LampType
}

export function createGroupDraft({ group, newId, newName, types, initialType }: Beginning): GroupDraft {
  if (group) return { id: group.id, name: group.name, type: group.type, memberIds: group.memberIds, group }
  const isOffered = initialType !== undefined && types.includes(initialType)
  const type = isOffered ? initialType : (types[0] ?? 'light-strip')
  return { id: newId, name: newName, type, memberIds: [], group }
}

/** A group needs two lamps of one type, and the cloud only takes those that it can light. */
export function groupableTypes(device: MultiChannelPreviewDevice, mode: 'cloud' | 'mock'): LampType[] {
  const types = allLamps(device).map(({ type }) => type)
  return [...new Set(types)].filter(
    (type) =>
      (mode === 'cloud' ? type === 'tw' || type === 'rgbtw' : type !== 'other') &&
      types.filter((other) => other === type).length > 1,
  )
}

/** The lamps that fit, and those of them that are chosen: one that has left the controller isn't any more. */
export function groupCandidates(device: MultiChannelPreviewDevice, draft: GroupDraft, search: string) {
  const candidates = allLamps(device).filter(({ type }) => type === draft.type)
  return {
    visible: candidates.filter(({ name }) => isFoundBy(search, name)),
    memberIds: draft.memberIds.filter((memberId) => candidates.some(({ id }) => id === memberId)),
  }
}

/** Where the lamp is a member, apart from the group that is named. */
export const otherGroupOf = (
  device: MultiChannelPreviewDevice,
  lampId: string,
  groupId?: string,
): LampGroup | undefined =>
  allGroups(device).find(({ id, memberIds }) => id !== groupId && memberIds.includes(lampId))
