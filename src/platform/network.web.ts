import type { Network } from './network'

export const network: Network = { isThere: async () => navigator.onLine }
