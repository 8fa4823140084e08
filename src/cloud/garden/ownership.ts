/*
 * Starts, reads and takes back the handover of a yard to a new owner, all through one edge
 * function. The three changes share `handOver`, which needs exactly one row in the answer and maps
 * it. Reading differs, since a yard may have had no handover at all.
 */
import type { PlainRecord } from '../../domain'
import { normalizeEmail } from '../account/auth'
import type { EdgeInvoker } from '../requests/edge'
import { askAsOneOfMany } from '../requests/one-of-many'
import { createRequestId } from '../requests/request-id'
import { exactChoice, optionalText, singleRpcRow, text } from '../requests/rows'

/**
 * Only `member_owner_change` and `revoked` are recognised by name. Any other value, or none, is
 * read as `installer_delivery` and `applied`, so a `pending` handover shows as applied.
 */
export function mapOwnershipHandover(row: PlainRecord) {
  return {
    id: text(row.id),
    yardId: text(row.yard_id),
    kind: exactChoice(row.kind, 'member_owner_change', 'installer_delivery'),
    status: exactChoice(row.status, 'revoked', 'applied'),
    fromOwnerId: text(row.from_owner_id),
    toOwnerId: text(row.to_owner_id),
    yardNameSnapshot: text(row.yard_name_snapshot),
    initiatedAt: text(row.initiated_at),
    protectedUntil: text(row.protected_until),
    revokedAt: optionalText(row.revoked_at),
  }
}

/** One yard going over to a new owner. It can be taken back until `protectedUntil`. */
export type OwnershipHandover = ReturnType<typeof mapOwnershipHandover>

export function createOwnershipApi(invoke: EdgeInvoker) {
  // A change that brings back no row fails in `singleRpcRow`, so callers never get an empty
  // handover.
  const handOver = async (body: PlainRecord) => mapOwnershipHandover(singleRpcRow(await invoke(body)))

  return {
    deliverByEmail: (yardId: string, email: string, requestId = createRequestId()) =>
      handOver({ action: 'deliverByEmail', yardId, email: normalizeEmail(email), requestId }),

    assignExistingMember: (yardId: string, userId: string, requestId = createRequestId()) =>
      handOver({ action: 'assignExistingMember', yardId, userId, requestId }),

    /** The yard's latest handover, if it had one. */
    async getProtectionState(yardId: string): Promise<OwnershipHandover | null> {
      // The request is passed as a function, so it starts only when `askAsOneOfMany` calls it.
      const handover = await askAsOneOfMany(() => invoke({ action: 'getProtectionState', yardId }))
      // Null means that there was no handover. An empty list is truthy, so it goes on to
      // `singleRpcRow` and fails there as a broken answer.
      return handover ? mapOwnershipHandover(singleRpcRow(handover)) : null
    },

    /** `yardNameConfirmation` is the yard's name as the user typed it. */
    revoke: (handoverId: string, yardNameConfirmation: string, requestId = createRequestId()) =>
      handOver({ action: 'revoke', handoverId, yardNameConfirmation, requestId }),
  }
}
