// The app doesn't use this yet.

import { useEffect } from 'react'
import { useSchedules, useSchedulesStore } from '../../state/schedules'
import { useAskAgain } from '../ask-again'
import { isOver, useVisit } from '../visit'

/** Brings what the phone knows of a strip's schedules in line with the cloud, on every visit. */
export function useStripScheduleReads(lightId: string) {
  const schedules = useSchedulesStore()
  const { signal } = useVisit(lightId)
  const read = () => schedules.renew(() => !isOver(signal), { lightId })
  // biome-ignore lint/correctness/useExhaustiveDependencies: every visit reads once
  useEffect(() => void read().catch(() => {}), [signal])
  useAskAgain(
    useSchedules(({ readErrors }) => lightId in readErrors),
    read,
  )
}
