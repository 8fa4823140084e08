// How a provider hands out its store. For each there are three things:
//
//   const garden = createStoreContext<GardenState, GardenStore>('useGarden', 'GardenWorkspaceProvider')
//   garden.provide(store, children)   is what the provider draws
//   garden.useStore()                 the store itself, for what is built on it
//   garden.useValues(pick)            what a component draws: it's redrawn only when the picked value changes

import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { type StoreApi, useStore as useStoreValues } from 'zustand'

export function createStoreContext<Values, Store extends StoreApi<Values>>(
  hookName: string,
  providerName: string,
) {
  const Context = createContext<Store | null>(null)

  // biome-ignore lint/correctness/noComponentHookFactories: Each store has these hooks made once, when its file is loaded.
  function useStore(): Store {
    const store = useContext(Context)
    if (!store) throw new Error(`${hookName} 必须在 ${providerName} 中使用`)
    return store
  }

  function useValues(): Values
  function useValues<Picked>(pick: (values: Values) => Picked): Picked
  // biome-ignore lint/correctness/noComponentHookFactories: The same.
  function useValues(pick: (values: Values) => unknown = (values) => values) {
    return useStoreValues(useStore(), pick)
  }

  const provide = (store: Store, children: ReactNode) => createElement(Context, { value: store }, children)

  return { provide, useStore, useValues }
}

/** A store that works for as long as its provider is there. */
export function useStarted<Store extends { start(): () => void }>(create: () => Store): Store {
  const [store] = useState(create)
  useEffect(() => store.start(), [store])
  return store
}
