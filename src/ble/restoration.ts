// The connections that iOS kept while the app wasn't running. They wait for a driver and for a permission.

import type { BluetoothDevice } from '../platform/bluetooth'
import { mapAdvertisement } from './advertisement'
import { normalizeBleError } from './ble-error'
import type { BleConnectionRequest } from './connector'
import type { BleDriverRegistry } from './driver-registry'
import type { BleTrace } from './trace'

const retryDelayMs = 1000

/** Decides whether a connection that the system kept for the app is taken up again. */
export type BleRestorationAuthorizer = (request: BleConnectionRequest) => boolean | Promise<boolean>

type Parts = {
  registry: BleDriverRegistry
  trace: BleTrace
  now: () => number
  resume: (request: BleConnectionRequest) => Promise<unknown>
  /** Gives the phone's link up. */
  refuse: (peripheralId: string) => Promise<unknown>
}

export class BleRestoration {
  readonly #parts: Parts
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
    if (this.#isStopped || !authorizer || this.#parts.registry.list().length === 0) return
    for (const device of this.#waiting.splice(0)) await this.#settle(device, authorizer)
  }

  async #settle(device: BluetoothDevice, authorizer: BleRestorationAuthorizer) {
    const { registry, now, resume, refuse } = this.#parts
    const advertisement = mapAdvertisement(device, now())
    const [match] = registry.match(advertisement)
    if (!match) {
      this.#waiting.push(device)
      return
    }

    const epoch = this.#authorizationEpoch
    const request = { peripheralId: device.id, driverId: match.driver.id, advertisement }
    const isAllowed = await isAuthorized(authorizer, request)
    if (epoch !== this.#authorizationEpoch || this.#authorizer !== authorizer) {
      this.#waiting.push(device)
      return
    }
    if (!isAllowed) {
      await refuse(device.id).catch(() => {})
      return
    }
    try {
      await resume(request)
    } catch (error) {
      if (!normalizeBleError(error).retryable) return
      this.#waiting.push(device)
      this.#retryLater()
    }
  }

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

async function isAuthorized(authorizer: BleRestorationAuthorizer, request: BleConnectionRequest) {
  try {
    return (await authorizer(request)) === true
  } catch {
    return false
  }
}
