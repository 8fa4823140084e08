import type { Call } from './call'
import type { Handover } from './world'

export const protectionMs = 24 * 3_600_000

/** The garden's latest handover, as long as the previous owner may take it back. */
export function protectedHandover({ world, now }: Call, yardId: string): Handover | null {
  const isOpen = ({ row }: Handover) =>
    row.yard_id === yardId && row.status === 'applied' && now < Date.parse(row.protected_until)
  return world.handovers.find(isOpen) ?? null
}
