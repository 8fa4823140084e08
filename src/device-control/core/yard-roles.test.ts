/*
 * Checks how the state of an ownership handover decides what may be done with a yard. Each row
 * changes one term of the same handover or the time, and the state, the two protected operations
 * and the right to revoke must then agree with each other.
 */
import { expect, test } from 'vitest'
import {
  canPerformProtectedYardOperation,
  canRevokeOwnershipHandover,
  getOwnershipHandoverState,
  type HandoverTerms,
} from './yard-roles'

const protectedUntil = '2026-05-02T00:00:00Z'
const before = Date.parse('2026-05-01T00:00:00Z')
/**
 * This is the exact end of the protection. The comparison is strict, so at this very millisecond
 * the handover already counts as completed.
 */
const after = Date.parse(protectedUntil)
const handover: HandoverTerms = {
  status: 'applied',
  revokedAt: null,
  protectedUntil,
  fromOwnerId: 'old-owner',
}

// The last row has an end that can't be parsed: Date.parse gives NaN, no time is less than NaN,
// and so the state is completed.
test.each([
  { changes: {}, now: before, state: 'protected', mayTransfer: false, mayRevoke: true },
  { changes: {}, now: after, state: 'completed', mayTransfer: true, mayRevoke: false },
  {
    changes: { status: 'revoked' as const },
    now: before,
    state: 'revoked',
    mayTransfer: true,
    mayRevoke: false,
  },
  {
    changes: { revokedAt: protectedUntil },
    now: before,
    state: 'revoked',
    mayTransfer: true,
    mayRevoke: false,
  },
  { changes: { protectedUntil: '' }, now: before, state: 'completed', mayTransfer: true, mayRevoke: false },
])('a handover with $changes at $now is $state', ({ changes, now, state, mayTransfer, mayRevoke }) => {
  const given = { ...handover, ...changes }
  expect(getOwnershipHandoverState(given, now)).toBe(state)
  expect(canPerformProtectedYardOperation('new-owner', 'yard-transfer', given, now)).toBe(mayTransfer)
  expect(canPerformProtectedYardOperation('new-owner', 'yard-update', given, now)).toBe(true)
  expect(canRevokeOwnershipHandover('old-owner', given, now)).toBe(mayRevoke)
  expect(canRevokeOwnershipHandover('new-owner', given, now)).toBe(false)
})
