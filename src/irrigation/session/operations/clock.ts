// A controller waters by its own clock, which knows no summer time and starts anew with every battery. So each visit sets
// it right. A clock that is set passes over the starts in between or comes to them again, so a small correction waits until
// both clocks are past them.

import { wait } from '../../../platform/wait'
import type { TidroProgram } from '../../model/programs/program'
import { nextRunAfter } from '../../model/programs/run-preview'
import type { TidroSettings } from '../../model/settings'
import { isCommandTimeout } from '../command-failures'
import type { TidroConnection } from '../connection'
import { giveWay } from '../give-way'
import { readProgram } from './program'
import { knownSettings } from './settings'

/** Less than this isn't worth a correction. */
const toleratedSeconds = 30
/** A clock that is further off waters at a wrong time anyway, and so does one that missed a change of the clocks. */
const smallErrorSeconds = 300

/** Gives the controller the phone's time and time zone. */
export async function syncClock(connection: TidroConnection, date: Date): Promise<void> {
  const frame = connection.commands.syncClock(epochSecondsOf(date), secondsEastOfUtc(date))
  await connection.run(frame, { priority: 'background' })
}

/** Nobody waits for it. Takes what the controller has just told of its settings. */
export async function keepClockRight(
  connection: TidroConnection,
  reported: Partial<TidroSettings>,
): Promise<void> {
  const error = clockErrorOf(reported)
  if (Math.abs(error) < toleratedSeconds || connection.isClockBeingSet) return
  connection.isClockBeingSet = true
  try {
    if (Math.abs(error) <= smallErrorSeconds) await passStarts(connection, error)
    await correctClock(connection)
  } catch {
    // The next visit finds it wrong again.
  } finally {
    connection.isClockBeingSet = false
  }
}

/** By how many seconds the controller's clock is ahead; endless when it has another time zone, or doesn't tell. */
function clockErrorOf({ deviceTimeSeconds, timezoneOffsetSeconds }: Partial<TidroSettings>): number {
  const now = new Date()
  const isComparable = deviceTimeSeconds !== undefined && timezoneOffsetSeconds === secondsEastOfUtc(now)
  return isComparable ? deviceTimeSeconds - epochSecondsOf(now) : Number.POSITIVE_INFINITY
}

/** Ends once no valve is due between what the two clocks show. */
async function passStarts(connection: TidroConnection, error: number): Promise<void> {
  const program = await runningProgram(connection)
  // Clocks are compared in whole seconds.
  const behind = Date.now() + (Math.min(0, error) - 2) * 1000
  const ahead = Date.now() + (Math.max(0, error) + 2) * 1000
  const start = program && nextStart(connection, program, behind)
  if (!start || start > ahead) return
  await wait(start - behind)
  await passStarts(connection, error)
}

async function runningProgram(connection: TidroConnection): Promise<TidroProgram | null> {
  if (connection.program === undefined) {
    const read = () => readProgram(connection, { priority: 'background', interruptible: true })
    await giveWay(read).catch(() => {})
  }
  return connection.program === undefined ? (connection.target.knownProgram ?? null) : connection.program
}

/** Whichever days the program has: to wait in vain costs nothing. */
function nextStart(connection: TidroConnection, program: TidroProgram, after: number): number | null {
  const parameters = { ...program.parameters, repeatMode: 1, weekdays: '1111111' } as const
  const settings = knownSettings(connection)
  return nextRunAfter(after, {
    program: { ...program, parameters },
    settings,
    site1IsMaster: settings.site1Mode === 2,
    usesRotationProgram: connection.model.usesRotationProgram,
    dateLimit: 2,
  })
}

/** After a lost answer it is tried again: a clock can be set twice. */
async function correctClock(connection: TidroConnection, tries = 3): Promise<void> {
  try {
    await syncClock(connection, new Date())
  } catch (failure) {
    if (!isCommandTimeout(failure) || tries <= 1) throw failure
    await correctClock(connection, tries - 1)
  }
}

const epochSecondsOf = (date: Date) => Math.floor(date.getTime() / 1000)

const secondsEastOfUtc = (date: Date) => -date.getTimezoneOffset() * 60
