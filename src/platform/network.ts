import NetInfo from '@react-native-community/netinfo'

export type Network = {
  /** Whether the phone has any at all. Nothing is sent to find out. Never fails: one that can't be asked about may be there. */
  isThere(): Promise<boolean>
}

export const network: Network = {
  async isThere() {
    // Left to itself, the library asks a foreign server whether the internet can be reached.
    NetInfo.configure({ reachabilityShouldRun: () => false })
    return NetInfo.fetch().then(
      ({ isConnected }) => isConnected !== false,
      () => true,
    )
  },
}
