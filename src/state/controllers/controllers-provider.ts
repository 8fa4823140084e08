import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useCorvaneStore } from '../account'
import { useDevicesStore } from '../devices'
import type { ControllersState } from './contract'
import { controllerIdsOf } from './controller-ids'
import { type ControllersStore, createControllersStore } from './controllers-store'

const ControllersContext = createContext<ControllersStore | null>(null)

export function ControllerProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const hub = useDevicesStore()
  const [store] = useState(() => createControllersStore({ account, hub }))
  useEffect(() => store.start(), [store])
  return createElement(ControllersContext, { value: store }, children)
}

/** For providers that follow the controllers without drawing anything. */
export function useControllersStore(): ControllersStore {
  const store = useContext(ControllersContext)
  if (!store) throw new Error('useControllers 必须在 ControllerProvider 中使用')
  return store
}

/** Redraws with every change; with `pick` only when the picked value changes. */
export function useControllers(): ControllersState
export function useControllers<Picked>(pick: (controllers: ControllersState) => Picked): Picked
export function useControllers(
  pick: (controllers: ControllersState) => unknown = (controllers) => controllers,
) {
  return useStore(useControllersStore(), pick)
}

/** The same list as long as the same controllers are there, whatever their order. */
export const useControllerIds = () => useControllers(useShallow(controllerIdsOf))
