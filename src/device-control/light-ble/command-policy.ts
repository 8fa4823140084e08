// Which commands a light strip may get twice, and which make an earlier one pointless.

import type { BleCommandPolicy } from '../../ble'
import { type CommandAction, failureText, traitsOf } from '../core'

export function commandPolicy(action: CommandAction): BleCommandPolicy {
  const { mayRepeat, newestOf } = traitsOf(action)
  return {
    risk: mayRepeat === 'always' ? 'idempotent' : 'no-blind-retry',
    ...(newestOf && { latestOnlyKey: newestOf }),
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
