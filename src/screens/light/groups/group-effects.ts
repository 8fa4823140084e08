// Which saved effects a group of strips can play. All of it goes over Bluetooth, strip by strip.

import { can, type GroupEffectMember, validateBluetoothStripEffect } from '../../../device-control'
import type { LightGroupMemberResult, YardLightGroup } from '../../../device-hub'
import { type CloudYard, isUnpainted, type StripEffectDesign, type StripEffectRecord } from '../../../domain'
import type { ToastVariant } from '../../../state/toast'

export type GroupMember = GroupEffectMember & { id: string; name: string }

export type EffectTarget = {
  /** Null when the garden has no such group any more. */
  group: Pick<YardLightGroup, 'revision'> | null
  /** Of the group that the caller speaks of; left out where any will do. */
  requiredRevision?: number
  yard: Pick<CloudYard, 'id' | 'role'> | null
  /** In the group's order. */
  members: readonly GroupMember[]
}

/** Whether effects may be made, changed and played for the group. */
export const isOpenToChange = ({ group, requiredRevision, yard }: EffectTarget): boolean =>
  group !== null &&
  (requiredRevision === undefined || group.revision === requiredRevision) &&
  yard !== null &&
  can(yard.role, 'device.control')

export const areAllReady = (members: readonly GroupMember[]): boolean =>
  members.length > 0 && members.every(({ ready }) => ready)

/** The saved effect that the design is, and the group's revision. Throws the code of what keeps the group from it. */
export function playableEffect(
  target: EffectTarget,
  design: StripEffectDesign,
  record: StripEffectRecord | null | undefined,
): { effect: StripEffectRecord; groupRevision: number } {
  const { group, yard, members } = target
  if (!group || !isOpenToChange(target)) throw new Error('forbidden')
  const isSaved = record?.yardId === yard?.id && JSON.stringify(record?.content) === JSON.stringify(design)
  if (!record || !isSaved) throw new Error('effect_revision_conflict')
  if (members.length === 0) throw new Error('light_group_member_required')
  if (isUnpainted(design)) throw new Error('effect_segment_shape')
  for (const { ready, snapshot } of members) {
    if (!ready || !snapshot) throw new Error('ble_connected_session_required')
    validateBluetoothStripEffect(design, snapshot, record)
  }
  return { effect: record, groupRevision: group.revision }
}

/** What keeps the group from playing the effect: too few connections, or a member that can't show it. */
export function effectObstacle(
  members: readonly GroupMember[],
  design: StripEffectDesign,
  record?: StripEffectRecord | null,
): 'connection' | { name: string } | null {
  if (!areAllReady(members)) return 'connection'
  for (const { name, snapshot } of members) {
    if (!snapshot) return 'connection'
    try {
      validateBluetoothStripEffect(design, snapshot, record)
    } catch {
      return { name }
    }
  }
  return null
}

export function effectRunVariant(results: readonly Pick<LightGroupMemberResult, 'status'>[]): ToastVariant {
  const statuses = results.map(({ status }) => status)
  if (statuses.length > 0 && statuses.every((status) => status === 'executed')) return 'success'
  return statuses.includes('ambiguous') ? 'warning' : 'error'
}
