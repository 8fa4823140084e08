import NetInfo from '@react-native-community/netinfo'

export type Network = {
  /** Whether the phone has any at all. Nothing is sent to find out. Never fails: one that can't be asked about may be there. */
  isThere(): Promise<boolean>
  /** Tells whenever the phone has one again. Gives the function that ends it. */
  onReturn(listener: () => void): () => void
}

export const network: Network = {
  async isThere() {
    sendNothing()
    return NetInfo.fetch().then(
      ({ isConnected }) => isConnected !== false,
      () => true,
    )
  },
  onReturn(listener) {
    sendNothing()
    let wasThere = true
    return NetInfo.addEventListener(({ isConnected }) => {
      const isThere = isConnected !== false
      if (isThere && !wasThere) listener()
      wasThere = isThere
    })
  },
}

let isConfigured = false

/** Left to itself, the library asks a foreign server whether the internet can be reached. */
function sendNothing() {
  // With every call it forgets its listeners.
  if (!isConfigured) NetInfo.configure({ reachabilityShouldRun: () => false })
  isConfigured = true
}
