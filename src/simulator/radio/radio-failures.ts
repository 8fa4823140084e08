// Numbers and texts are those of the phones' Bluetooth library: the app reads the phrases in them.

import type { BluetoothFailure, BluetoothState } from '../../platform/bluetooth'

export const managerDestroyed = () => failure(1, 'BleManager was destroyed')

/**
 * Also ends a connection attempt that a newer one replaces or that disconnect gives up.
 */
export const operationCancelled = () => failure(2, 'Operation was cancelled')

export const connectionFailed = (deviceId: string) => failure(200, `Device ${deviceId} connection failed`)

/**
 * For a link that was there and went; a call that finds no link at all gets deviceNotConnected.
 */
export const deviceDisconnected = (deviceId: string) => failure(201, `Device ${deviceId} was disconnected`)

export const deviceAlreadyConnected = (deviceId: string) =>
  failure(203, `Device ${deviceId} is already connected`)

export const deviceNotConnected = (deviceId: string) => failure(205, `Device ${deviceId} is not connected`)

export const discoveryFailed = (deviceId: string) =>
  failure(300, `Services discovery failed for device ${deviceId}`)

/**
 * Given when services are listed too early. Looking up a single one too early gives
 * serviceNotFound.
 */
export const servicesNotDiscovered = (deviceId: string) =>
  failure(303, `Services not discovered for device ${deviceId}`)

export const serviceNotFound = (deviceId: string, service: string) =>
  failure(302, `Service ${service} for device ${deviceId} not found`)

export const characteristicNotFound = (characteristic: string) =>
  failure(404, `Characteristic ${characteristic} not found`)

/**
 * Without a cause, as when the characteristic doesn't allow the write, the reason stays null.
 */
export const characteristicWriteFailed = (characteristic: string, cause?: unknown) =>
  failure(401, `Characteristic ${characteristic} write failed`, reasonOf(cause))

export const characteristicReadFailed = (characteristic: string, cause?: unknown) =>
  failure(402, `Characteristic ${characteristic} read failed`, reasonOf(cause))

/**
 * Serves a monitor that can't begin as well as one that breakNotifications ends.
 */
export const notifyChangeFailed = (characteristic: string) =>
  failure(403, `Characteristic ${characteristic} notify change failed`)

export const scanStartFailed = () => failure(600, 'Cannot start scanning operation')

/**
 * PoweredOn is excluded by type, so callers rule it out first. PoweredOff, for example, gives code
 * 102.
 */
export function radioUnusable(state: Exclude<BluetoothState, 'PoweredOn'>) {
  const { code, message } = unusable[state]
  return failure(code, message)
}

/**
 * Looked up by state, so a state added to BluetoothState needs an entry here as well.
 */
const unusable = {
  Unsupported: { code: 100, message: 'BluetoothLE is unsupported on this device' },
  Unauthorized: { code: 101, message: 'Use of BluetoothLE is unauthorized' },
  PoweredOff: { code: 102, message: 'BluetoothLE is powered off' },
  Unknown: { code: 103, message: 'BluetoothLE is in unknown state' },
  Resetting: { code: 104, message: 'BluetoothLE is resetting' },
}

/**
 * Only an Error has a message to pass on; a device that rejects with a plain string leaves the
 * reason null.
 */
const reasonOf = (cause: unknown) => (cause instanceof Error ? cause.message : null)

/**
 * A real Error with the library's fields assigned to it, so it can be thrown, used as an abort
 * reason and matched by its message.
 */
const failure = (errorCode: number, message: string, reason: string | null = null): BluetoothFailure =>
  Object.assign(new Error(message), {
    reason,
    errorCode,
    iosErrorCode: null,
    attErrorCode: null,
    androidErrorCode: null,
  })
