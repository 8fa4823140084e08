// One command to one light through the cloud, followed until the light shows what it was told.

import {
  CorvaneError,
  isAnsweredWithRefusal,
  isUnsent,
  type LightCommandAccepted,
  type LightCommandStatus,
  type LightControlState,
} from '../../cloud'
import { GardenError, isWholeNumberWithin, lightStripReferenceRevision } from '../../domain'
import type { LightCommandProgress, LightCommandRequest, LightIntent } from '../light-command'
import { demandWanted, type StripCloud } from './garden-cloud'
import { provesIntent } from './light-evidence'
import { writeIntent } from './light-writes'

export type CloudLightOptions = {
  /** How often the command's status is read. */
  attempts?: number
  /** For operations whose contract has no revision of its own. */
  contractRevision?: string
  /** Between two readings; a cancelled signal ends it. */
  wait?: (signal: AbortSignal) => Promise<void>
}

/**
 * The `Record` type makes the compiler demand an entry for each operation of `LightIntent`, so a
 * new one can't be forgotten here.
 */
const lightOperations: Record<LightIntent['operation'], true> = {
  setPower: true,
  setBrightness: true,
  setGlobalColor: true,
  paintSegments: true,
  applyPreset: true,
  configureMusic: true,
  applyRecipe: true,
  stopColorShow: true,
}

export function demandLightOperation({ operation }: LightIntent): void {
  // `hasOwn` ignores inherited names, so an operation called "toString" is refused as well.
  if (!Object.hasOwn(lightOperations, operation)) throw new GardenError('cloud_feature_unavailable')
}

/**
 * Fails with "command_ambiguous" when nobody knows whether the light did it. Such a command is never sent again here.
 */
export async function executeCloudLight(
  light: StripCloud,
  request: LightCommandRequest,
  signal: AbortSignal,
  onProgress: (progress: LightCommandProgress) => void,
  createRequestId: () => string,
  options: CloudLightOptions = {},
): Promise<void> {
  // With the defaults, 20 readings have 19 pauses of 500 ms between them: about 9.5 seconds, plus
  // the time the readings take.
  const { attempts = 20, wait = pause } = options
  const { yardId, deviceId, requestId, intent } = request
  demandLightOperation(intent)
  // Checked before anything is sent. With 0 attempts the loop would be skipped, and a command
  // already sent would end as ambiguous.
  if (!isWholeNumberWithin(attempts, 1, Number.MAX_SAFE_INTEGER)) throw new GardenError('bad_request')

  demandWanted(signal)
  const contractRevision = contractRevisionOf(intent, options)
  // Has to be read before the command goes out: `provesIntent` accepts only reports newer than
  // this one.
  const baseline = await light.getControlState({
    yardId,
    deviceId,
    requestId: createRequestId(),
    ...(contractRevision !== undefined && { contractRevision }),
  })
  // The last check before sending; a signal aborted by now leaves the light untouched.
  demandWanted(signal)

  const { commandExecutionId } = await send(light, baseline, request)
  const isUnreadable = intent.operation === 'applyRecipe' && !baseline.recipeControl?.canReadRecipe
  const report = (state: LightCommandProgress['state']) =>
    onProgress({
      requestId,
      commandExecutionId,
      state,
      ...(isUnreadable && { readbackUnavailable: true }),
      ...(state === 'executed' && baseline.debugMode && { stateReadbackSkipped: true }),
    })
  // Comes before the check of the signal, so the caller learns the `commandExecutionId` even if it
  // has cancelled meanwhile.
  report('accepted')
  demandWanted(signal)

  // For these, success of the command is the end: no report could prove more. `provesIntent`
  // returns false for painted segments, so waiting for it would use up the attempts.
  const isSilent = isUnreadable || intent.operation === 'paintSegments' || baseline.debugMode === true
  let isExecuted = false
  for (let attempt = 1; attempt <= attempts; attempt += 1) {
    let status: LightCommandStatus
    try {
      // The first reading comes at once. `pause` resolves on abort rather than failing, so the
      // check after it is what stops the loop.
      if (attempt > 1) await wait(signal)
      demandWanted(signal)
      status = await readStatus(light, commandExecutionId, createRequestId())
      demandWanted(signal)
      demandSuccessPossible(status)
    } catch (error) {
      // What the light has done stays done, whether or not it can still be watched.
      if (isExecuted) return
      throw error
    }

    if (status.status !== 'succeeded') {
      if (isExecuted) return
      report('pending')
      continue
    }
    // From here on nothing makes the call fail. Later readings only look for evidence, and
    // "executed" is reported again with each one that succeeded.
    isExecuted = true
    report('executed')
    if (isSilent) return
    if (provesIntent(intent, baseline, status)) return report('reported')
  }
  // Without one success the outcome is unknown. A command that was executed but never shown by the
  // light returns normally, just without "reported".
  if (!isExecuted) throw new GardenError('command_ambiguous')
}

function contractRevisionOf(
  intent: LightIntent,
  { contractRevision }: CloudLightOptions,
): string | undefined {
  switch (intent.operation) {
    case 'applyRecipe':
    case 'configureMusic':
      return lightStripReferenceRevision
    case 'applyPreset':
      // May be undefined; the revision from the options is not used in its place.
      return intent.catalogRevision
    default:
      return contractRevision
  }
}

async function send(
  light: StripCloud,
  baseline: LightControlState,
  request: LightCommandRequest,
): Promise<LightCommandAccepted> {
  // Called outside the `try`, so an error thrown before there is a promise passes unchanged. Only
  // a rejected promise can become "command_ambiguous".
  const answer = writeIntent(light, baseline, request)
  try {
    return await answer
  } catch (error) {
    if (isRefusal(error)) throw error
    throw new GardenError('command_ambiguous')
  }
}

/** Nothing can have come of the command: the cloud refused it, or it never left the phone. */
const isRefusal = (error: unknown) =>
  (error instanceof CorvaneError && isUnsent(error)) || isAnsweredWithRefusal(error)

async function readStatus(light: StripCloud, commandExecutionId: string, requestId: string) {
  // A failed reading and an answer about another command end alike, as ambiguous, because neither
  // tells what became of this one.
  const status = await light.getCommandStatus({ commandExecutionId, requestId }).catch(() => null)
  if (status?.commandExecutionId === commandExecutionId) return status
  throw new GardenError('command_ambiguous')
}

function demandSuccessPossible({ status }: LightCommandStatus) {
  // The status becomes part of the code: "cancelled" gives "command_cancelled", which
  // `hasUnknownOutcome` counts as unknown, so the device's queue blocks.
  if (status !== 'succeeded' && status !== 'pending') throw new GardenError(`command_${status}`)
}

const pauseMs = 500

function pause(signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    // Serves the timer and the abort alike, and undoes both, so no listener piles up on the signal
    // over many pauses.
    const end = () => {
      clearTimeout(timer)
      signal.removeEventListener('abort', end)
      resolve()
    }
    const timer = setTimeout(end, pauseMs)
    signal.addEventListener('abort', end)
  })
}
