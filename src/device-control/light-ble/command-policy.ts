// Which commands a light strip may get twice, and which make an earlier one pointless.

import type { BleCommandPolicy } from '../../ble'
import { allowsBlindRetry, failureText } from '../core'

const changesMoreThanLight = (action: string) =>
  !allowsBlindRetry(action) ||
  action.startsWith('light.topology.') ||
  action.startsWith('light.diy.') ||
  action === 'light.effect.applyDesign'

const latestOnlyKeys = new Map<string, BleCommandPolicy['latestOnlyKey']>([
  ['light.brightness.set', 'brightness'],
  ['light.color.setGlobal', 'global-color'],
  ['light.color.setTemperature', 'global-color'],
  ['light.scene.parameters.set', 'scene-parameters'],
])

export function commandPolicy(action: string): BleCommandPolicy {
  const latestOnlyKey = latestOnlyKeys.get(action)
  return {
    risk: changesMoreThanLight(action) ? 'no-blind-retry' : 'idempotent',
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
export function shouldRecoverIdempotentCommand(action: string, failure: unknown): boolean {
  if (commandPolicy(action).risk !== 'idempotent') return false
  const text = failureText(failure)
  return (
    brokenChannelCodes.has(text) ||
    text.startsWith('orvoble_response_timeout:') ||
    text.startsWith('orvoble_notification_error:')
  )
}
