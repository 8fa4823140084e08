/*
 * Ties the reads of createScheduleReads to the visits of a screen. Each new visit signal ends the
 * watch of the visit before and begins another, and pulling reads the account and the devices as
 * well.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import { useCorvaneStore } from '../../../state/account'
import { useControllerSchedulesStore } from '../../../state/controller-schedules'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useGardenStore } from '../../../state/garden'
import { useSchedules, useSchedulesStore } from '../../../state/schedules'
import { usePull } from '../../pull'
import { useStillHere } from '../../still-here'
import { isOver, useVisit } from '../../visit'
import { createScheduleReads } from './schedule-reads'

/** Reads all schedules anew on every visit, and watches for a while how the devices take theirs over. */
export function useScheduleReads() {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const controllerSchedules = useControllerSchedulesStore()
  const schedules = useSchedulesStore()
  // Has to stay the same object across renders, as it remembers the current visit for watchAgain.
  const [reads] = useState(() =>
    createScheduleReads({ account, garden, hub, controllerSchedules, schedules }),
  )
  const keepWatch = useStillHere()
  const { tables, readErrors } = useSchedules()

  // Strips that the phone has only just heard of have schedules too, and schedules carry the names of their strips.
  const strips = useDevices(({ devices }) =>
    JSON.stringify(
      devices
        .flatMap(({ id, kind, displayName }) => (kind === 'light-strip' ? [`${id} ${displayName}`] : []))
        .sort(),
    ),
  )
  // As a sorted string, the strips compare by value: another order changes nothing, a new strip or
  // name does.
  const { signal, renew } = useVisit(strips)
  // Holds the signal of the visit that ran out. It is compared with the current one below, so an
  // earlier visit's expiry doesn't count for this one.
  const expiredVisit = useStore(reads.watch, ({ expired }) => expired)
  const { refreshing, pull } = usePull(() => reads.readEverything(() => !isOver(signal)))

  // Lets the effect call the latest renew without depending on it; a new function alone must not
  // begin another visit.
  const renewVisit = useEffectEvent(renew)
  useEffect(() => reads.beginVisit({ signal, renew: () => renewVisit() }), [signal, reads])

  return {
    watchAgain: reads.watchAgain,
    // Reads the schedules of one light, under a check of its own from keepWatch instead of the
    // visit's signal.
    readLight: (lightId: string, synchronize: boolean) =>
      schedules.renew(keepWatch(), { lightId, synchronize }),
    tables,
    readErrors,
    observationExpired: expiredVisit === signal,
    refreshing,
    pull,
  }
}
