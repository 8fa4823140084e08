// The one door through which commands leave for devices. It lets through what the user's role allows, for
// devices of the user's yard.

import type { DeviceObservation } from '../../domain'
import { trueNow } from '../../platform/clock'
import type { LocalDeviceRepository } from '../../storage/local-device-repository'
import { createLocalUuid } from '../../storage/local-ids'
import { type CommandPriority, type RequestedCommand, runInLanes } from './command-lanes'
import { validateCommandSafety } from './command-safety'
import { traitsOf } from './command-traits'
import type { CommandAction, CommandParameters } from './commands'
import type { ConnectionPolicy } from './control-adapter'
import { type ControlRouter, receiptRoute } from './control-router'
import type { RoutePreference } from './control-routes'
import type { CommandReceipt, CommandTarget, DeviceCommand } from './device-command'
import { failureText } from './failure-text'
import type { ScopeCheck, WorkspaceScope } from './workspace-scope'
import { can } from './yard-roles'

export type CommandOptions = {
  /** "auto" when left out. */
  routePreference?: RoutePreference
  assertCurrent?: ScopeCheck
  connectTimeoutMs?: number
  connectionPolicy?: ConnectionPolicy
  /** Called once the command has left for good: the cloud has accepted it. */
  onAccepted?: () => void
  /** A new version-4 UUID when left out. */
  operationId?: string
}

export type BestEffortOptions = Omit<CommandOptions, 'operationId' | 'onAccepted'> & {
  /** Whether the user agreed that these commands may open valves. */
  irrigationStartConfirmed?: boolean
  /** How many devices are served side by side; 1 when left out, and then priorities don't count. */
  concurrency?: number
  priority?: CommandPriority
}

export type BestEffortResult = { command: RequestedCommand; receipt: CommandReceipt }

/** Takes in what a device reported, for the scope in which it was asked. */
export type ObservationSink = (observation: DeviceObservation, scope: WorkspaceScope) => Promise<void>

export class DeviceApplicationService {
  readonly #router: ControlRouter
  readonly #devices: Pick<LocalDeviceRepository, 'getScoped' | 'saveObservation'>
  readonly #observationSink: ObservationSink

  constructor(
    router: ControlRouter,
    devices: Pick<LocalDeviceRepository, 'getScoped' | 'saveObservation'>,
    observationSink: ObservationSink = (observation) => devices.saveObservation(observation),
  ) {
    this.#router = router
    this.#devices = devices
    this.#observationSink = observationSink
  }

  /** Fails only when `assertCurrent` or the look-up of the device does. */
  async execute<Action extends CommandAction>(
    scope: WorkspaceScope,
    target: CommandTarget,
    action: Action,
    parameters: CommandParameters[Action],
    options: CommandOptions = {},
  ): Promise<CommandReceipt> {
    const { assertCurrent = () => {}, routePreference = 'auto', connectTimeoutMs } = options
    assertCurrent()
    if (!can(scope.role, 'device.control') && !traitsOf(action).isReadOnly) {
      return refusal('forbidden', '访客权限仅可查看')
    }
    const device = await this.#devices.getScoped(scope.accountId, scope.yardId, target.deviceId)
    if (!device) return refusal('device_not_found', '设备不属于当前账号和庭院')
    assertCurrent()

    const command = {
      operationId: options.operationId ?? createLocalUuid(),
      // The caller may know the device by its cloud id.
      target: { ...target, deviceId: device.id },
      action,
      parameters,
      routePreference,
      requestedAt: trueNow(),
    } as DeviceCommand
    const problems = validateCommandSafety(command)
    if (problems.length > 0) {
      return {
        operationId: command.operationId,
        route: receiptRoute(routePreference),
        status: 'failed',
        errorCode: 'unsafe_command',
        errorMessage: problems.join(' '),
      }
    }

    const { connectionPolicy = 'allow', onAccepted } = options
    const receipt = await this.#router.execute(command, assertCurrent, {
      connectTimeoutMs,
      connectionPolicy,
      onAccepted,
    })
    if (receipt.observation) await this.#report(receipt.observation, scope)
    return receipt
  }

  /** Never fails: each command gets a receipt, and the results come in the order of the commands. */
  async executeBestEffort(
    scope: WorkspaceScope,
    commands: readonly RequestedCommand[],
    options: BestEffortOptions = {},
  ): Promise<BestEffortResult[]> {
    const run = async (command: RequestedCommand) => ({
      command,
      receipt: await this.#tryCommand(scope, command, options),
    })
    const concurrency = wholeConcurrency(options.concurrency)
    if (concurrency > 1) {
      return runInLanes(commands, run, { concurrency, priority: options.priority ?? (() => 0) })
    }

    const results: BestEffortResult[] = []
    for (const command of commands) results.push(await run(command))
    return results
  }

  async disconnectDevice(scope: WorkspaceScope, deviceId: string) {
    const device = await this.#devices.getScoped(scope.accountId, scope.yardId, deviceId)
    if (!device) throw new Error('local_device_not_found')
    await this.#router.disconnectDevice(device.id)
  }

  async disconnectAll() {
    await this.#router.disconnectAll()
  }

  async #tryCommand(
    scope: WorkspaceScope,
    { target, action, parameters }: RequestedCommand,
    { irrigationStartConfirmed, ...options }: BestEffortOptions,
  ): Promise<CommandReceipt> {
    if (action === 'irrigation.zone.open' && !irrigationStartConfirmed) {
      return refusal('irrigation_confirmation_required', '场景中的阀门启动需要再次确认')
    }
    try {
      return await this.execute(scope, target, action, parameters, options)
    } catch (failure) {
      return refusal('scene_action_failed', failureText(failure))
    }
  }

  /** The command is done, whatever becomes of the news about it. */
  async #report(observation: DeviceObservation, scope: WorkspaceScope) {
    try {
      await this.#observationSink(observation, scope)
    } catch {}
  }
}

/** No command was made, so there is no operation to name: the id is a new one. */
function refusal(errorCode: string, errorMessage: string): CommandReceipt {
  return { operationId: createLocalUuid(), route: 'ble', status: 'failed', errorCode, errorMessage }
}

function wholeConcurrency(concurrency = 1): number {
  return Number.isFinite(concurrency) ? Math.max(1, Math.trunc(concurrency)) : 1
}
