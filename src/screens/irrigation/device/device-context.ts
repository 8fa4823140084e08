import { createContext, useContext } from 'react'
import { type StoreApi, useStore } from 'zustand'
import type { TidroDevice } from './contract'

export type TidroDeviceStore = StoreApi<TidroDevice>

export const TidroDeviceContext = createContext<TidroDeviceStore | null>(null)

/** Redraws only when the picked value changes. */
export function useTidroDevice<Picked>(pick: (device: TidroDevice) => Picked): Picked {
  const store = useContext(TidroDeviceContext)
  if (!store) throw new Error('useTidroDevice 必须在 TidroDeviceProvider 中使用')
  return useStore(store, pick)
}

/** Guests may not even ask a device. */
export const mayReadController = ({ connected, canEdit }: TidroDevice): boolean => connected && canEdit
