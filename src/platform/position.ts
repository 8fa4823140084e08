import {
  Accuracy,
  getForegroundPermissionsAsync,
  hasServicesEnabledAsync,
  type LocationSubscription,
  requestForegroundPermissionsAsync,
  watchPositionAsync,
} from 'expo-location'
import { whileSystemAsks } from './app-state'
import { askForPermission } from './permissions/permission-line'
import { readPositionOnce } from './position-reading'

/** Degrees. */
export type Position = { longitude: number; latitude: number }

/** Where the phone is. */
export type PhonePosition = {
  /** A coarse position is enough. Asks the user only when neither a coarse nor a fine one is allowed yet. */
  requestPermission(): Promise<boolean>
  /**
   * Reads the position once; aborting stops the reading. Fails with "yard_location_services_disabled",
   * "yard_location_permission_denied", "yard_location_unavailable", or "yard_location_cancelled" when aborted.
   */
  read(signal: AbortSignal): Promise<Position>
}

export const phonePosition: PhonePosition = {
  async requestPermission() {
    const { granted } = await getForegroundPermissionsAsync()
    return granted || (await askForPermission('location', requestForegroundPermissionsAsync)).granted
  },

  async read(signal) {
    if (!(await hasServicesEnabledAsync())) throw new Error('yard_location_services_disabled')
    if (!(await getForegroundPermissionsAsync()).granted) throw new Error('yard_location_permission_denied')
    return readPositionOnce(signal, watch)
  },
}

/** Watches, because only a watch can be ended before its first answer. */
function watch(onPosition: (position: Position) => void, onFailure: (code: string) => void) {
  let hasEnded = false
  let subscription: LocationSubscription | null = null
  // Android may first offer to switch on a better way to locate.
  whileSystemAsks(() =>
    watchPositionAsync(
      { accuracy: Accuracy.Balanced },
      ({ coords }) => onPosition(coords),
      () => onFailure('yard_location_unavailable'),
    ),
  ).then(
    (started) => {
      subscription = started
      if (hasEnded) started.remove()
    },
    () => onFailure('yard_location_unavailable'),
  )
  return () => {
    hasEnded = true
    subscription?.remove()
  }
}
