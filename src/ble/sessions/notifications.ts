/*
 * Passes what the phone reports for one notification transaction on to one subscriber as decoded
 * bytes, and turns the first reported error into the end of the whole session. Whether a report
 * still counts rests on shared state: the transaction id must be a key in the session's
 * `notifications` map, and the session must be the current generation. Reports that arrive once
 * either has lapsed are dropped silently.
 */
import { decodeBase64 } from '../../platform/base64'
import type { BluetoothValueListener } from '../../platform/bluetooth'
import { callListeners } from '../../platform/listeners'
import { BleFoundationError, bleErrorDiagnostic, normalizeBleError } from '../ble-error'
import type { BleTrace } from '../trace'
import type { BleSession } from './session'
import type { BleSessions } from './sessions'

/** One subscriber's notifications. They end with the first error, and the session with them. */
export class BleNotifications implements BluetoothValueListener {
  readonly #sessions: BleSessions
  readonly #trace: BleTrace
  readonly #session: BleSession
  readonly #transactionId: string
  readonly #label: string
  readonly #subscriber: { onValue: (bytes: Uint8Array) => void; onError: (error: BleFoundationError) => void }

  constructor(
    { sessions, trace }: { sessions: BleSessions; trace: BleTrace },
    { session, transactionId, label }: { session: BleSession; transactionId: string; label: string },
    subscriber: { onValue: (bytes: Uint8Array) => void; onError: (error: BleFoundationError) => void },
  ) {
    this.#sessions = sessions
    this.#trace = trace
    this.#session = session
    this.#transactionId = transactionId
    this.#label = label
    this.#subscriber = subscriber
  }

  stop() {
    // Takes out only the map entry, without calling `remove()` on the subscription stored there.
    // `stopListening` will not find that subscription afterwards.
    this.#session.notifications.delete(this.#transactionId)
  }

  onValue(value: string | null) {
    if (!this.#isWanted || value === null) return
    try {
      const bytes = decodeBase64(value)
      const data = this.#eventData
      this.#trace.record({
        name: 'ble.gatt.notification.received',
        detailOnly: true,
        sampleKey: `notify:${data.deviceRef}:${this.#label}`,
        data: { ...data, byteLength: bytes.length },
      })
      this.#subscriber.onValue(bytes)
    } catch {
      // Reached when decoding, tracing or the subscriber's own callback throws. The map entry
      // stays, so the next value is still delivered.
      callListeners([this.#subscriber.onError], new BleFoundationError('ble_native_error', false))
    }
  }

  onError(failure: unknown) {
    if (!this.#isWanted) return
    // Comes before the subscriber is told, so that a second error or a late value finds the
    // transaction unwanted and `onError` is not repeated.
    this.stop()
    const name = 'ble.gatt.notification.failed'
    const error = normalizeBleError(failure)
    this.#trace.keepFailure(name, this.#session, failure, { operation: this.#label })
    callListeners([this.#subscriber.onError], error)
    this.#trace.record({
      name,
      level: 'warning',
      data: { ...this.#eventData, ...bleErrorDiagnostic(error) },
    })
    // Not awaited. If the subscriber has already replaced the session from within `onError`,
    // `invalidate` sees an outdated generation and returns.
    void this.#sessions.invalidate(this.#session, error, 'ble.gatt.notification-session-invalidated')
  }

  get #isWanted() {
    return this.#session.notifications.has(this.#transactionId) && this.#sessions.isCurrent(this.#session)
  }

  get #eventData() {
    return { ...this.#sessions.eventDataOf(this.#session), operation: this.#label }
  }
}
