import type { Network } from './network'

export const network: Network = {
  isThere: async () => navigator.onLine,
  onReturn(listener) {
    addEventListener('online', listener)
    return () => removeEventListener('online', listener)
  },
}
