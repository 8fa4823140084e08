import { callListeners } from './listeners'
import type { Network } from './network'

const listeners = new Set<() => void>()
let isThere = true

/** Tests take it away with `change`. */
export const network = {
  isThere: async () => isThere,
  onReturn(listener) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  change(isNowThere: boolean) {
    const isBack = isNowThere && !isThere
    isThere = isNowThere
    if (isBack) callListeners(listeners)
  },
} satisfies Network & { change(isNowThere: boolean): void }
