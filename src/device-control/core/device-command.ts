import type { DeviceObservation, PlainRecord } from '../../domain'
import type { Command, CommandAction } from './commands'
import type { ControlRoute, RoutePreference } from './control-routes'

/** One command to one device. It never changes once it is built. */
export type DeviceCommand<Action extends CommandAction = CommandAction> = Command<Action> & {
  /** A version-4 UUID, under which adapters also queue and journal the work. */
  operationId: string
  target: CommandTarget
  routePreference: RoutePreference
  /** Epoch milliseconds. */
  requestedAt: number
}

export type CommandTarget = {
  /** The local device id. */
  deviceId: string
  /** A part of the device, such as "zone:2", "output:1", "child:<id>" or "group:<id>". */
  endpointId?: string
}

export type CommandReceipt = {
  operationId: string
  /** The route that produced the receipt. */
  route: ControlRoute
  status: CommandStatus
  /** What the device reported with the command or after it. */
  observation?: DeviceObservation
  /** For a later command that goes on with the same transaction. */
  transactionId?: string
  result?: PlainRecord
  errorCode?: string
  errorMessage?: string
}

/**
 * - "confirmed": the command took effect.
 * - "accepted": it will be carried out, but nobody has seen its effect yet.
 * - "failed": it took no effect.
 * - "ambiguous": something went wrong after writing had begun, so it may have taken effect.
 */
export type CommandStatus = 'confirmed' | 'accepted' | 'failed' | 'ambiguous'
