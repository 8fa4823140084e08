import type { ReactNode } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useCorvaneStore } from '../account'
import { useDevicesStore } from '../devices'
import { createStoreContext, useStarted } from '../store-context'
import type { ControllersState } from './contract'
import { controllerIdsOf } from './controller-ids'
import { type ControllersStore, createControllersStore } from './controllers-store'

const controllers = createStoreContext<ControllersState, ControllersStore>(
  'useControllers',
  'ControllerProvider',
)

export function ControllerProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const hub = useDevicesStore()
  const store = useStarted(() => createControllersStore({ account, hub }))
  return controllers.provide(store, children)
}

/** For providers that follow the controllers without drawing anything. */
export const useControllersStore = controllers.useStore

export const useControllers = controllers.useValues

/** The same list as long as the same controllers are there, whatever their order. */
export const useControllerIds = () => useControllers(useShallow(controllerIdsOf))
