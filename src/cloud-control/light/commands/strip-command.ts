// What the commands of a strip have in common on their way to the cloud.

import type { LightCloudApi, LightCommandAccepted, LightControlState } from '../../../cloud'
import {
  type CloudStripAction,
  type CommandAction,
  ControlAdapterError,
  type ControlExecuteOptions,
  type DeviceCommand,
} from '../../../device-control'
import { lightStripReferenceRevision, type PlainRecord } from '../../../domain'
import type { LightCloudBinding } from '../light-cloud-binding'

export type StripExecuteOptions = Pick<ControlExecuteOptions, 'assertCurrent' | 'onDeliveryPhase'>

export type StripCommandRun<Action extends CommandAction = CommandAction> = {
  light: LightCloudApi
  binding: LightCloudBinding
  command: DeviceCommand<Action>
  options: StripExecuteOptions
  /** Called directly before the write: from then on the strip may act. */
  markDispatched(): void
}

export type LightCloudDispatch = {
  accepted: LightCommandAccepted
  /** Only a power command has one. */
  desiredPower: boolean | null
  /** Goes into the result of the receipt. */
  resultMetadata: PlainRecord
}

/** Checks one kind of command against what the strip can do, and writes it. */
export type StripSender<Action extends CloudStripAction> = (
  run: StripCommandRun<Action>,
) => Promise<LightCloudDispatch>

/** Ends a command before anything was written, so that another route may still take it. */
export const unavailable = (code: string) => new ControlAdapterError(code, 'cloud', 'not-started', code)

export function demand(claim: boolean, code: string): asserts claim {
  if (!claim) throw unavailable(code)
}

/** The operation id goes with every request of a command, so that the cloud carries it out only once. */
export const stripRequest = ({ binding, command }: Pick<StripCommandRun, 'binding' | 'command'>) => ({
  yardId: binding.yardId,
  deviceId: binding.cloudDeviceId,
  requestId: command.operationId,
})

export const readControlState = (
  light: LightCloudApi,
  binding: LightCloudBinding,
  command: DeviceCommand,
): Promise<LightControlState> =>
  light.getControlState({
    ...stripRequest({ binding, command }),
    contractRevision: lightStripReferenceRevision,
  })

/** The last step of every sender: all checks come before it. */
export async function write(
  run: StripCommandRun,
  send: (request: ReturnType<typeof stripRequest>) => Promise<LightCommandAccepted>,
  outcome: Partial<Omit<LightCloudDispatch, 'accepted'>> = {},
): Promise<LightCloudDispatch> {
  run.options.assertCurrent()
  run.options.onDeliveryPhase('writing')
  run.markDispatched()
  return { desiredPower: null, resultMetadata: {}, ...outcome, accepted: await send(stripRequest(run)) }
}

/** What every trace event of a command names. */
export const traceFields = ({ operationId, target, action }: DeviceCommand) => ({
  operationId,
  localDeviceId: target.deviceId,
  action,
})
