import NetInfo from '@react-native-community/netinfo'

export type Network = {
  /** Whether the phone has any at all. Nothing is sent to find out. */
  isThere(): Promise<boolean>
}

export const network: Network = {
  async isThere() {
    // Left to itself, the library asks a foreign server whether the internet can be reached.
    NetInfo.configure({ reachabilityShouldRun: () => false })
    return (await NetInfo.fetch()).isConnected !== false
  },
}
