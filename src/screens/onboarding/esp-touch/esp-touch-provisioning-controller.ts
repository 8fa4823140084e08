/*
 * Drives the hand-over of the phone's Wi-Fi as a small state machine around a service that can
 * read the network, start a task and cancel it. A read has to succeed first, because start does
 * nothing without a network. Progress and failures reach subscribers as snapshots instead of
 * rejected promises. Reads and starts remember the operation number they began with and compare it
 * before publishing, so a replaced task can't overwrite newer state. After dispose, calls to read,
 * start or cancel have no effect.
 */
import { callListeners } from '../../../platform/listeners'
import { startLimit } from '../../../platform/wait'
import {
  cancelEspTouchProvisioning,
  type EspTouchNetworkInfo,
  type EspTouchResult,
  getEspTouchNetworkInfo,
  startEspTouchProvisioning,
} from './esp-touch-bridge'
import { EspTouchError, type EspTouchErrorCode, normalizeEspTouchError } from './esp-touch-error'

export type EspTouchProvisioningSnapshot = {
  status: 'idle' | 'reading-network' | 'ready' | 'provisioning' | 'succeeded' | 'failed' | 'cancelled'
  /** The last one that could be read. */
  network: EspTouchNetworkInfo | null
  result: EspTouchResult | null
  errorCode: EspTouchErrorCode | null
  errorMessage: string | null
}

export type EspTouchService = {
  getNetworkInfo(interactive: boolean): Promise<EspTouchNetworkInfo>
  start(password: string): Promise<EspTouchResult>
  cancel(): void
}

const phoneService: EspTouchService = {
  getNetworkInfo: getEspTouchNetworkInfo,
  start: startEspTouchProvisioning,
  cancel: cancelEspTouchProvisioning,
}

/** Reads the phone's network, then hands it to a device nearby. Failures stand in the snapshot. */
export class EspTouchProvisioningController {
  readonly #service: EspTouchService
  readonly #timeoutMs: number
  readonly #listeners = new Set<(snapshot: EspTouchProvisioningSnapshot) => void>()
  #value: EspTouchProvisioningSnapshot = { status: 'idle', network: null, ...noOutcome }
  /** Rises with every read, start and cancel: outcomes of earlier ones no longer count. */
  #operation = 0
  /**
   * Does nothing until the first start, so #supersede can call it without asking whether a limit
   * is running.
   */
  #stopLimit = () => {}
  #isDisposed = false

  constructor(service = phoneService, timeoutMs = 70_000) {
    this.#service = service
    this.#timeoutMs = timeoutMs
  }

  get snapshot(): EspTouchProvisioningSnapshot {
    return this.#value
  }

  /** The listener hears the present snapshot at once. */
  subscribe(listener: (snapshot: EspTouchProvisioningSnapshot) => void): () => void {
    this.#listeners.add(listener)
    callListeners([listener], this.#value)
    return () => void this.#listeners.delete(listener)
  }

  async loadNetwork(interactive: boolean): Promise<void> {
    if (this.#isDisposed || this.#value.status === 'provisioning') return
    const operation = ++this.#operation
    this.#publish({ status: 'reading-network' })
    const news = await this.#service
      .getNetworkInfo(interactive)
      .then((network) => ({ status: 'ready', network }) as const, failed)
    if (operation === this.#operation) this.#publish(news)
  }

  async start(password: string): Promise<void> {
    const { status, network } = this.#value
    if (this.#isDisposed || status === 'provisioning' || !network) return
    const operation = ++this.#operation
    this.#publish({ status: 'provisioning' })
    // The service may take longer than the limit, so the race needs a rejection of its own. The
    // limit also cancels the service, since losing the race doesn't end its work.
    const tooLate = new Promise<never>((_, reject) => {
      this.#stopLimit = startLimit(this.#timeoutMs, () => {
        this.#service.cancel()
        reject(new EspTouchError('timeout'))
      })
    })
    const news = await Promise.race([this.#service.start(password), tooLate]).then(
      (result) => ({ status: 'succeeded', result }) as const,
      failed,
    )
    // This check comes before the limit is stopped: after a cancel and a new start, #stopLimit
    // already belongs to the newer task, which would otherwise lose its timeout.
    if (operation !== this.#operation) return
    this.#stopLimit()
    this.#publish(news)
  }

  cancel(): void {
    if (this.#isDisposed) return
    // Superseding makes a rejection that the service's cancel may cause count as stale, so the
    // status stays 'cancelled' instead of turning to 'failed'.
    this.#supersede()
    this.#service.cancel()
    this.#publish({ status: 'cancelled' })
  }

  dispose(): void {
    if (this.#isDisposed) return
    if (this.#value.status === 'provisioning') this.#service.cancel()
    this.#isDisposed = true
    this.#supersede()
    this.#listeners.clear()
  }

  #supersede() {
    this.#operation += 1
    this.#stopLimit()
  }

  #publish(news: Partial<EspTouchProvisioningSnapshot>) {
    // noOutcome lies between the old value and the news: a new start after a timeout clears
    // errorCode, while network stays until a read brings another.
    this.#value = { ...this.#value, ...noOutcome, ...news }
    callListeners(this.#listeners, this.#value)
  }
}

const noOutcome = { result: null, errorCode: null, errorMessage: null }

function failed(failure: unknown) {
  const { code, message } = normalizeEspTouchError(failure)
  return { status: 'failed', errorCode: code, errorMessage: message } as const
}
