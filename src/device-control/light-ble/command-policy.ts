// Which commands a light strip may get twice, and which make an earlier one pointless.

import type { BleCommandPolicy } from '../../ble'
import { allowsBlindRetry, type CommandAction, failureText } from '../core'

/** An effect may take several writes, of which the first has arrived. */
const mayArriveTwice = (action: CommandAction) =>
  allowsBlindRetry(action) && action !== 'light.effect.applyDesign'

const latestOnlyKeys = new Map<CommandAction, BleCommandPolicy['latestOnlyKey']>([
  ['light.brightness.set', 'brightness'],
  ['light.color.setGlobal', 'global-color'],
  ['light.color.setTemperature', 'global-color'],
  ['light.scene.parameters.set', 'scene-parameters'],
])

export function commandPolicy(action: CommandAction): BleCommandPolicy {
  const latestOnlyKey = latestOnlyKeys.get(action)
  return {
    risk: mayArriveTwice(action) ? 'idempotent' : 'no-blind-retry',
    ...(latestOnlyKey && { latestOnlyKey }),
  }
}

/** Failures of the connection, not of the command. */
const brokenChannelCodes: ReadonlySet<string> = new Set([
  'ble_not_connected',
  'ble_operation_cancelled',
  'ble_operation_timeout',
  'ble_stale_session',
  'ble_native_error',
])

/** Whether the command deserves a second try over a fresh connection. */
export function shouldRecoverIdempotentCommand(action: CommandAction, failure: unknown): boolean {
  if (commandPolicy(action).risk !== 'idempotent') return false
  const text = failureText(failure)
  return (
    brokenChannelCodes.has(text) ||
    text.startsWith('orvoble_response_timeout:') ||
    text.startsWith('orvoble_notification_error:')
  )
}
