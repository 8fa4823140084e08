import { isGone } from '../../cloud'
import type { HubContext } from '../hub-context'

/** What somebody else has removed goes from this phone too. */
export const noteLoss =
  ({ inventory }: HubContext) =>
  (failure: unknown): never => {
    if (isGone(failure)) void inventory.refreshAfterChange()
    throw failure
  }
