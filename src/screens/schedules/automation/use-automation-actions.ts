/*
 * Binds what a card can do to the stores, the navigation and the toasts. Opening an editor and
 * switching a linkage pass through ifAllowed, whereas a schedule's switch checks canControl itself
 * in createScheduleSwitches.
 */
import { useState } from 'react'
import type { ScheduleDefinition } from '../../../domain'
import { useCorvaneStore } from '../../../state/account'
import { useErrorFeedback } from '../../../state/error-feedback'
import { useGardenStore } from '../../../state/garden'
import { useSchedulesStore } from '../../../state/schedules'
import { useToast } from '../../../state/toast'
import { useAppNavigation } from '../../navigation'
import { refuseGuest } from '../../refuse-guest'
import { createScheduleSwitches } from './schedule-switches'
import type { useScheduleReads } from './use-schedule-reads'

export type AutomationActions = ReturnType<typeof useAutomationActions>

/** What can be done with a card. Guests are told that they may only look. */
export function useAutomationActions({ watchAgain }: ReturnType<typeof useScheduleReads>) {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const schedules = useSchedulesStore()
  const navigation = useAppNavigation()
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  // Created once per mounted hook, so that presses still waiting for an answer outlive a render.
  // It keeps the watchAgain, notify and reportError of the first render.
  const [switches] = useState(() =>
    createScheduleSwitches({ account, garden, schedules, watchAgain, notify, reportError }),
  )

  function ifAllowed(act: () => void) {
    // Read at the moment of the press, so a change of rights counts without a new render.
    if (garden.getState().canControl) act()
    else refuseGuest(notify)
  }

  return {
    switches,
    openSchedule: ({ id: scheduleId, kind }: ScheduleDefinition) =>
      ifAllowed(() => navigation.navigate('ScheduleEditor', { scheduleId, source: 'automation', kind })),
    openLinkage: (linkageId: string) => ifAllowed(() => navigation.navigate('LinkageEditor', { linkageId })),
    // Goes straight to the garden store; unlike a schedule, a linkage gets no wanted value in
    // between.
    switchLinkage: (linkageId: string, enabled: boolean) =>
      ifAllowed(() => garden.getState().toggleLinkage(linkageId, enabled)),
  }
}
