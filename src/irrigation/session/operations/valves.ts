// Opening and closing single valves, and what the controller tells of those that run.

import { failureText } from '../../../device-control/core'
import { isWholeNumberWithin } from '../../../domain'
import { trueNow } from '../../../platform/clock'
import { remainingSecondsAt, stabilizeRuntimeSnapshot } from '../../model/countdown'
import type { TidroRuntimeSnapshot } from '../../model/runtime'
import { DEFAULT_MANUAL_DURATION_SECONDS, isDeviceSettingConfirmed } from '../../model/settings'
import { withSite } from '../../model/site-mask'
import { type DecodedFrame, KLV, mergeRuntimeReport, readField } from '../../protocol'
import { isCommandTimeout, mayHaveBeenDone, ValveNotOpenedError } from '../command-failures'
import type { TidroCommandOptions } from '../command-queue'
import type { TidroConnection } from '../connection'
import { giveWay } from '../give-way'
import type { TidroZoneAction } from '../session-events'
import { knownSettings, writeSettingsNow } from './settings'

type TidroZoneActionResult = {
  /** "reported" when the running state was read after the action. */
  quality: 'reported' | 'acknowledged'
  runtime: TidroRuntimeSnapshot
}

export async function readRuntime(
  connection: TidroConnection,
  options?: TidroCommandOptions,
): Promise<TidroRuntimeSnapshot> {
  return takeRuntime(connection, await requestRuntime(connection, options))
}

export const requestRuntime = (connection: TidroConnection, options?: TidroCommandOptions) =>
  connection.run(connection.commands.requestRuntime(), { retryCount: 1, ...options })

export function takeRuntime(connection: TidroConnection, report: DecodedFrame): TidroRuntimeSnapshot {
  const { feed } = connection
  const { runtime: reported, uncertainSiteMask } = valvesAfter(connection, report)
  const runtime = stabilizeRuntimeSnapshot(withoutEndedRuns(feed.snapshot.runtime, reported), reported)
  connection.publish({ runtime, uncertainSiteMask })
  feed.observe({ category: 'runtime', quality: 'reported', runtime })
  return runtime
}

/** What the controller leaves out is as it was, if need be on an earlier link. */
export function valvesAfter({ feed, model }: TidroConnection, report: DecodedFrame) {
  const { snapshot } = feed
  const known = snapshot.runtime ? snapshot : snapshot.earlierValves
  const before = snapshot.runtime ?? withoutOverdueRuns(known?.runtime ?? null)
  const tellsAllSites = readField(report, KLV.siteState) !== null
  return {
    runtime: mergeRuntimeReport(before, report, model.channelCount),
    uncertainSiteMask: tellsAllSites ? 0 : (known?.uncertainSiteMask ?? 0),
  }
}

/** Nobody would have heard of their end. */
function withoutOverdueRuns(earlier: TidroRuntimeSnapshot | null): TidroRuntimeSnapshot | null {
  if (!earlier) return null
  const openSiteMask = remainingSecondsAt(earlier, trueNow()).reduce(
    (mask, seconds, index) =>
      seconds || !earlier.totalSeconds[index] ? mask : withSite(mask, index + 1, false),
    earlier.openSiteMask,
  )
  return { ...earlier, openSiteMask }
}

/**
 * A run of another length is a new one. So is one with more time left than it can have, unless the phone's clock was
 * corrected. Either way its countdown owes nothing to the last one.
 */
function withoutEndedRuns(previous: TidroRuntimeSnapshot | null, reported: TidroRuntimeSnapshot) {
  if (!previous) return null
  // Only a clock that was set back makes the last one come from the future.
  if (previous.capturedAt > reported.capturedAt) return { ...previous, openSiteMask: 0 }
  const expected = remainingSecondsAt(previous, reported.capturedAt)
  const openSiteMask = previous.totalSeconds.reduce((mask, total, index) => {
    const isSameLength = !total || !reported.totalSeconds[index] || total === reported.totalSeconds[index]
    const surplusSeconds = (reported.remainingSeconds[index] ?? 0) - (expected[index] ?? 0)
    return isSameLength && surplusSeconds <= longestDelaySeconds ? mask : withSite(mask, index + 1, false)
  }, previous.openSiteMask)
  return { ...previous, openSiteMask }
}

/** An answer may be this old when it arrives. */
const longestDelaySeconds = 10

export async function openZone(
  connection: TidroConnection,
  zone: number,
  durationSeconds: number,
  assertWanted: () => void = () => {},
): Promise<TidroZoneActionResult> {
  assertZone(connection, zone)
  if (!isManualDuration(durationSeconds)) throw new RangeError('invalid_manual_duration')
  const assertStillWanted = () => {
    try {
      assertWanted()
    } catch (reason) {
      throw new ValveNotOpenedError(failureText(reason))
    }
  }
  // Until the valve is open, nothing else may change the stored durations.
  const runtime = await connection.inTurn(async () => {
    await storeManualDuration(connection, { zone, durationSeconds }, assertStillWanted).catch((failure) => {
      throw isCommandTimeout(failure) ? new ValveNotOpenedError(failureText(failure)) : failure
    })
    return switchZone(connection, { zone, on: true, durationSeconds }, assertStillWanted)
  })
  return readAfterAction(connection, runtime)
}

export async function closeZone(connection: TidroConnection, zone: number): Promise<TidroZoneActionResult> {
  assertZone(connection, zone)
  // Behind an opening that is under way, which would undo it. Closings needn't wait for each other's answers.
  const { closed } = await connection.inTurn(async () => ({
    closed: switchZone(connection, { zone, on: false }),
  }))
  return readAfterAction(connection, await closed)
}

function assertZone({ model }: TidroConnection, zone: number) {
  if (!isWholeNumberWithin(zone, 1, model.channelCount)) throw new RangeError(`invalid_zone:${zone}`)
}

/** How long a valve may run that was opened by hand. */
export const isManualDuration = (seconds: unknown) => isWholeNumberWithin(seconds, 5, 35_999)

/**
 * An opened valve runs for the duration that the controller has stored. Somebody may have changed that at the
 * controller, which doesn't tell, so it is written every time.
 */
async function storeManualDuration(
  connection: TidroConnection,
  { zone, durationSeconds }: { zone: number; durationSeconds: number },
  assertWanted: () => void,
) {
  const { channelCount } = connection.model
  const settings = knownSettings(connection)
  const isKnown = isDeviceSettingConfirmed(settings, ['manualDurationsSeconds'])
  // The durations are written as one list: without knowing the others, it would overwrite them.
  if (!isKnown && channelCount > 1) throw new Error('manual_duration_snapshot_required')

  const durations = Array.from(
    { length: channelCount },
    (_, index) => settings.manualDurationsSeconds[index] ?? DEFAULT_MANUAL_DURATION_SECONDS,
  )
  durations[zone - 1] = durationSeconds
  await writeSettingsNow(connection, { manualDurationsSeconds: durations }, { assertWanted })
}

/** Gives the running state as it follows from the action. */
async function switchZone(
  connection: TidroConnection,
  zoneAction: TidroZoneAction,
  assertWanted?: () => void,
): Promise<TidroRuntimeSnapshot> {
  const { commands, feed } = connection
  const uncertainIf = (isUncertain: boolean) =>
    withSite(feed.snapshot.uncertainSiteMask, zoneAction.zone, isUncertain)
  try {
    await connection.run(commands.siteOnOff(zoneAction.zone, zoneAction.on), { assertWanted })
  } catch (failure) {
    if (mayHaveBeenDone(failure)) connection.publish({ uncertainSiteMask: uncertainIf(true) })
    throw failure
  }
  const runtime = applyAcknowledgedZoneAction(feed.snapshot.runtime, zoneAction)
  connection.publish({ runtime, uncertainSiteMask: uncertainIf(false) })
  feed.observe({ category: 'runtime', quality: 'acknowledged', runtime, zoneAction })
  return runtime
}

async function readAfterAction(
  connection: TidroConnection,
  acknowledged: TidroRuntimeSnapshot,
): Promise<TidroZoneActionResult> {
  try {
    // Whatever else was pressed goes first.
    await connection.inTurn(async () => {})
    const read = () => readRuntime(connection, { priority: 'background', interruptible: true })
    return { quality: 'reported', runtime: await giveWay(read) }
  } catch (error) {
    // The valve has been switched, whatever became of the question after it.
    connection.feed.emit({ type: 'protocol-error', error })
    return { quality: 'acknowledged', runtime: acknowledged }
  }
}

/** What the controller does after it accepted the action, as far as it can be told without asking. */
export function applyAcknowledgedZoneAction(
  previous: TidroRuntimeSnapshot | null,
  action: TidroZoneAction,
  now = trueNow(),
): TidroRuntimeSnapshot {
  const index = action.zone - 1
  const remainingSeconds = withZeros(remainingSecondsAt(previous, now), action.zone)
  const totalSeconds = withZeros(previous?.totalSeconds ?? [], action.zone)
  remainingSeconds[index] = action.on ? action.durationSeconds : 0
  if (action.on) totalSeconds[index] = action.durationSeconds
  return {
    batteryDecivolts: previous?.batteryDecivolts ?? null,
    soilMoistureLevel: previous?.soilMoistureLevel ?? null,
    wiredRainWet: previous?.wiredRainWet ?? null,
    openSiteMask: withSite(previous?.openSiteMask ?? 0, action.zone, action.on),
    remainingSeconds,
    totalSeconds,
    capturedAt: now,
  }
}

const withZeros = (values: readonly number[], length: number) =>
  Array.from({ length: Math.max(values.length, length) }, (_, index) => values[index] ?? 0)
