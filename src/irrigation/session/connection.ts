import type { BleConnection, BleNotificationSubscription } from '../../ble'
import { createQueue } from '../../platform/queue'
import { DEVICE_CAPABILITIES, type TidroModelCapabilities } from '../model/controller-model'
import type { TidroProgram } from '../model/programs/program'
import { type DecodedFrame, DeviceCommandFactory } from '../protocol'
import { type TidroCommandOptions, TidroCommandQueue, type TidroTraceObservers } from './command-queue'
import { tidroCommandTransport } from './command-transport'
import { TIDRO_CHARACTERISTICS, type TidroTiming } from './gatt-profile'
import type { TidroSessionFeed } from './session-feed'
import type { TidroProtocolCapabilities, TidroSessionSnapshot, TidroSessionTarget } from './session-snapshot'

/** One link to a controller. Once it is closed, it no longer touches the session's snapshot. */
export class TidroConnection {
  readonly target: TidroSessionTarget
  readonly model: TidroModelCapabilities
  readonly link: BleConnection
  readonly timing: TidroTiming
  readonly feed: TidroSessionFeed
  readonly commands: DeviceCommandFactory
  /** For work of several commands that other such work would spoil. */
  readonly inTurn = createQueue()
  /** As the controller has told or taken it on this link; undefined while nobody knows. */
  program: TidroProgram | null | undefined
  isClockBeingSet = false
  readonly #queue: TidroCommandQueue
  #notifications: BleNotificationSubscription | null = null
  #isClosed = false

  constructor(
    { target, link, timing, feed }: Pick<TidroConnection, 'target' | 'link' | 'timing' | 'feed'>,
    options: TidroTraceObservers & { onReport: (report: DecodedFrame) => void },
  ) {
    this.target = target
    this.model = DEVICE_CAPABILITIES[target.advertised.model]
    this.link = link
    this.timing = timing
    this.feed = feed
    this.commands = new DeviceCommandFactory(this.model)
    this.#queue = new TidroCommandQueue(tidroCommandTransport(link.transport), {
      ...options,
      chunkDelayMs: timing.writeChunkDelayMs,
    })
  }

  async listen(onError: (error: Error) => void) {
    this.#notifications = await this.link.transport.subscribe(
      TIDRO_CHARACTERISTICS.notify,
      (bytes) => this.#queue.acceptNotification(bytes),
      { transactionLabel: 'tidro-notifications', onError },
    )
  }

  async measureSignal() {
    const rssi = await this.link.transport.signalStrength().catch(() => null)
    this.publish({ rssi })
  }

  /** Empty when the controller doesn't tell. */
  async readFirmwareVersion(): Promise<string> {
    try {
      const bytes = await this.link.transport.read(TIDRO_CHARACTERISTICS.firmware, {
        transactionLabel: 'tidro-firmware-version',
      })
      return String.fromCharCode(...bytes)
        .replaceAll('\0', '')
        .trim()
    } catch {
      return ''
    }
  }

  /** Gives the controller's answer. */
  async run(frame: Uint8Array, options?: TidroCommandOptions): Promise<DecodedFrame> {
    // The link may serve the next connection by now.
    if (this.#isClosed) throw new Error('tidro_session_closed')
    return this.#queue.execute(frame, { timeoutMs: this.timing.commandTimeoutMs, ...options })
  }

  /** For a question that not every firmware answers. */
  ask(frame: Uint8Array, options?: TidroCommandOptions): Promise<DecodedFrame> {
    const { compatibilityReadTimeoutMs, compatibilityReadRetryCount } = this.timing
    return this.run(frame, {
      timeoutMs: compatibilityReadTimeoutMs,
      retryCount: compatibilityReadRetryCount,
      ...options,
    })
  }

  publish(changes: Partial<TidroSessionSnapshot>) {
    if (!this.#isClosed) this.feed.publish(changes)
  }

  /** Keeps what the firmware has shown that it can answer. */
  learn(findings: Partial<TidroProtocolCapabilities>) {
    const { protocolCapabilities } = this.feed.snapshot
    if (protocolCapabilities) this.publish({ protocolCapabilities: { ...protocolCapabilities, ...findings } })
  }

  /** The link itself stays. */
  async close() {
    this.#isClosed = true
    this.#queue.cancel('tidro_session_closed')
    try {
      await this.#notifications?.remove()
    } catch {
      // They ended with the link.
    }
  }
}
