// Sends the schedule that is edited. Where the answer gets lost, it may have arrived all the same: that's found out before
// anything else is sent, so that nothing is there twice.

import { createRequestId } from '../../../cloud'
import type { ScheduleAttempt } from '../../../device-hub'
import type { ScheduleDefinition } from '../../../domain'
import type { SchedulesStore } from '../../../state/schedules'
import { isSame } from '../../merge-edits'
import { type ScheduleDraft, scheduleDefinitionFromDraft, scheduleTargetKey } from '../model'

type Sent = { draft: ScheduleDraft; definition: ScheduleDefinition; attempt: ScheduleAttempt }

export function createScheduleDelivery(schedules: Pick<SchedulesStore, 'save' | 'remove' | 'readNewest'>) {
  let unanswered: Sent | null = null

  async function carryOut(sent: Sent): Promise<ScheduleDefinition> {
    try {
      const stored = await schedules.save(sent.definition, sent.attempt)
      unanswered = null
      return stored
    } catch (failure) {
      unanswered = sent.attempt.mayHaveArrived ? sent : null
      throw failure
    }
  }

  /** Null when it never arrived. */
  async function findArrived(sent: Sent): Promise<ScheduleDefinition | null> {
    const { definition } = sent
    if (definition.deliveryBinding) {
      const newest = await schedules.readNewest(definition)
      return newest && isSame(contentOf(newest), contentOf(definition)) ? newest : null
    }
    try {
      return await carryOut(sent)
    } catch (failure) {
      if (unanswered) throw failure
      return null
    }
  }

  return {
    send: (draft: ScheduleDraft, base: ScheduleDefinition | null) =>
      carryOut({
        draft,
        definition: scheduleDefinitionFromDraft(draft, base),
        attempt: { requestId: createRequestId(), mayHaveArrived: false },
      }),

    /** What came of the unanswered one. If the user has chosen another device since, it's taken back. */
    async settle(draft: ScheduleDraft): Promise<{ stored: ScheduleDefinition; isUpToDate: boolean } | null> {
      const sent = unanswered
      if (!sent) return null
      const stored = await findArrived(sent)
      if (stored && scheduleTargetKey(sent.draft.target) !== scheduleTargetKey(draft.target)) {
        // Until it's gone from there, the next press has to come back to it.
        unanswered = sent
        await schedules.remove(stored)
        unanswered = null
        return null
      }
      unanswered = null
      return stored && { stored, isUpToDate: isSame(sent.draft, draft) }
    },
  }
}

const contentOf = ({ name, repeatRule, actions }: ScheduleDefinition) => ({ name, repeatRule, actions })
