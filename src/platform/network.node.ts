/*
 * Keeps the network's state in memory, so that a test can switch it and have the matching
 * listeners called.
 */
import { callListeners } from './listeners'
import type { Network } from './network'

const listeners = { return: new Set<() => void>(), loss: new Set<() => void>() }
let isThere = true

function on(change: keyof typeof listeners, listener: () => void): () => void {
  listeners[change].add(listener)
  return () => void listeners[change].delete(listener)
}

/** Tests take it away with `change`. */
export const network = {
  isThere: async () => isThere,
  onReturn: (listener) => on('return', listener),
  onLoss: (listener) => on('loss', listener),
  change(isNowThere: boolean) {
    // Repeating the current state calls nobody. The new state is set first, so a listener that
    // asks isThere already gets it.
    const isNews = isNowThere !== isThere
    isThere = isNowThere
    if (isNews) callListeners(listeners[isNowThere ? 'return' : 'loss'])
  },
} satisfies Network & { change(isNowThere: boolean): void }
