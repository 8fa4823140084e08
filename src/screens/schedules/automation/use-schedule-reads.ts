import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useCorvaneStore } from '../../../state/account'
import { useControllerSchedulesStore } from '../../../state/controller-schedules'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useGardenStore } from '../../../state/garden'
import { useAskAgain } from '../../ask-again'
import { useStillHere } from '../../still-here'
import { isOver, useVisit } from '../../visit'
import { startWatch } from '../../watch-window'
import { createLightScheduleCopies } from './light-schedule-copies'

const waitingStripsIntervalMs = 5_000

/** Reads all schedules anew on every visit, and watches for a while how the devices take theirs over. */
export function useScheduleReads() {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const controllerSchedules = useControllerSchedulesStore()
  const [copies] = useState(() => createLightScheduleCopies({ account, garden, hub }))
  const keepWatch = useStillHere()
  const readErrors = useStore(
    copies,
    useShallow((state) => state.readErrors),
  )

  // Strips that the phone has only just heard of have schedules too.
  const stripIds = useDevices(({ devices }) =>
    JSON.stringify(devices.flatMap(({ id, kind }) => (kind === 'light-strip' ? [id] : [])).sort()),
  )
  const { signal } = useVisit(stripIds)
  const [isFirstRead, setIsFirstRead] = useState(true)
  const [expiredVisit, setExpiredVisit] = useState<AbortSignal | null>(null)
  const [refreshing, setRefreshing] = useState(false)

  useEffect(() => {
    if (isOver(signal) || !garden.getState().activeYardId) return
    const { refresh, observe } = controllerSchedules.getState()
    // Failures show in the status above the list.
    void Promise.allSettled([copies.renew(() => !isOver(signal)), refresh()]).then(() =>
      setIsFirstRead(false),
    )
    function begin() {
      const end = observe()
      const renewWaiting = () => void copies.renewWaiting(() => !isOver(signal))
      const timer = setInterval(renewWaiting, waitingStripsIntervalMs)
      return () => {
        clearInterval(timer)
        end()
      }
    }
    return startWatch({ signal, begin, onExpired: () => setExpiredVisit(signal) })
  }, [signal, copies, garden, controllerSchedules])

  // The store of the controllers' schedules sees to its own.
  useAskAgain(Object.keys(readErrors).length > 0, () => copies.renewUnread(() => !isOver(signal)))

  async function pull() {
    if (refreshing) return
    setRefreshing(true)
    await Promise.allSettled([account.getState().refresh(), hub.getState().refreshDevices()])
    await Promise.allSettled([copies.renew(() => !isOver(signal)), controllerSchedules.getState().refresh()])
    setRefreshing(false)
  }

  return {
    copies,
    readLight: (lightId: string, synchronize: boolean) => copies.renew(keepWatch(), { lightId, synchronize }),
    readErrors,
    /** Nothing was read yet. */
    isFirstRead,
    observationExpired: expiredVisit === signal,
    refreshing,
    pull,
  }
}
