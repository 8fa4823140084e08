/*
 * Ties the schedules store to React: the provider builds a store from the account and controllers
 * stores around it and hands it down through a context, from which the exported hooks read.
 */
import type { ReactNode } from 'react'
import { useCorvaneStore } from '../account'
import { useControllersStore } from '../controllers'
import { createStoreContext, useStarted } from '../store-context'
import type { ControllerSchedulesState } from './contract'
import { type ControllerSchedulesStore, createControllerSchedulesStore } from './controller-schedules-store'

const schedules = createStoreContext<ControllerSchedulesState, ControllerSchedulesStore>(
  'useControllerSchedules',
  'ControllerScheduleProvider',
)

export function ControllerScheduleProvider({ children }: { children?: ReactNode }) {
  // Both stores come from providers further out, so this one has to be nested inside them.
  const account = useCorvaneStore()
  const controllers = useControllersStore()
  const store = useStarted(() => createControllerSchedulesStore({ account, controllers }))
  return schedules.provide(store, children)
}

/** For providers that follow the schedules without drawing anything. */
export const useControllerSchedulesStore = schedules.useStore

export const useControllerSchedules = schedules.useValues
