import { createContext, createElement, type ReactNode, useContext, useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useCorvaneStore } from '../account'
import { useToastStore } from '../toast'
import type { GardenState, GardenStore } from './garden-state'
import { createGardenStore } from './garden-store'

const GardenContext = createContext<GardenStore | null>(null)

export function GardenWorkspaceProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const toasts = useToastStore()
  const [store] = useState(() => createGardenStore({ account, toasts }))
  useEffect(() => store.start(), [store])
  return createElement(GardenContext, { value: store }, children)
}

export function useGardenStore(): GardenStore {
  const store = useContext(GardenContext)
  if (!store) throw new Error('useGarden 必须在 GardenWorkspaceProvider 中使用')
  return store
}

/** Redraws the component with every change. One that needs less asks for it: `useGarden((garden) => garden.yards)`. */
export function useGarden(): GardenState
export function useGarden<Picked>(pick: (garden: GardenState) => Picked): Picked
export function useGarden(pick: (garden: GardenState) => unknown = (garden) => garden) {
  return useStore(useGardenStore(), pick)
}

/** Owners and users switch the garden's devices and change what it holds. Guests look, as does whoever has no garden. */
export const useMayControl = (): boolean => useGarden((garden) => garden.canControl)

/** Whether the user may name a device and choose its area: once the cloud keeps that, only the owner may. */
export const useMaySetUp = (isBound: boolean): boolean =>
  useGarden(({ activeYard, canControl }) => (isBound ? activeYard.role === 'owner' : canControl))
