// The app doesn't use this yet.

import { type ReactNode, useEffect, useState } from 'react'
import { useCorvaneStore } from '../account'
import { useControllersStore } from '../controllers'
import { createStoreContext } from '../store-context'
import type { AppLightGroupDataSource } from './app-light-group'
import type { UnifiedGroupsState } from './contract'
import { createUnifiedGroupsStore, type UnifiedGroupsStore } from './unified-groups-store'

const groups = createStoreContext<UnifiedGroupsState, UnifiedGroupsStore>(
  'useUnifiedGroups',
  'UnifiedGroupsProvider',
)

type UnifiedGroupsProviderProps = {
  /** Without one there are no groups. */
  dataSource?: AppLightGroupDataSource | null
  children?: ReactNode
}

export function UnifiedGroupsProvider({ dataSource = null, children }: UnifiedGroupsProviderProps) {
  const account = useCorvaneStore()
  const controllers = useControllersStore()
  // The initializer runs only at mount, so the groups and open writes in the store outlast
  // renders. Account and controllers are taken from that first render.
  const [store] = useState(() => createUnifiedGroupsStore({ account, controllers }))
  // start returns the function that ends it, which serves as the effect's cleanup: with another
  // data source the old session is stopped before the new one begins, on the same store.
  useEffect(() => store.start(dataSource), [store, dataSource])
  return groups.provide(store, children)
}

/** The store itself, for what is built on it. */
export const useUnifiedGroupsStore = groups.useStore

export const useUnifiedGroups = groups.useValues
