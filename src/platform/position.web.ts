import type { PhonePosition } from './position'
import { readPositionOnce } from './position-reading'

export type * from './position'

const permissionDenied = 1

export const phonePosition: PhonePosition = {
  // The reading itself asks, once.
  async requestPermission() {
    const permission = await navigator.permissions?.query({ name: 'geolocation' }).catch(() => null)
    return permission?.state !== 'denied'
  },

  read: (signal) =>
    readPositionOnce(signal, (onPosition, onFailure) => {
      const id = navigator.geolocation.watchPosition(
        ({ coords }) => onPosition(coords),
        ({ code }) =>
          onFailure(
            code === permissionDenied ? 'yard_location_permission_denied' : 'yard_location_unavailable',
          ),
      )
      return () => navigator.geolocation.clearWatch(id)
    }),
}
