// What the router asks of everything that can carry commands to devices.

import type { DeviceObservation } from '../../domain'
import type { ControlRoute } from './control-routes'
import type { CommandReceipt, CommandTarget, DeviceCommand } from './device-command'
import type { ScopeCheck } from './workspace-scope'

export type ControlAdapter = {
  readonly route: ControlRoute

  /** Whether the adapter can take this command now. Nothing is sent to the device. */
  probe(command: DeviceCommand): Promise<ProbeResult>

  /**
   * Any receipt, also a "failed" one, is the final answer. A failure should be a `ControlAdapterError`, whose
   * phase decides whether another route may still be tried.
   */
  execute(command: DeviceCommand, options: ControlExecuteOptions): Promise<CommandReceipt>

  /** Asked after a command whose outcome is unknown; null when the state can't be read. */
  readState?(target: CommandTarget): Promise<DeviceObservation | null>

  /** Drops the connection to the device and all work that waits for it. */
  disconnect?(deviceId: string): Promise<void>
  disconnectAll?(): Promise<void>
}

export type ProbeResult = {
  available: boolean
  /** Left out, it counts as "ready". */
  readiness?: ProbeReadiness
  /** The code of what stands in the way. */
  reason?: string
  /** Epoch milliseconds. */
  observedAt: number
}

/** "recently-seen" devices were heard a moment ago, so connecting will be quick. */
export type ProbeReadiness = 'ready' | 'recently-seen' | 'unknown' | 'unavailable'

/** "connected-only" never connects, reconnects or repeats. */
export type ConnectionPolicy = 'allow' | 'connected-only'

export type ControlExecuteOptions = {
  /** Left out, the Bluetooth central's own time-out holds. */
  connectTimeoutMs?: number
  /** The command needn't wait for a connection that takes its time. */
  hasOtherRoute?: boolean
  /** "allow" when left out. */
  connectionPolicy?: ConnectionPolicy
  /** To be called before every slow step; its failure ends the command. */
  assertCurrent: ScopeCheck
  /**
   * To be called with "writing" directly before the first byte or request leaves. That call throws when the
   * command is no longer wanted, and then nothing may be written.
   */
  onDeliveryPhase(phase: DeliveryPhase): void
}

/** How far a command got. "written" leaves open whether the device carried it out. */
export type DeliveryPhase = 'not-started' | 'writing' | 'written' | 'acknowledged'

/** From the first write on, a second route could carry the command out twice. */
export const mayFallbackToAnotherRoute = (phase: DeliveryPhase) => phase === 'not-started'

export class ControlAdapterError extends Error {
  override readonly name = 'ControlAdapterError'
  readonly route: ControlRoute
  readonly deliveryPhase: DeliveryPhase
  /** Lower-case snake_case; details stand in the message only. */
  readonly code: string

  constructor(message: string, route: ControlRoute, deliveryPhase: DeliveryPhase, code: string) {
    super(message)
    this.route = route
    this.deliveryPhase = deliveryPhase
    this.code = code
  }
}
