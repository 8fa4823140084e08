import { type CloudRunItemStatus, summarizeLightGroupRun } from '../../../domain'
import type { HubContext, YardVisit } from '../../hub-context'
import { watchForLateDevices } from '../late-devices'

const pollIntervalMs = 750
const maximumPolls = 20

/**
 * Asks how a scene or light group gets on until none of its devices is under way, for about 15 seconds. What isn't over
 * by then is given as it stands. `readStatus` gives null when the cloud has no news.
 */
export async function followRun<Run extends { items: readonly { status: CloudRunItemStatus }[] }>(
  hub: Pick<HubContext, 'wait' | 'now' | 'inventory'>,
  visit: YardVisit,
  starting: Promise<Run>,
  readStatus: () => Promise<Run | null>,
): Promise<Run> {
  const { wait, now } = hub
  let run = await visit.after(starting).catch((failure) => {
    // It may have begun all the same, or have been changed by somebody else.
    void watchForLateDevices(hub, visit)
    throw failure
  })
  const end = now() + maximumPolls * pollIntervalMs
  for (let polls = 0; polls < maximumPolls && summarizeLightGroupRun(run) === 'pending'; polls++) {
    await visit.after(wait(pollIntervalMs))
    try {
      run = (await readStatus()) ?? run
    } catch {
      // The run goes on without the phone. A dead network may take a minute to say nothing.
      if (now() >= end) break
    }
    visit.confirm()
  }
  if (summarizeLightGroupRun(run) === 'pending') void watchForLateDevices(hub, visit)
  return run
}
