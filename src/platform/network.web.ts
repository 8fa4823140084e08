/*
 * Answers from the browser's online flag and passes its online and offline events on until the
 * subscription is ended.
 */
import type { Network } from './network'

export const network: Network = {
  isThere: async () => navigator.onLine,
  onReturn: (listener) => on('online', listener),
  onLoss: (listener) => on('offline', listener),
}

function on(event: 'online' | 'offline', listener: () => void): () => void {
  addEventListener(event, listener)
  return () => removeEventListener(event, listener)
}
