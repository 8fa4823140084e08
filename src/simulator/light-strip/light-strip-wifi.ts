// The strip takes the name and password of a network and tries to join it.

import {
  ORVO_BLE_FEATURE_WIFI_PROVISIONING,
  OrvoBleStatus,
  packUint16LE,
  validateWifiNetworkCredentials,
  type WifiNetworkCredentials,
  type WifiProvisioningPhase,
} from '../../light-protocol'
import {
  WIFI_PROVISIONING_ERROR_CODES,
  WIFI_PROVISIONING_PHASE_CODES,
} from '../../light-protocol/messages/wifi-provisioning'
import { type StripDevice, StripRefusal } from './light-strip-state'

/**
 * Sets the expiry from which the remaining seconds are counted. When an attempt ends is decided by
 * joinMs instead.
 */
const attemptMs = 30_000

export function wifiStateAnswer(device: StripDevice): number[] {
  assertWifi(device)
  // Attempts have no timer; they are settled when someone asks. Without this an attempt whose time
  // has come would still be shown as running.
  settleAttempt(device)
  const { stored, candidate, attemptId, lastError, networkReason } = device.state.wifi
  // A stored network doesn't count as connected while another attempt runs: the flags are then 1 |
  // 2 = 3, and 1 | 4 = 5 once it has ended.
  const isConnected = stored !== null && !candidate
  const remainingSeconds = candidate ? Math.ceil((candidate.expiresAt - device.now()) / 1000) : 0
  return [
    WIFI_PROVISIONING_PHASE_CODES[phaseOf(device)],
    (stored ? 1 : 0) | (candidate ? 2 : 0) | (isConnected ? 4 : 0),
    ...packUint16LE(remainingSeconds),
    ...packUint16LE(attemptId),
    WIFI_PROVISIONING_ERROR_CODES[lastError],
    networkReason,
  ]
}

/**
 * The order matters: a running attempt hides earlier results, and a failed one shows as failed
 * even if an older network is still stored.
 */
function phaseOf({ state: { wifi } }: StripDevice): WifiProvisioningPhase {
  if (wifi.candidate) return 'applying'
  if (wifi.lastError !== 'none') return 'failed'
  return wifi.stored ? 'connected' : 'idle'
}

export function takeWifiCredentials(device: StripDevice, payload: Uint8Array): number[] {
  assertWifi(device)
  const { wifi } = device.state
  const credentials = decodeCredentials(payload)
  if (!credentials || validateWifiNetworkCredentials(credentials) !== null) {
    wifi.lastError = 'invalidCredentials'
    // The refusal brings the state answer as its data, which follows the header just as in a
    // success.
    throw new StripRefusal(OrvoBleStatus.invalidParameter, wifiStateAnswer(device))
  }
  const startedAt = device.now()
  // The network stored before stays until this attempt succeeds. A new attempt replaces one that
  // still runs.
  wifi.candidate = { ...credentials, joinsAt: startedAt + wifi.joinMs, expiresAt: startedAt + attemptMs }
  // Attempt ids run from 1 to 65535 and then return to 1, so 0 means that there was no attempt
  // yet.
  wifi.attemptId = (wifi.attemptId % 0xffff) + 1
  wifi.lastError = 'none'
  return wifiStateAnswer(device)
}

export function cancelWifi(device: StripDevice): number[] {
  assertWifi(device)
  // An attempt whose time has already come ends with its own result first and can't be cancelled
  // any more.
  settleAttempt(device)
  const { wifi } = device.state
  if (wifi.candidate) wifi.lastError = 'cancelled'
  wifi.candidate = null
  return wifiStateAnswer(device)
}

/** An attempt ends by itself once its time has come. */
function settleAttempt({ state: { wifi }, now }: StripDevice): void {
  // The outcome 'none' means no error, so only then is the candidate stored, without its two
  // times. After a failure the older network stays.
  if (!wifi.candidate || now() < wifi.candidate.joinsAt) return
  const { ssid, password, hidden } = wifi.candidate
  if (wifi.outcome === 'none') wifi.stored = { ssid, password, hidden }
  wifi.lastError = wifi.outcome
  wifi.candidate = null
}

function decodeCredentials(payload: Uint8Array): WifiNetworkCredentials | null {
  const [hidden = 0, ssidLength = 0, passwordLength = 0] = payload
  // The lengths must add up exactly. They count bytes, not characters: a name of 4 and a password
  // of 8 make 15 bytes, with the password starting at 7.
  if (payload.length !== 3 + ssidLength + passwordLength) return null
  const text = (start: number, length: number) =>
    new TextDecoder().decode(payload.subarray(start, start + length))
  return {
    ssid: text(3, ssidLength),
    password: text(3 + ssidLength, passwordLength),
    hidden: hidden === 1,
  }
}

function assertWifi({ hardware }: StripDevice): void {
  if (!(hardware.featureBits & ORVO_BLE_FEATURE_WIFI_PROVISIONING)) {
    throw new StripRefusal(OrvoBleStatus.unsupported)
  }
}
