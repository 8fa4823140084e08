// Follows a command that the cloud has accepted until the strip has carried it out, or for some seconds: fewer questions fit
// into them where each answer takes its time.

import { CorvaneError, type LightCloudApi, type LightCommandStatus } from '../../../cloud'
import { type CommandReceipt, ControlAdapterError, type DeviceCommand } from '../../../device-control'
import type { PlainRecord } from '../../../domain'
import type { LightCloudCommandTracer } from '../tracers'
import { acceptedReceipt, ambiguousReceipt, commandResult, confirmedReceipt, failedReceipt } from './receipts'
import { type StripExecuteOptions, traceFields } from './strip-command'

export type StatusPolling = {
  /** At least one is made. */
  maxStatusAttempts: number
  /** Between two attempts; 0 asks again at once. */
  statusPollDelayMs: number
  sleep: (delayMs: number) => Promise<void>
  now: () => number
  diagnostics: LightCloudCommandTracer
}

/**
 * Counted from before the first question and looked at only after a pending answer, so a slow
 * answer can end later than this.
 */
const followingMs = 8_000

/**
 * A final status returns from inside the loop. When time or attempts run out first, the command
 * stays accepted rather than failed, since the strip may still carry it out.
 */
export async function pollAcceptedCommand(
  light: LightCloudApi,
  command: DeviceCommand,
  commandExecutionId: string,
  desiredPower: boolean | null,
  options: StripExecuteOptions & StatusPolling,
  metadata: PlainRecord,
): Promise<CommandReceipt> {
  const { statusPollDelayMs, sleep, now, diagnostics } = options
  const end = now() + followingMs
  const maxAttempts = Math.max(1, options.maxStatusAttempts)
  // Still null if the very first question fails; the accepted receipt is then made without a
  // status.
  let lastStatus: LightCommandStatus | null = null

  for (let attempt = 1; attempt <= maxAttempts; attempt += 1) {
    // Outside the try on purpose: what it throws must end the polling and not pass for a failed
    // lookup.
    options.assertCurrent()
    try {
      lastStatus = await light.getCommandStatus({ commandExecutionId, requestId: command.operationId })
    } catch (failure) {
      const fields = { ...traceFields(command), commandExecutionId, attempt, maxAttempts }
      diagnostics.failure('status_failure', fields, failure)
      const statusLookupError = lookupErrorCode(failure)
      // The cloud has already accepted the command, so a failed lookup says nothing about the
      // strip. The receipt keeps the last status that could be read and names the error beside it.
      return acceptedReceipt(command, commandExecutionId, lastStatus, { ...metadata, statusLookupError })
    }
    const { status, connectorStatus, reportedPower } = lastStatus
    // An answer about another execution must not settle this command. The phase is 'written',
    // because the strip may already have acted.
    if (lastStatus.commandExecutionId !== commandExecutionId) {
      throw new ControlAdapterError('cloud_invalid_response', 'cloud', 'written', 'cloud_invalid_response')
    }

    const result = { ...commandResult(commandExecutionId, lastStatus), ...metadata }
    switch (status) {
      case 'succeeded': {
        const powerReportedReadback = powerReadback(desiredPower, reportedPower.on)
        options.onDeliveryPhase('acknowledged')
        return confirmedReceipt(command, { ...result, powerReportedReadback })
      }
      case 'failed':
      case 'cancelled':
        return failedReceipt(command, `connector_${connectorStatus}`, '云端命令执行失败', result)
      case 'ambiguous':
        return ambiguousReceipt(command, 'cloud_command_ambiguous', '云端命令结果待确认', result)
      case 'pending':
        // Time is checked before the sleep, so a sleep that begins just before the end is still
        // followed by one more question. After the last attempt there is no sleep, as nothing
        // would follow it.
        if (now() >= end) return acceptedReceipt(command, commandExecutionId, lastStatus, metadata)
        if (attempt < maxAttempts && statusPollDelayMs > 0) await sleep(statusPollDelayMs)
    }
  }
  return acceptedReceipt(command, commandExecutionId, lastStatus, metadata)
}

/**
 * A strip that reports no power, or the opposite one, gives 'pending' even though the command
 * itself succeeded.
 */
function powerReadback(desired: boolean | null, reported: boolean | null) {
  if (desired === null) return 'not-applicable'
  return reported === desired ? 'matched' : 'pending'
}

/**
 * The server's own code is more exact and goes first; the client's code stands in when there is
 * none.
 */
const lookupErrorCode = (failure: unknown) =>
  failure instanceof CorvaneError ? (failure.serverCode ?? failure.code) : 'cloud_status_unavailable'
