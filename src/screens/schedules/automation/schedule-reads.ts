// What the automation tab reads as long as somebody looks at it: all schedules at once, then those of the devices that
// still take theirs over, and again whatever couldn't be read.

import { createStore } from 'zustand'
import type { DeviceHub } from '../../../device-hub'
import { askWhileMissing } from '../../../platform/ask-again'
import type { Readable, WorkspaceAccount } from '../../../state/active-workspace'
import type { ControllerSchedulesState } from '../../../state/controller-schedules'
import type { GardenState } from '../../../state/garden'
import type { LightScheduleCopies } from '../../../state/schedules'
import { startWatch } from '../../watch-window'

type Sources = {
  account: Readable<WorkspaceAccount & { refresh(): Promise<unknown> }>
  garden: Readable<Pick<GardenState, 'activeYardId'>>
  hub: Readable<Pick<DeviceHub, 'refreshDevices' | 'refreshHomeDeviceList'>>
  controllerSchedules: Readable<Pick<ControllerSchedulesState, 'refresh' | 'observe'>>
  schedules: LightScheduleCopies
}

type Visit = { signal: AbortSignal; renew: () => void }

const waitingStripsIntervalMs = 5_000

export function createScheduleReads({ account, garden, hub, controllerSchedules, schedules }: Sources) {
  /** The visit during which nobody waits for the devices any more. */
  const watch = createStore<{ expired: AbortSignal | null }>()(() => ({ expired: null }))
  let visit: Visit | null = null

  /** Failures show in the status above the list. */
  const readAll = (isWanted: () => boolean) =>
    Promise.allSettled([schedules.renew(isWanted), controllerSchedules.getState().refresh()])

  return {
    watch,

    /** Gives the function that ends it. */
    beginVisit(begun: Visit): () => void {
      const { signal } = begun
      visit = begun
      if (signal.aborted || !garden.getState().activeYardId) return () => {}
      const isWanted = () => !signal.aborted
      void readAll(isWanted)
      // Their names stand on the cards, and whoever has plugged a device in again comes back to see it connected.
      void hub.getState().refreshHomeDeviceList()
      const stopWatch = startWatch({
        signal,
        onExpired: () => watch.setState({ expired: signal }),
        begin() {
          const endObservation = controllerSchedules.getState().observe()
          const timer = setInterval(() => void schedules.renewWaiting(isWanted), waitingStripsIntervalMs)
          return () => {
            clearInterval(timer)
            endObservation()
          }
        },
      })
      // The store of the controllers' schedules sees to its own.
      const stopAsking = askWhileMissing(
        schedules,
        ({ readErrors }) => Object.keys(readErrors).length > 0,
        () => schedules.renewUnread(isWanted),
      )
      signal.addEventListener('abort', stopAsking)
      return () => {
        stopWatch()
        stopAsking()
      }
    },

    /** Something was changed that devices have to take over. */
    watchAgain() {
      if (visit && watch.getState().expired === visit.signal) visit.renew()
    },

    /** Also reads the devices anew. */
    async readEverything(isWanted: () => boolean) {
      await Promise.allSettled([account.getState().refresh(), hub.getState().refreshDevices()])
      await readAll(isWanted)
    },
  }
}
