// How a command through the cloud ended, as the router wants to hear it.

import {
  CorvaneError,
  isStripCommandRefused,
  isUnsent,
  type LightCommandStatus,
  receiptCodeOf,
} from '../../../cloud'
import {
  type CommandReceipt,
  ControlAdapterError,
  type DeliveryPhase,
  type DeviceCommand,
  failureText,
} from '../../../device-control'
import type { PlainRecord } from '../../../domain'

export type LightCloudCommandResult = {
  commandExecutionId: string
  /** These come with the last status that was read. */
  connectorStatus?: string
  displayStatus?: LightCommandStatus['status']
  reportedPower?: boolean | null
  reportedStateVersion?: number | null
  reportedObservedAt?: string | null
  /** Whether the strip already reports the power that was asked for. */
  powerReportedReadback?: 'not-applicable' | 'matched' | 'pending'
  /** Why the status couldn't be read. */
  statusLookupError?: string
}

export function commandResult(
  commandExecutionId: string,
  status: LightCommandStatus | null,
): LightCloudCommandResult {
  if (!status) return { commandExecutionId }
  const { connectorStatus, reportedPower } = status
  return {
    commandExecutionId,
    connectorStatus,
    displayStatus: status.status,
    reportedPower: reportedPower.on,
    reportedStateVersion: reportedPower.stateVersion,
    reportedObservedAt: reportedPower.observedAt,
  }
}

export const confirmedReceipt = (command: DeviceCommand, result: PlainRecord) =>
  receipt(command, { status: 'confirmed', result })

export const acceptedReceipt = (
  command: DeviceCommand,
  commandExecutionId: string,
  status: LightCommandStatus | null,
  extra: PlainRecord,
) =>
  receipt(command, { status: 'accepted', result: { ...commandResult(commandExecutionId, status), ...extra } })

export const failedReceipt = (
  command: DeviceCommand,
  errorCode: string,
  errorMessage: string,
  result?: PlainRecord,
) => receipt(command, { status: 'failed', errorCode, errorMessage, result })

export const ambiguousReceipt = (
  command: DeviceCommand,
  errorCode: string,
  errorMessage: string,
  result?: PlainRecord,
) => receipt(command, { status: 'ambiguous', errorCode, errorMessage, result })

const receipt = (
  { operationId }: DeviceCommand,
  outcome: Omit<CommandReceipt, 'operationId' | 'route'>,
): CommandReceipt => ({ operationId, route: 'cloud', ...outcome })

/** A refusal by the cloud is the command's end. Other failures are thrown, with the phase that they came in. */
export function receiptOfFailure(
  command: DeviceCommand,
  failure: unknown,
  phase: DeliveryPhase,
): CommandReceipt {
  if (failure instanceof ControlAdapterError) throw failure
  const message = failureText(failure)
  if (!(failure instanceof CorvaneError)) {
    throw new ControlAdapterError(message, 'cloud', phase, 'cloud_control_error')
  }

  const code = receiptCodeOf(failure)
  if (failure.serverCode === 'device_binding_missing' || isUnsent(failure)) {
    throw new ControlAdapterError(message, 'cloud', 'not-started', code)
  }
  if (isStripCommandRefused(failure)) return failedReceipt(command, code, message)
  throw new ControlAdapterError(message, 'cloud', phase, code)
}
