import type { ReactNode } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { ControllerConnection } from '../../cloud-control'
import { useCorvaneStore } from '../account'
import { useDevices, useDevicesStore } from '../devices'
import { createStoreContext, useStarted } from '../store-context'
import type { ControllersState } from './contract'
import { controllerIdsOf } from './controller-ids'
import { oldOutputsAt } from './controller-views'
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

/** What the cloud last told of a controller or a lamp, as long as it can be asked: without a network nobody knows. */
export const useConnectionNow = (told: ControllerConnection = 'unknown'): ControllerConnection =>
  useDevices((hub) => hub.isCloudSilent) ? 'unknown' : told

/** When the outputs of a controller out of reach were as they're shown; null for any other. */
export function useOldOutputsAt(controllerId: string): number | null {
  const isCloudSilent = useDevices((hub) => hub.isCloudSilent)
  return useControllers(({ find, isMutating }) => {
    const controller = isMutating(controllerId) ? null : find(controllerId)
    return controller && oldOutputsAt(controller, isCloudSilent)
  })
}

/** The same list as long as the same controllers are there, whatever their order. */
export const useControllerIds = () => useControllers(useShallow(controllerIdsOf))
