import type { ReactNode } from 'react'
import { createStoreContext, useStarted } from '../store-context'
import type { CorvaneState, CorvaneStore } from './corvane-state'
import { createCorvaneStore } from './corvane-store'

const account = createStoreContext<CorvaneState, CorvaneStore>('useCorvane', 'CorvaneProvider')

export const CorvaneProvider = ({ children }: { children?: ReactNode }) =>
  account.provide(
    useStarted(() => createCorvaneStore()),
    children,
  )

/** For providers that follow the account without drawing anything. */
export const useCorvaneStore = account.useStore

/** Redraws the component with every change. One that needs less asks for it: `useCorvane((account) => account.areas)`. */
export const useCorvane = account.useValues
