import type { Network } from './network'

let isThere = true

/** Tests take it away with `change`. */
export const network = {
  isThere: async () => isThere,
  change(isNowThere: boolean) {
    isThere = isNowThere
  },
} satisfies Network & { change(isNowThere: boolean): void }
