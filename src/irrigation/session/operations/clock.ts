// A controller waters by its own clock, which knows no summer time and starts anew with every battery. So each
// connection sets it right.

import type { TidroSettings } from '../../model/settings'
import { isCommandTimeout } from '../command-failures'
import type { TidroConnection } from '../connection'

/** Gives the controller the phone's time and time zone. */
export async function syncClock(connection: TidroConnection, date: Date): Promise<void> {
  const frame = connection.commands.syncClock(epochSecondsOf(date), secondsEastOfUtc(date))
  await connection.run(frame, { priority: 'background' })
}

/** False also for a controller that doesn't tell the time. */
export const tellsRightTime = (
  { deviceTimeSeconds, timezoneOffsetSeconds }: Partial<TidroSettings>,
  date = new Date(),
): boolean =>
  deviceTimeSeconds !== undefined &&
  Math.abs(deviceTimeSeconds - epochSecondsOf(date)) < 30 &&
  timezoneOffsetSeconds === secondsEastOfUtc(date)

/** Nobody waits for it. After a lost answer it is tried again: a clock can be set twice. */
export async function correctClock(connection: TidroConnection, tries = 3): Promise<void> {
  try {
    await syncClock(connection, new Date())
  } catch (failure) {
    if (isCommandTimeout(failure) && tries > 1) await correctClock(connection, tries - 1)
  }
}

const epochSecondsOf = (date: Date) => Math.floor(date.getTime() / 1000)

const secondsEastOfUtc = (date: Date) => -date.getTimezoneOffset() * 60
