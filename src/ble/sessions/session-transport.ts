import type { BleCharacteristicRef } from '../../platform/bluetooth'
import type { BleFoundationError } from '../ble-error'
import type { BleGatt } from './gatt'
import type { BleSession } from './session'

/**
 * The way to one connected device. It belongs to one generation of the session: once the link has ended or was
 * opened anew, every operation fails with "ble_stale_session".
 */
export type BleSessionTransport = {
  readonly peripheralId: string
  readonly driverId: string
  readonly generation: number
  isCurrent(): boolean
  isConnected(): Promise<boolean>
  /** How well the phone hears the device now, in dBm; null where it can't tell. */
  signalStrength(): Promise<number | null>
  read(characteristic: BleCharacteristicRef, options?: BleReadOptions): Promise<Uint8Array>
  /** Each value counts modulo 256. */
  write(
    characteristic: BleCharacteristicRef,
    bytes: ArrayLike<number>,
    options?: BleWriteOptions,
  ): Promise<void>
  /** Completes when the phone has taken the request, not with the first notification. */
  subscribe(
    characteristic: BleCharacteristicRef,
    onValue: (bytes: Uint8Array) => void,
    options?: BleSubscribeOptions,
  ): Promise<BleNotificationSubscription>
}

export type BleReadOptions = { timeoutMs?: number; transactionLabel?: string }

export type BleWriteOptions = BleReadOptions & { withResponse?: boolean }

export type BleSubscribeOptions = {
  transactionLabel?: string
  onError?: (error: BleFoundationError) => void
}

export type BleNotificationSubscription = { remove(): Promise<void> }

export class BleSessionTransportImpl implements BleSessionTransport {
  readonly peripheralId: string
  readonly driverId: string
  readonly generation: number
  readonly #gatt: BleGatt
  readonly #session: BleSession

  constructor(gatt: BleGatt, session: BleSession) {
    this.peripheralId = session.peripheralId
    this.driverId = session.driver.id
    this.generation = session.generation
    this.#gatt = gatt
    this.#session = session
  }

  isCurrent() {
    return this.#gatt.isCurrent(this.#session)
  }

  isConnected() {
    return this.#gatt.isConnected(this.#session)
  }

  signalStrength() {
    return this.#gatt.signalStrength(this.#session)
  }

  read(characteristic: BleCharacteristicRef, options?: BleReadOptions) {
    return this.#gatt.read(this.#session, characteristic, options)
  }

  write(characteristic: BleCharacteristicRef, bytes: ArrayLike<number>, options?: BleWriteOptions) {
    return this.#gatt.write(this.#session, characteristic, bytes, options)
  }

  subscribe(
    characteristic: BleCharacteristicRef,
    onValue: (bytes: Uint8Array) => void,
    options?: BleSubscribeOptions,
  ) {
    return this.#gatt.subscribe(this.#session, characteristic, onValue, options)
  }
}
