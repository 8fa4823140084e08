import type { OneAction } from '../one-action'
import { useVisit } from '../visit'
import { useVisitAction } from '../visit-action'

/**
 * For a form whose work goes on when its user looks elsewhere: what comes of it then changes nothing here, and the form
 * can be sent again at once.
 */
export const useYardFormScope = (accountId: string | null, yardId?: string): OneAction =>
  useVisitAction(useVisit(accountId, yardId).signal)
