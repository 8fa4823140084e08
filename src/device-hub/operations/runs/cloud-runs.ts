import { type CloudRunItemStatus, summarizeLightGroupRun } from '../../../domain'
import type { HubContext, YardVisit } from '../../hub-context'

const pollIntervalMs = 750
const maximumPolls = 20

/**
 * Asks how a scene or light group gets on until none of its devices is under way, for about 15 seconds. What isn't over
 * by then is given as it stands. `readStatus` gives null when the cloud has no news.
 */
export async function followRun<Run extends { items: readonly { status: CloudRunItemStatus }[] }>(
  { wait }: Pick<HubContext, 'wait'>,
  visit: YardVisit,
  started: Run,
  readStatus: () => Promise<Run | null>,
): Promise<Run> {
  let run = started
  for (let polls = 0; polls < maximumPolls && summarizeLightGroupRun(run) === 'pending'; polls++) {
    await visit.after(wait(pollIntervalMs))
    run = (await visit.after(readStatus())) ?? run
  }
  return run
}
