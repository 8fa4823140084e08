import type { TidroConnection } from '../connection'

/** Gives the controller the phone's time and time zone. */
export async function syncClock(connection: TidroConnection, date: Date): Promise<void> {
  const epochSeconds = Math.floor(date.getTime() / 1000)
  const secondsEastOfUtc = -date.getTimezoneOffset() * 60
  const frame = connection.commands.syncClock(epochSeconds, secondsEastOfUtc)
  await connection.run(frame, { priority: 'background' })
}
