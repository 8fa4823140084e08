import type { PhonePosition, Position } from './position'
import { readPositionOnce } from './position-reading'

export type * from './position'

/** A phone that is at the place, whose user allows to know it or not. */
export const createPhonePosition = ({
  position = { longitude: -3.7, latitude: 40.4 },
  isPermitted = true,
  failure = null,
}: {
  position?: Position | null
  isPermitted?: boolean
  failure?: string | null
} = {}): PhonePosition => ({
  requestPermission: async () => isPermitted,
  read: (signal) =>
    readPositionOnce(signal, (onPosition, onFailure) => {
      queueMicrotask(() => {
        if (failure) onFailure(failure)
        else if (position) onPosition(position)
      })
      return () => {}
    }),
})

export const phonePosition = createPhonePosition()
