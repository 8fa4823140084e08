import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useCorvaneStore } from '../account'
import { useControllersStore } from '../controllers'
import type { ControllerSchedulesState } from './contract'
import { type ControllerSchedulesStore, createControllerSchedulesStore } from './controller-schedules-store'

const ControllerSchedulesContext = createContext<ControllerSchedulesStore | null>(null)

export function ControllerScheduleProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const controllers = useControllersStore()
  const [store] = useState(() => createControllerSchedulesStore({ account, controllers }))
  useEffect(() => store.start(), [store])
  return createElement(ControllerSchedulesContext, { value: store }, children)
}

/** For providers that follow the schedules without drawing anything. */
export function useControllerSchedulesStore(): ControllerSchedulesStore {
  const store = useContext(ControllerSchedulesContext)
  if (!store) throw new Error('useControllerSchedules 必须在 ControllerScheduleProvider 中使用')
  return store
}

/** Redraws with every change; with `pick` only when the picked value changes. */
export function useControllerSchedules(): ControllerSchedulesState
export function useControllerSchedules<Picked>(pick: (schedules: ControllerSchedulesState) => Picked): Picked
export function useControllerSchedules(
  pick: (schedules: ControllerSchedulesState) => unknown = (schedules) => schedules,
) {
  return useStore(useControllerSchedulesStore(), pick)
}
