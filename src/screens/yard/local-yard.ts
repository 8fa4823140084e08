// The app doesn't use this yet.

// Gardens of a build without a backend.

import { tx } from '../../i18n'
import type { Position } from '../../platform/position'
import { createEmptyYardWorkspace, type YardWorkspace } from '../../state/garden'

type NewYard = { name: string; address: string; timeZone: string; areas: string[]; position: Position }

/**
 * One value of now goes into both the id and the code, so a caller who passes it determines both.
 * The only member is the current account, as owner.
 */
export const createLocalYard = (
  { name, address, timeZone, areas, position }: NewYard,
  now = Date.now(),
): YardWorkspace =>
  createEmptyYardWorkspace({
    id: `yard-${now}`,
    yardCode: generateYardCode(now),
    name: name.trim(),
    location: address.trim(),
    timezone: timeZone,
    countryCode: 'CN',
    ...position,
    role: 'owner',
    areas,
    members: [
      {
        id: 'self',
        name: tx('yards.currentAccount'),
        accountLabel: tx('yards.creator'),
        role: 'owner',
        roleLabel: tx('roles.owner'),
        current: true,
      },
    ],
  })

export function generateYardCode(now = Date.now()): string {
  // Cut from text, not computed, so zeros in front survive: 1700000012345 leaves 00012345 and
  // gives CV-0001-2345.
  const digits = String(now).slice(-8)
  return `CV-${digits.slice(0, 4)}-${digits.slice(4)}`
}
