// What a strip tells of its Wi-Fi, and how the form words it.

import type { CommandReceipt } from '../../../device-control'
import { type WifiProvisioningController, WifiProvisioningOperationError } from '../../../device-control'
import { isPlainRecord } from '../../../domain'
import { tx } from '../../../i18n'
import type { WifiProvisioningState } from '../../../light-protocol'

export type WifiSnapshot = WifiProvisioningController['snapshot']

/** Fails for everything but a confirmed state; the failure has the state where the receipt brought one. */
export function stateFromReceipt(receipt: CommandReceipt): WifiProvisioningState {
  // Read before the status is checked, so that the error for an unconfirmed receipt can carry the
  // state.
  const state = readState(receipt.result)
  if (receipt.status !== 'confirmed') {
    // `||` also passes over empty texts, which `??` would keep as the reason.
    const reason = receipt.errorMessage || receipt.errorCode || tx('light.wifi.unconfirmed')
    throw new WifiProvisioningOperationError(reason, state)
  }
  if (!state) throw new WifiProvisioningOperationError(tx('light.wifi.noState'))
  return state
}

/**
 * All or nothing: one unknown word or one missing number gives null. The three flags at the end
 * are lenient instead, and anything but true counts as false.
 */
function readState(result: unknown): WifiProvisioningState | null {
  if (!isPlainRecord(result)) return null
  const { flags, remainingSeconds, attemptId, networkReason } = result
  const phase = phases.find((known) => known === result.phase)
  const lastError = lastErrors.find((known) => known === result.lastError)
  // `Number.isFinite` converts nothing, so a text such as '5' fails here. The `Number` calls below
  // therefore change no value; they only satisfy the types.
  const areFinite = [flags, remainingSeconds, attemptId, networkReason].every(Number.isFinite)
  if (!phase || !lastError || !areFinite) return null
  return {
    phase,
    lastError,
    flags: Number(flags),
    remainingSeconds: Number(remainingSeconds),
    attemptId: Number(attemptId),
    networkReason: Number(networkReason),
    hasCredentials: result.hasCredentials === true,
    hasCandidate: result.hasCandidate === true,
    wifiConnected: result.wifiConnected === true,
  }
}

/**
 * `as const` lets `find` give the exact words as a type, not just any string.
 */
const phases = ['idle', 'applying', 'connected', 'failed'] as const

const lastErrors = [
  'none',
  'invalidCredentials',
  'applyFailed',
  'connectTimeout',
  'storageFailed',
  'cancelled',
] as const

export function wifiStateLabel(state: WifiProvisioningState | null): string {
  return tx(`light.wifi.${wordFor(state)}`)
}

/**
 * The first match wins. A strip that is still connected while it tries a candidate is 'verifying',
 * not 'online', and stored credentials count only when nothing else applies.
 */
function wordFor(state: WifiProvisioningState | null) {
  if (!state) return 'configurable'
  if (state.hasCandidate || state.phase === 'applying') return 'verifying'
  if (state.wifiConnected || state.phase === 'connected') return 'online'
  if (state.phase === 'failed') return 'recentFail'
  return state.hasCredentials ? 'savedNetwork' : 'unconfigured'
}

/** An error ends the watch over the network that the strip tries: from there on nobody waits for it. */
export const isTryingNetwork = ({ state, errorMessage }: WifiSnapshot): boolean =>
  state?.hasCandidate === true && errorMessage === null
