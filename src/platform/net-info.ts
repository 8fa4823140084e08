import NetInfo from '@react-native-community/netinfo'

let isConfigured = false

/** The library that knows the phone's networks. */
export function netInfo() {
  // Left to itself, it asks a foreign server whether the internet can be reached. With every other call of this it forgets
  // its listeners.
  if (!isConfigured) NetInfo.configure({ shouldFetchWiFiSSID: true, reachabilityShouldRun: () => false })
  isConfigured = true
  return NetInfo
}
