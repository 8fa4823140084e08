import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useCorvaneStore } from '../account'
import { useControllersStore } from '../controllers'
import type { AppLightGroupDataSource } from './app-light-group'
import type { UnifiedGroupsState } from './contract'
import { createUnifiedGroupsStore, type UnifiedGroupsStore } from './unified-groups-store'

const UnifiedGroupsContext = createContext<UnifiedGroupsStore | null>(null)

type UnifiedGroupsProviderProps = {
  /** Without one there are no groups. */
  dataSource?: AppLightGroupDataSource | null
  children?: ReactNode
}

export function UnifiedGroupsProvider({ dataSource = null, children }: UnifiedGroupsProviderProps) {
  const account = useCorvaneStore()
  const controllers = useControllersStore()
  const [store] = useState(() => createUnifiedGroupsStore({ account, controllers }))
  useEffect(() => store.start(dataSource), [store, dataSource])
  return createElement(UnifiedGroupsContext, { value: store }, children)
}

/** The store itself, for what is built on it. */
export function useUnifiedGroupsStore(): UnifiedGroupsStore {
  const store = useContext(UnifiedGroupsContext)
  if (!store) throw new Error('useUnifiedGroups 必须在 UnifiedGroupsProvider 中使用')
  return store
}

/** Redraws with every change; with `pick` only when the picked value changes. */
export function useUnifiedGroups(): UnifiedGroupsState
export function useUnifiedGroups<Picked>(pick: (groups: UnifiedGroupsState) => Picked): Picked
export function useUnifiedGroups(pick: (groups: UnifiedGroupsState) => unknown = (groups) => groups) {
  return useStore(useUnifiedGroupsStore(), pick)
}
