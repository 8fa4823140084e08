import { isFoundBy, type tx } from '../../i18n'
import type { YardWorkspace } from '../../state/garden'

/** In name, address, time zone, and the word for the user's role. */
export function findYards(yards: readonly YardWorkspace[], search: string, t: typeof tx): YardWorkspace[] {
  return yards.filter(({ name, location, timezone, role }) =>
    [name, location, timezone, t(`roles.${role}`)].some((text) => isFoundBy(search, text)),
  )
}
