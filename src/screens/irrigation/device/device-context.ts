/*
 * Gives the screens a typed context around one controller's store, and a rule, taken from its
 * values, for who may have the controller read.
 */
import type { StoreApi } from 'zustand'
import { createStoreContext } from '../../../state/store-context'
import type { TidroDevice } from './contract'

export type TidroDeviceStore = StoreApi<TidroDevice>

export const { provide: provideTidroDevice, useValues: useTidroDevice } = createStoreContext<
  TidroDevice,
  TidroDeviceStore
>('useTidroDevice', 'TidroDeviceProvider')

/** Guests may not even ask a device. */
export const mayReadController = ({ connected, canEdit }: TidroDevice): boolean => connected && canEdit
