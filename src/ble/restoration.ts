// The connections that iOS kept while the app wasn't running. They wait for a driver and for a permission.

import type { BluetoothDevice, BluetoothManager } from '../platform/bluetooth'
import { type BleAdvertisement, mapAdvertisement } from './advertisement'
import { normalizeBleError } from './ble-error'
import type { BleDriverRegistry } from './driver-registry'
import type { BleConnectionRequest } from './sessions/connector'
import { isLinkUp } from './sessions/gatt'
import { OPERATION_TIMEOUT_MS, withTimeout } from './sessions/timeout'
import type { NextTransactionId } from './sessions/transaction-ids'
import type { BleTrace } from './trace'

/**
 * The same pause serves both reasons to try again: a link that is up but has named no services,
 * and a resume that failed with a retryable error.
 */
const retryDelayMs = 1000

/** Decides whether a connection that the system kept for the app is taken up again. */
export type BleRestorationAuthorizer = (request: BleConnectionRequest) => boolean | Promise<boolean>

type Parts = {
  registry: BleDriverRegistry
  trace: BleTrace
  now: () => number
  nextTransactionId: NextTransactionId
  manager: () => BluetoothManager
  resume: (request: BleConnectionRequest) => Promise<unknown>
}

export class BleRestoration {
  readonly #parts: Parts
  /**
   * Devices without a verdict yet. A round empties the list, and #settle puts back those it
   * couldn't decide on.
   */
  #waiting: BluetoothDevice[] = []
  #authorizer: BleRestorationAuthorizer | null = null
  /** Tells the present authorizer from one that was taken away and set again. */
  #authorizationEpoch = 0
  #running: Promise<void> | null = null
  #isRequested = false
  #isStopped = false
  #retryTimer: ReturnType<typeof setTimeout> | undefined

  constructor(parts: Parts) {
    this.#parts = parts
  }

  receive(devices: readonly BluetoothDevice[] | null) {
    if (!devices) return
    this.#waiting.push(...devices)
    this.#parts.trace.record({
      name: 'ble.state-restoration.received',
      data: { peripheralCount: devices.length },
    })
    void this.resume()
  }

  /** Completes when the connections that wait have been dealt with. */
  async setAuthorizer(authorizer: BleRestorationAuthorizer | null) {
    // Raised even when the same function is set again. Set at epoch 1, taken away at 2 and set
    // anew at 3, it is asked afresh: an answer to a question from epoch 1 no longer counts.
    this.#authorizationEpoch += 1
    this.#authorizer = authorizer
    if (authorizer) await this.resume()
    else this.#cancelRetry()
  }

  stop() {
    this.#isStopped = true
    void this.setAuthorizer(null)
  }

  /** Goes through the waiting connections, once more if it is at it already. */
  resume(): Promise<void> {
    this.#isRequested = true
    // #runRounds awaits before it sets #running to null, so this assignment comes first. Calls
    // during a round only raise the flag, which brings one more round however many calls there
    // were.
    this.#running ??= this.#runRounds()
    return this.#running
  }

  async #runRounds() {
    do {
      this.#isRequested = false
      await this.#runRound()
    } while (this.#isRequested)
    this.#running = null
  }

  async #runRound() {
    const authorizer = this.#authorizer
    // Checked before the list is emptied, so the devices stay for a later round.
    if (this.#isStopped || !authorizer || this.#parts.registry.list().length === 0) return
    // Takes all out first: what #settle puts back waits for another round instead of passing
    // through this loop again.
    for (const device of this.#waiting.splice(0)) await this.#settle(device, authorizer)
  }

  async #settle(device: BluetoothDevice, authorizer: BleRestorationAuthorizer) {
    const { registry, manager, resume } = this.#parts
    const advertisement = await this.#describe(device)
    const [match] = registry.match(advertisement)
    if (!match) {
      this.#waiting.push(device)
      // A device that named its services but fits no driver waits without a timer, until something
      // else calls resume.
      const hasAnswered = advertisement.serviceUuids.length > 0
      if (!hasAnswered && (await isLinkUp(manager(), device.id))) this.#retryLater()
      return
    }

    const epoch = this.#authorizationEpoch
    const request = { peripheralId: device.id, driverId: match.driver.id, advertisement }
    const isAllowed = await isAuthorized(authorizer, request)
    // Without this check, an answer from an authorizer that has since been removed could still
    // resume or cut the link.
    if (epoch !== this.#authorizationEpoch || this.#authorizer !== authorizer) {
      this.#waiting.push(device)
      return
    }
    if (!isAllowed) {
      await manager()
        .disconnect(device.id)
        .catch(() => {})
      return
    }
    try {
      await resume(request)
    } catch (error) {
      // An error that can't be retried drops the device: it is no longer in the list.
      if (!normalizeBleError(error).retryable) return
      this.#waiting.push(device)
      this.#retryLater()
    }
  }

  /** iOS hands a link back without the device's services, by which some drivers know it. */
  async #describe(device: BluetoothDevice): Promise<BleAdvertisement> {
    const { manager, now, nextTransactionId } = this.#parts
    const advertisement = mapAdvertisement(device, now())
    const ask = async () => {
      await manager().discover(device.id, nextTransactionId(0, 'restore'))
      return manager().services(device.id)
    }
    // If the device doesn't answer in time, drivers are matched against the plain advertisement.
    try {
      return { ...advertisement, serviceUuids: await withTimeout(ask(), OPERATION_TIMEOUT_MS) }
    } catch {
      return advertisement
    }
  }

  /**
   * One timer serves all waiting devices. Without an authorizer a round would do nothing, so none
   * is set.
   */
  #retryLater() {
    if (this.#retryTimer !== undefined || !this.#authorizer) return
    this.#retryTimer = setTimeout(() => {
      this.#retryTimer = undefined
      void this.resume()
    }, retryDelayMs)
  }

  #cancelRetry() {
    clearTimeout(this.#retryTimer)
    this.#retryTimer = undefined
  }
}

/**
 * Only a plain true allows. An authorizer that throws or rejects counts as a no, and #settle then
 * disconnects the device.
 */
async function isAuthorized(authorizer: BleRestorationAuthorizer, request: BleConnectionRequest) {
  try {
    return (await authorizer(request)) === true
  } catch {
    return false
  }
}
