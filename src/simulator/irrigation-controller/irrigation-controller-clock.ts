// A controller's clock goes on by itself, right or wrong. It knows nothing of summer time: only a phone sets it.

import type { TidroSettings } from '../../irrigation/model/settings'

/** Milliseconds that pass for a controller as they do for everybody, whatever becomes of the phone's clock. */
export const uptime = () => Math.round(performance.now())

export const secondsSince = (moment: number) => Math.floor((uptime() - moment) / 1000)

/** The same settings, with a clock that runs from now on. */
export function withRunningClock(settings: TidroSettings): TidroSettings {
  let { deviceTimeSeconds } = settings
  let setAt = uptime()
  return Object.defineProperty({ ...settings }, 'deviceTimeSeconds', {
    enumerable: true,
    get: () => deviceTimeSeconds + secondsSince(setAt),
    set(seconds: number) {
      deviceTimeSeconds = seconds
      setAt = uptime()
    },
  })
}

/** What the controller takes for the time on the wall, in seconds since its first midnight in 1970. */
export const wallSeconds = ({ deviceTimeSeconds, timezoneOffsetSeconds }: TidroSettings) =>
  deviceTimeSeconds + timezoneOffsetSeconds
