// What became of a command, and how a failure is told.

import { userErrorMessage } from '../../../cloud'
import { type CommandReceipt, failureText } from '../../../device-control'
import { type MessageKey, tx } from '../../../i18n'
import { isCommandTimeout } from '../../../irrigation'

/** Only what the controller has confirmed took effect for certain. */
export const receiptSucceeded = ({ status }: CommandReceipt) => status === 'confirmed'

export function receiptMessage({ status, errorCode, errorMessage }: CommandReceipt): string {
  if (status === 'ambiguous') return tx('tidro.ambiguous')
  return userErrorMessage(new Error(errorCode || errorMessage || status))
}

export const resultValue = ({ result }: CommandReceipt, key: string): unknown => result?.[key] ?? null

export function arrayResult(receipt: CommandReceipt, key: string): unknown[] {
  const value = resultValue(receipt, key)
  return Array.isArray(value) ? value : []
}

/** The controller asks for a PIN that wasn't given, or wasn't the right one. */
export const isPinRequired = (error: unknown) =>
  /tidro_pin_required|legacy_pin_required/.test(failureText(error))

export function friendlyError(error: unknown): string {
  if (isCommandTimeout(error)) return tx('feedback.deviceTimeout')
  const key = knownFailures.get(failureText(error))
  return key ? tx(key) : userErrorMessage(error)
}

const knownFailures = new Map<string, MessageKey>([
  ['tidro_pin_required', 'tidro.errPinRequired'],
  ['invalid_legacy_pin', 'tidro.errPinDigits'],
  ['tidro_session_not_ready', 'tidro.errNotReady'],
  ['manual_duration_snapshot_required', 'tidro.errManualDuration'],
  ['tidro_program_readback_unsupported', 'tidro.errProgramUnsupported'],
  ['ble_binding_missing', 'tidro.errBinding'],
  ['forbidden', 'home.guestViewOnly'],
])
