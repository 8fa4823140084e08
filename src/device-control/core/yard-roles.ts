// What the members of a yard may do, and what stays protected for a while after the yard got a new owner.

import type { YardRole } from '../../domain'
import { trueNow } from '../../platform/clock'

export const yardRoles = ['owner', 'user', 'guest'] as const satisfies readonly YardRole[]

export type YardPermission =
  | 'yard.read'
  | 'yard.update'
  | 'yard.transfer'
  | 'member.manage'
  | 'device.read'
  | 'device.control'
  | 'content.create'

const rolesWith: Record<YardPermission, readonly YardRole[]> = {
  'yard.read': ['owner', 'user', 'guest'],
  'yard.update': ['owner'],
  'yard.transfer': ['owner'],
  'member.manage': ['owner'],
  'device.read': ['owner', 'user', 'guest'],
  'device.control': ['owner', 'user'],
  'content.create': ['owner', 'user'],
}

export const can = (role: YardRole, permission: YardPermission) => rolesWith[permission].includes(role)

/** What counts of a handover here. */
export type HandoverTerms = {
  status: 'applied' | 'revoked'
  revokedAt: string | null
  /** Until then the previous owner can take the yard back. */
  protectedUntil: string
  fromOwnerId: string
}

type OwnershipHandoverState = 'revoked' | 'protected' | 'completed'

export function getOwnershipHandoverState(
  { status, revokedAt, protectedUntil }: Omit<HandoverTerms, 'fromOwnerId'>,
  now = trueNow(),
): OwnershipHandoverState {
  if (status === 'revoked' || revokedAt) return 'revoked'
  return now < Date.parse(protectedUntil) ? 'protected' : 'completed'
}

/** While a handover can be taken back, the yard may be edited and nothing more, whoever asks. */
export function canPerformProtectedYardOperation(
  _actorId: string,
  operation: string,
  handover: HandoverTerms | null,
  now = trueNow(),
): boolean {
  const isProtected = handover !== null && getOwnershipHandoverState(handover, now) === 'protected'
  return !isProtected || operation === 'yard-update'
}

export function canRevokeOwnershipHandover(
  actorId: string,
  handover: HandoverTerms,
  now = trueNow(),
): boolean {
  return actorId === handover.fromOwnerId && getOwnershipHandoverState(handover, now) === 'protected'
}
