// The app doesn't use this yet.

import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useCorvaneStore } from '../../state/account'
import { useDevicesStore } from '../../state/devices'
import { useGardenStore } from '../../state/garden'
import { useAskAgain } from '../ask-again'
import { isOver, useVisit } from '../visit'
import { createLightScheduleCopies } from './automation/light-schedule-copies'

/** Brings what the phone knows of a strip's schedules in line with the cloud, on every visit. */
export function useStripScheduleReads(lightId: string) {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const [copies] = useState(() => createLightScheduleCopies({ account, garden, hub }))
  const { signal } = useVisit(lightId)
  const read = () => copies.renew(() => !isOver(signal), { lightId })
  // biome-ignore lint/correctness/useExhaustiveDependencies: every visit reads once
  useEffect(() => void read().catch(() => {}), [signal])
  useAskAgain(
    useStore(copies, ({ readErrors }) => lightId in readErrors),
    read,
  )
}
