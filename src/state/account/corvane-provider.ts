import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { CorvaneState, CorvaneStore } from './corvane-state'
import { createCorvaneStore } from './corvane-store'

const CorvaneContext = createContext<CorvaneStore | null>(null)

export function CorvaneProvider({ children }: { children?: ReactNode }) {
  const [store] = useState(() => createCorvaneStore())
  useEffect(() => store.start(), [store])
  return createElement(CorvaneContext, { value: store }, children)
}

/** For providers that follow the account without drawing anything. */
export function useCorvaneStore(): CorvaneStore {
  const store = useContext(CorvaneContext)
  if (!store) throw new Error('useCorvane 必须在 CorvaneProvider 中使用')
  return store
}

/** Redraws the component with every change. One that needs less asks for it: `useCorvane((account) => account.areas)`. */
export function useCorvane(): CorvaneState
export function useCorvane<Picked>(pick: (account: CorvaneState) => Picked): Picked
export function useCorvane(pick: (account: CorvaneState) => unknown = (account) => account) {
  return useStore(useCorvaneStore(), pick)
}
