import { netInfo } from './net-info'

export type Network = {
  /** Whether the phone has any at all. Nothing is sent to find out. Never fails: one that can't be asked about may be there. */
  isThere(): Promise<boolean>
  /** Tells whenever the phone has one again. Gives the function that ends it. */
  onReturn(listener: () => void): () => void
  /** The same for whenever it has lost its last one. */
  onLoss(listener: () => void): () => void
}

export const network: Network = {
  async isThere() {
    return netInfo()
      .fetch()
      .then(
        ({ isConnected }) => isConnected !== false,
        () => true,
      )
  },
  onReturn: (listener) => onChange((isThere) => isThere && listener()),
  onLoss: (listener) => onChange((isThere) => isThere || listener()),
}

function onChange(tell: (isThere: boolean) => void): () => void {
  let wasThere = true
  return netInfo().addEventListener(({ isConnected }) => {
    const isThere = isConnected !== false
    if (isThere !== wasThere) tell(isThere)
    wasThere = isThere
  })
}
