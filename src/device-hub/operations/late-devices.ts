import type { HubContext, YardVisit } from '../hub-context'

const pausesMs = [0, 5_000, 10_000, 30_000]

/** A device may do late what the cloud has taken: the garden is read anew a few times. Never fails. */
export async function watchForLateDevices(
  { wait, inventory }: Pick<HubContext, 'wait' | 'inventory'>,
  visit: YardVisit,
) {
  for (const pause of pausesMs) {
    await wait(pause)
    if (!visit.isCurrent()) return
    await inventory.refreshAfterChange()
  }
}
