// Reads, writes and notifications of connected peripherals. What comes too late for its session is refused.

import { decodeBase64, encodeBase64 } from '../../platform/base64'
import type { BleCharacteristicRef, BluetoothManager, BluetoothValueListener } from '../../platform/bluetooth'
import { BleFoundationError, bleErrorDiagnostic, normalizeBleError } from '../ble-error'
import type { BleTrace } from '../trace'
import { BleNotifications } from './notifications'
import type { BleSession } from './session'
import type { BleSessionState } from './session-state'
import type {
  BleNotificationSubscription,
  BleReadOptions,
  BleSubscribeOptions,
  BleWriteOptions,
} from './session-transport'
import type { BleSessions } from './sessions'
import { OPERATION_TIMEOUT_MS, withTimeout } from './timeout'
import type { NextTransactionId } from './transaction-ids'

/**
 * The states of preparation aren't among them, so the link can be used before the session is
 * 'ready'.
 */
const statesWithoutLink: readonly BleSessionState[] = ['idle', 'scanning', 'disconnected', 'error']

/**
 * Keeps nothing between calls. Subscriptions are stored with their session, and the generation in
 * each transaction id ties an operation to the session that began it.
 */
export class BleGatt {
  readonly #manager: BluetoothManager
  readonly #sessions: BleSessions
  readonly #trace: BleTrace
  readonly #now: () => number
  readonly #nextTransactionId: NextTransactionId

  constructor({
    manager,
    sessions,
    trace,
    now,
    nextTransactionId,
  }: {
    manager: BluetoothManager
    sessions: BleSessions
    trace: BleTrace
    now: () => number
    nextTransactionId: NextTransactionId
  }) {
    this.#manager = manager
    this.#sessions = sessions
    this.#trace = trace
    this.#now = now
    this.#nextTransactionId = nextTransactionId
  }

  isCurrent(session: BleSession) {
    return this.#sessions.isCurrent(session)
  }

  async isConnected(session: BleSession): Promise<boolean> {
    this.#assertUsable(session)
    try {
      // The await lets the catch see a rejection. Unlike isLinkUp, this tells the caller that the
      // phone couldn't answer.
      return await this.#manager.isConnected(session.peripheralId)
    } catch (failure) {
      throw normalizeBleError(failure)
    }
  }

  async signalStrength(session: BleSession): Promise<number | null> {
    this.#assertUsable(session)
    return this.#manager.signalStrength(session.peripheralId)
  }

  read(session: BleSession, characteristic: BleCharacteristicRef, options: BleReadOptions = {}) {
    return this.#operate('read', session, options, {
      run: async (transactionId) => {
        const value = await this.#manager.read(session.peripheralId, characteristic, transactionId)
        return decodeBase64(value ?? '')
      },
      // The trace gets the number of bytes, not the bytes themselves. After a failed read there is
      // no number either.
      describe: (bytes) => (bytes ? { byteLength: bytes.length } : {}),
    })
  }

  write(
    session: BleSession,
    characteristic: BleCharacteristicRef,
    bytes: ArrayLike<number>,
    { withResponse = true, ...options }: BleWriteOptions = {},
  ): Promise<void> {
    return this.#operate('write', session, options, {
      run: (transactionId) => {
        // Takes a copy before the first wait, so the caller may change the array afterwards.
        // Numbers outside a byte wrap around: 256 becomes 0 and -1 becomes 255.
        const value = encodeBase64(Uint8Array.from(bytes))
        const how = { withResponse, transactionId }
        return this.#manager.write(session.peripheralId, characteristic, value, how)
      },
      // The length is known beforehand, so a failed write is traced with it too.
      describe: () => ({ byteLength: bytes.length, withResponse }),
    })
  }

  async subscribe(
    session: BleSession,
    characteristic: BleCharacteristicRef,
    onValue: (bytes: Uint8Array) => void,
    { transactionLabel: label = 'notify', onError = () => {} }: BleSubscribeOptions = {},
  ): Promise<BleNotificationSubscription> {
    this.#assertUsable(session)
    this.#sessions.markUsed(session)
    // One id serves as the key among the session's notifications and as the handle by which
    // remove() cancels.
    const transactionId = this.#nextTransactionId(session.generation, label)
    const parts = { sessions: this.#sessions, trace: this.#trace }
    const notifications = new BleNotifications(parts, { session, transactionId, label }, { onValue, onError })
    const monitoring = this.#monitor(session, characteristic, notifications, transactionId, label)
    session.notifications.set(transactionId, monitoring)
    this.#trace.record({
      name: 'ble.gatt.notification.subscribed',
      detailOnly: true,
      data: { ...this.#sessions.eventDataOf(session), operation: label },
    })

    let isRemoved = false
    return {
      remove: async () => {
        // A second call returns at once, even while the first is still cancelling.
        if (isRemoved) return
        isRemoved = true
        // Comes first, since values may still arrive until the phone has ended the monitoring.
        notifications.stop()
        monitoring.remove()
        await this.#cancel(transactionId)
      },
    }
  }

  async #operate<Result>(
    kind: 'read' | 'write',
    session: BleSession,
    { timeoutMs = OPERATION_TIMEOUT_MS, transactionLabel = kind }: BleReadOptions,
    {
      run,
      describe,
    }: {
      run: (transactionId: string) => Promise<Result>
      /** What the log may know of the bytes; called without a result after a failure. */
      describe: (result?: Result) => Readonly<Record<string, unknown>>
    },
  ): Promise<Result> {
    // Stands outside the try: a call refused here is neither traced as a failure nor able to end
    // the session.
    this.#assertUsable(session)
    const startedAt = this.#now()
    this.#sessions.markUsed(session)
    const transactionId = this.#nextTransactionId(session.generation, transactionLabel)
    const dataOf = (result?: Result) => ({
      ...this.#sessions.eventDataOf(session),
      operation: transactionLabel,
      ...describe(result),
      elapsedMs: this.#now() - startedAt,
    })
    try {
      // Giving up the wait doesn't stop the phone, so its operation is cancelled as well.
      const onTimeout = () => void this.#cancel(transactionId)
      const result = await withTimeout(run(transactionId), timeoutMs, { onTimeout })
      // The session may have ended or been replaced during the wait. A result that arrives then is
      // dropped, and the operation counts as failed.
      this.#assertUsable(session)
      this.#trace.record({
        name: `ble.gatt.${kind}.completed`,
        detailOnly: true,
        sampleKey: `${kind}:${this.#trace.deviceRef(session.peripheralId)}:${transactionLabel}`,
        data: dataOf(result),
      })
      return result
    } catch (failure) {
      const name = `ble.gatt.${kind}.failed`
      const error = normalizeBleError(failure)
      this.#trace.keepFailure(name, session, failure, { operation: transactionLabel })
      this.#trace.record({ name, level: 'warning', data: { ...dataOf(), ...bleErrorDiagnostic(error) } })
      // Awaited before the throw, so whoever catches the error already finds the session ended if
      // the device is gone.
      await this.#endIfGone(session, error)
      throw error
    }
  }

  /** A failed operation ends the session only when the device is gone. */
  async #endIfGone(session: BleSession, error: BleFoundationError) {
    // The session is asked after first: an old one must not end its successor, and the phone is
    // spared a question. As isLinkUp takes silence for no, a phone that can't answer ends the
    // session too.
    if (!this.isCurrent(session) || (await isLinkUp(this.#manager, session.peripheralId))) return
    await this.#sessions.invalidate(session, error, 'ble.gatt.session-invalidated')
  }

  #monitor(
    session: BleSession,
    characteristic: BleCharacteristicRef,
    listener: BluetoothValueListener,
    transactionId: string,
    operation: string,
  ) {
    try {
      // The try catches only what is thrown as monitoring starts; later errors go to the listener.
      return this.#manager.monitor(session.peripheralId, characteristic, listener, transactionId)
    } catch (failure) {
      this.#trace.keepFailure('ble.gatt.notification.subscribe-failed', session, failure, { operation })
      throw normalizeBleError(failure)
    }
  }

  async #cancel(transactionId: string) {
    try {
      await this.#manager.cancelTransaction(transactionId)
    } catch {
      // The operation is over already.
    }
  }

  #assertUsable(session: BleSession) {
    // A replaced session is told so even where its state has no link either, because this check
    // comes first.
    if (!this.isCurrent(session)) throw new BleFoundationError('ble_stale_session', false)
    if (statesWithoutLink.includes(session.state)) throw new BleFoundationError('ble_not_connected', true)
  }
}

/** A question that the phone can't answer counts as no. */
export async function isLinkUp(manager: BluetoothManager, peripheralId: string): Promise<boolean> {
  try {
    // Without the await a rejection would pass the catch by and reach the caller.
    return await manager.isConnected(peripheralId)
  } catch {
    return false
  }
}
