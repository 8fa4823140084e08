import type { ReactNode } from 'react'
import { SHOW_DEMO_GARDENS } from '../../platform/build-flags'
import { type CorvaneStore, useCorvaneStore } from '../account'
import { createStoreContext, useStarted } from '../store-context'
import { useToastStore } from '../toast'
import { openCloudGardens } from './cloud-gardens'
import { openDemoGardens } from './demo-gardens'
import type { GardenState, GardenStore } from './garden-state'
import { createGardenStore } from './garden-store'

const garden = createStoreContext<GardenState, GardenStore>('useGarden', 'GardenWorkspaceProvider')

export function GardenWorkspaceProvider({ children }: { children?: ReactNode }) {
  const account = useCorvaneStore()
  const toasts = useToastStore()
  const store = useStarted(() => createGardenStore({ account, toasts, openGardens: gardensOf(account) }))
  return garden.provide(store, children)
}

const gardensOf = (account: CorvaneStore) =>
  SHOW_DEMO_GARDENS && account.getState().authStatus === 'unconfigured' ? openDemoGardens : openCloudGardens

export const useGardenStore = garden.useStore

/** Redraws the component with every change. One that needs less asks for it: `useGarden((garden) => garden.yards)`. */
export const useGarden = garden.useValues

/** Owners and users switch the garden's devices and change what it holds. Guests look, as does whoever has no garden. */
export const useMayControl = (): boolean => useGarden((garden) => garden.canControl)

/** Whether the user may name a device and choose its area: once the cloud keeps that, only the owner may. */
export const useMaySetUp = (isBound: boolean): boolean =>
  useGarden(({ activeYard, canControl }) => (isBound ? activeYard.role === 'owner' : canControl))
