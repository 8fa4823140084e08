/*
 * Builds one schedules store on the account, garden, device and controller-schedule stores, and
 * hands it to the components below. The store follows the account from when the provider has
 * mounted until it unmounts.
 */
import type { ReactNode } from 'react'
import { useCorvaneStore } from '../account'
import { useControllerSchedulesStore } from '../controller-schedules'
import { useDevicesStore } from '../devices'
import { useGardenStore } from '../garden'
import { createStoreContext, useStarted } from '../store-context'
import { createSchedulesStore, type SchedulesStore } from './schedules-store'

const schedules = createStoreContext<ReturnType<SchedulesStore['getState']>, SchedulesStore>(
  'useSchedules',
  'ScheduleProvider',
)

export function ScheduleProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const garden = useGardenStore()
  const hub = useDevicesStore()
  const controllerSchedules = useControllerSchedulesStore()
  // Only the first result of this function is kept, so later renders go on with the same store.
  const store = useStarted(() => createSchedulesStore({ account, garden, hub, controllerSchedules }))
  return schedules.provide(store, children)
}

export const useSchedulesStore = schedules.useStore

export const useSchedules = schedules.useValues
