// Carries commands to multi-channel controllers through the cloud. Each command is one request; whoever wants to
// know how it ends follows the operation that the receipt names.

import { type ControllerControlApi, CorvaneError, isRefused, isUnsent, receiptCodeOf } from '../../cloud'
import {
  type CommandReceipt,
  type ControlAdapter,
  ControlAdapterError,
  type ControlExecuteOptions,
  type DeliveryPhase,
  type DeviceCommand,
  failureText,
  type ProbeResult,
} from '../../device-control'
import { trueNow } from '../../platform/clock'
import { type ControllerIntent, isForController, readControllerIntent, refusal } from './controller-intent'
import { masterReceipt, operationReceipt } from './controller-receipts'

/** The driver id in the local record of every controller. */
export const MULTI_CHANNEL_CONTROLLER_DRIVER_ID = 'garden.multi-channel-controller'

export type ControllerCloudBinding = { localDeviceId: string; cloudDeviceId: string; yardId: string }

/** Null for a device that is no controller bound to the cloud. */
type ControllerBindingResolver = {
  resolve(localDeviceId: string): Promise<ControllerCloudBinding | null>
}

type ControllerCommands = Pick<ControllerControlApi, 'control' | 'master'>

type ControllerCloudControlOptions = {
  /** Whether this build has a backend at all. */
  configured?: () => boolean
  now?: () => number
}

export class ControllerCloudControlAdapter implements ControlAdapter {
  readonly route = 'cloud'
  readonly #bindings: ControllerBindingResolver
  readonly #commands: () => ControllerCommands | null
  readonly #isConfigured: () => boolean
  readonly #now: () => number

  constructor(
    bindings: ControllerBindingResolver,
    commands: () => ControllerCommands | null,
    { configured = () => true, now = trueNow }: ControllerCloudControlOptions = {},
  ) {
    this.#bindings = bindings
    this.#commands = commands
    this.#isConfigured = configured
    this.#now = now
  }

  async probe(command: DeviceCommand): Promise<ProbeResult> {
    const reason = await this.#obstacle(command)
    const observedAt = this.#now()
    return reason === null
      ? { available: true, readiness: 'ready', observedAt }
      : { available: false, readiness: 'unavailable', reason, observedAt }
  }

  async execute(
    command: DeviceCommand,
    { assertCurrent, onDeliveryPhase }: Partial<ControlExecuteOptions> = {},
  ): Promise<CommandReceipt> {
    if (!isForController(command)) throw refusal('controller_cloud_action_unsupported')
    const binding = await this.#bindings.resolve(command.target.deviceId)
    if (!binding) throw refusal('controller_cloud_binding_missing')
    const commands = this.#commands()
    if (!commands) throw refusal('controller_cloud_unconfigured')
    assertCurrent?.()

    let phase: DeliveryPhase = 'not-started'
    try {
      onDeliveryPhase?.('writing')
      phase = 'written'
      const receipt = await send(readControllerIntent(command), command.operationId, binding, commands)
      onDeliveryPhase?.('written')
      return receipt
    } catch (failure) {
      return receiptAfterFailure(failure, command.operationId, phase)
    }
  }

  async #obstacle(command: DeviceCommand): Promise<string | null> {
    if (!isForController(command)) return 'controller_cloud_action_unsupported'
    if (!this.#isConfigured() || !this.#commands()) return 'controller_cloud_unconfigured'
    const binding = await this.#bindings.resolve(command.target.deviceId)
    return binding ? null : 'controller_cloud_binding_missing'
  }
}

/** The operation id is the request id too, so the cloud knows a repeated command when it sees one. */
async function send(
  intent: ControllerIntent,
  operationId: string,
  { yardId, cloudDeviceId }: ControllerCloudBinding,
  commands: ControllerCommands,
): Promise<CommandReceipt> {
  const identity = { yardId, controllerId: cloudDeviceId, requestId: operationId }
  if (intent.operation === 'master') {
    return masterReceipt(operationId, await commands.master({ ...identity, on: intent.on }))
  }
  const { target, action } = intent
  return operationReceipt(operationId, await commands.control({ ...identity, target, action }))
}

/** What the cloud refused has failed for certain. After any other failure the outputs may have switched. */
function receiptAfterFailure(failure: unknown, operationId: string, phase: DeliveryPhase): CommandReceipt {
  if (failure instanceof ControlAdapterError) throw failure
  if (!(failure instanceof CorvaneError)) {
    throw new ControlAdapterError(failureText(failure), 'cloud', phase, 'controller_cloud_control_error')
  }
  const { message } = failure
  const errorCode = receiptCodeOf(failure)
  if (!isRefused(failure)) {
    throw new ControlAdapterError(message, 'cloud', isUnsent(failure) ? 'not-started' : phase, errorCode)
  }
  return { operationId, route: 'cloud', status: 'failed', errorCode, errorMessage: message }
}
