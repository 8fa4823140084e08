import Geolocation from '@react-native-community/geolocation'
import {
  Accuracy,
  getForegroundPermissionsAsync,
  hasServicesEnabledAsync,
  type LocationSubscription,
  requestForegroundPermissionsAsync,
  watchPositionAsync,
} from 'expo-location'
import { askForPermission } from './permissions/permission-line'
import { readPositionOnce, type WatchPosition } from './position-reading'
import { system } from './system'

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

// Watched, because only a watch can be ended before its first answer.
const watch: WatchPosition = (...listeners) =>
  system.platform === 'android' ? watchAndroid(...listeners) : watchIphone(...listeners)

/** Expo would ask Google's services, which many phones lack, above all in China. */
const watchAndroid: WatchPosition = (onPosition, onFailure) => {
  Geolocation.setRNConfiguration({ skipPermissionRequests: true })
  const id = Geolocation.watchPosition(
    ({ coords }) => onPosition(coords),
    () => onFailure('yard_location_unavailable'),
  )
  return () => Geolocation.clearWatch(id)
}

const watchIphone: WatchPosition = (onPosition, onFailure) => {
  let hasEnded = false
  let subscription: LocationSubscription | null = null
  watchPositionAsync(
    { accuracy: Accuracy.Balanced },
    ({ coords }) => onPosition(coords),
    () => onFailure('yard_location_unavailable'),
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
