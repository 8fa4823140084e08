// A controller waters by its own clock, which knows no summer time and starts anew with every battery. So each visit sets
// it right. A clock that is set passes over the starts in between or comes to them again, so a small correction waits until
// both clocks are past them.

import { trueNow } from '../../../platform/clock'
import { wait } from '../../../platform/wait'
import type { TidroProgram } from '../../model/programs/program'
import { nextStartByController } from '../../model/programs/run-preview'
import type { TidroSettings } from '../../model/settings'
import { isCommandTimeout } from '../command-failures'
import type { TidroConnection } from '../connection'
import { giveWay } from '../give-way'
import { readProgram } from './program'
import { knownSettings } from './settings'

/** Less than this isn't worth a correction. */
const toleratedSeconds = 30
/** A little more than a change to summer time and back makes. A clock that is further off waters at a wrong time anyway. */
const smallErrorSeconds = 65 * 60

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
  const hasTimeZone = reported.timezoneOffsetSeconds === secondsEastOfUtc(new Date(trueNow()))
  const isRight = hasTimeZone && Math.abs(error) < toleratedSeconds
  if (isRight || connection.isClockBeingSet) return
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

/** By how many seconds the controller's clock on the wall is ahead; endless when it doesn't tell. */
function clockErrorOf({ deviceTimeSeconds, timezoneOffsetSeconds }: Partial<TidroSettings>): number {
  if (deviceTimeSeconds === undefined || timezoneOffsetSeconds === undefined) return Number.POSITIVE_INFINITY
  return deviceTimeSeconds + timezoneOffsetSeconds - wallMsAt(trueNow()) / 1000
}

/** Ends once no valve is due between what the two clocks show. */
async function passStarts(connection: TidroConnection, error: number): Promise<void> {
  const program = await runningProgram(connection)
  const shown = wallMsAt(trueNow())
  // Clocks are compared in whole seconds.
  const behind = shown + (Math.min(0, error) - 2) * 1000
  const ahead = shown + (Math.max(0, error) + 2) * 1000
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
  const settings = knownSettings(connection)
  return nextStartByController(after, {
    program,
    settings,
    site1IsMaster: settings.site1Mode === 2,
    usesRotationProgram: connection.model.usesRotationProgram,
  })
}

/** After a lost answer it is tried again: a clock can be set twice. */
async function correctClock(connection: TidroConnection, tries = 3): Promise<void> {
  try {
    await syncClock(connection, new Date(trueNow()))
  } catch (failure) {
    if (!isCommandTimeout(failure) || tries <= 1) throw failure
    await correctClock(connection, tries - 1)
  }
}

const epochSecondsOf = (date: Date) => Math.floor(date.getTime() / 1000)

const secondsEastOfUtc = (date: Date) => -date.getTimezoneOffset() * 60

/** What clocks on the wall show, written as if it were UTC. */
const wallMsAt = (moment: number) => moment + secondsEastOfUtc(new Date(moment)) * 1000
