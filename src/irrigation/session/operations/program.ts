import { isSameProgram, type TidroProgram } from '../../model/programs/program'
import { validateProgramForDownload } from '../../model/programs/program-editing'
import { parseProgramDay, parseProgramResponse } from '../../protocol'
import { isDeviceResult, supportAfterFailure } from '../command-failures'
import type { TidroCommandOptions } from '../command-queue'
import type { TidroConnection } from '../connection'
import { awaited, giveWay } from '../give-way'

/** Null when the controller has no usable program, undefined when it doesn't tell its program. */
export async function readProgram(
  connection: TidroConnection,
  options?: TidroCommandOptions,
): Promise<TidroProgram | null | undefined> {
  const program = await askForProgram(connection, options)
  if (program !== undefined) connection.feed.observe({ category: 'program', quality: 'reported', program })
  return program
}

async function askForProgram(connection: TidroConnection, options?: TidroCommandOptions) {
  const { model, commands } = connection
  if (!model.supportsProgramReadback) {
    connection.learn({ programReadback: false })
    return undefined
  }
  try {
    const answer = await connection.run(commands.requestProgram(), { retryCount: 1, ...options })
    const program = parseProgramResponse(answer, model.channelCount)
    const told = program?.parameters.repeatMode === 2 ? await withDay(connection, program, options) : program
    connection.learn({ programReadback: told === undefined ? null : true })
    connection.program = told
    return told
  } catch (failure) {
    if (isDeviceResult(failure)) connection.learn({ programReadback: false })
    throw failure
  }
}

/** Only intervals are counted from the day on which the controller took its program. */
async function withDay(connection: TidroConnection, program: TidroProgram, options?: TidroCommandOptions) {
  try {
    const day = parseProgramDay(await connection.ask(connection.commands.requestProgramDay(), options))
    return day === null ? program : { ...program, intervalsFrom: day }
  } catch (failure) {
    supportAfterFailure(failure)
    return program
  }
}

/** Gives the program as the controller has it now. */
export async function writeProgram(
  connection: TidroConnection,
  program: TidroProgram,
  site1IsMaster: boolean,
): Promise<TidroProgram> {
  const problem = validateProgramForDownload(program, site1IsMaster)
  if (problem) throw new Error(problem)
  try {
    await connection.run(connection.commands.downloadProgram(program, site1IsMaster))
  } catch (failure) {
    if (!isDeviceResult(failure)) doubtProgram(connection)
    throw failure
  }
  const confirmed = await readBack(connection, program)
  if (confirmed) return confirmed
  connection.program = program
  connection.feed.observe({ category: 'program', quality: 'acknowledged', program })
  return program
}

/** The controller may run the new program or the one before: until it tells, nobody knows of any run. */
function doubtProgram(connection: TidroConnection) {
  connection.program = undefined
  if (connection.model.supportsProgramReadback) connection.learn({ programReadback: null })
  connection.feed.observe({ category: 'program', quality: 'uncertain', program: null })
}

/** Null when the controller doesn't tell. Another program than the written one is a failure, and no news to keep. */
async function readBack(connection: TidroConnection, written: TidroProgram): Promise<TidroProgram | null> {
  try {
    const program = await giveWay(() => askForProgram(connection, awaited))
    if (program === undefined) return null
    if (!program || !isSameProgram(program, written)) throw new Error('program_readback_mismatch')
    connection.feed.observe({ category: 'program', quality: 'reported', program, isOwn: true })
    return program
  } catch (failure) {
    connection.learn({ programReadback: supportAfterFailure(failure) })
    return null
  }
}
