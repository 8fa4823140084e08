import {
  awaited,
  giveWay,
  isDeviceResult,
  isKnownToRun,
  lastDownloadedProgram,
  type TidroProgram,
  type TidroRepository,
  type TidroSessionController,
} from '../../../irrigation'

/**
 * The program that the controller runs: as it tells now, for somebody may have changed it on another phone, else as this
 * phone knows it. Null when there is none. What is news is kept. The question gives way to whatever is pressed, and
 * to all others unless somebody waits for its answer.
 */
export async function learnRunningProgram(
  session: TidroSessionController | null,
  repository: Pick<TidroRepository, 'listConfirmedPrograms' | 'saveRunningProgram'>,
  deviceId: string,
  { isAwaited = false } = {},
): Promise<TidroProgram | null> {
  const told =
    session?.getSnapshot().state === 'ready'
      ? await giveWay(() => readProgram(session, isAwaited))
      : undefined
  const known = async () => lastDownloadedProgram(await repository.listConfirmedPrograms(deviceId))
  if (told === undefined || isKnownToRun(told, await known())) return known()
  await repository.saveRunningProgram(deviceId, told)
  return known()
}

/** Undefined when the controller doesn't tell. */
async function readProgram(
  session: TidroSessionController,
  isAwaited: boolean,
): Promise<TidroProgram | null | undefined> {
  try {
    return await session.readProgram(isAwaited ? awaited : { priority: 'background', interruptible: true })
  } catch (failure) {
    if (isDeviceResult(failure)) return undefined
    throw failure
  }
}
