import type { OwnershipHandover } from '../../cloud'
import { trueNow } from '../../platform/clock'

const hourMs = 3_600_000

/** Until the handover can't be undone any more. The garden stays protected until it is read again, so at least one. */
export const protectionHours = ({ protectedUntil }: OwnershipHandover, now = trueNow()): number =>
  Math.max(1, Math.ceil((Date.parse(protectedUntil) - now) / hourMs))
