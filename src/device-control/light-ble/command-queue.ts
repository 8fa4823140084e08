// Requests to a light strip and their answers, over one connection. Requests are written one after the other, each
// in as many pieces as the strip needs; answers come in any order and are matched by their sequence number.

import {
  type BleCharacteristicRef,
  BleFoundationError,
  type BleNotificationSubscription,
  type BleSessionTransport,
} from '../../ble'
import {
  decodeQelBody,
  ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT,
  ORVO_BLE_MIN_PHYSICAL_FRAME_LIMIT,
  OrvoBleControl,
  OrvoBleFrame,
  OrvoBleFrameReassembler,
  OrvoBleFrameStreamDecoder,
  OrvoBleOpcode,
  OrvoBleProtocolError,
  OrvoBleResponse,
  OrvoBleSequenceAllocator,
  Qel,
  type QelBody,
  splitOrvoBleFrame,
} from '../../light-protocol'
import { createQueue } from '../../platform/queue'
import { startLimit } from '../../platform/wait'
import { failureText } from '../core'

export type FrameBuilder = (sequence: number) => OrvoBleFrame

/** Runs directly before each write of a request. When it throws, nothing more of the request is written. */
export type BeforeWrite = () => void

export type RequestOptions = {
  timeoutMs?: number
  /** A refusal counts as an answer and doesn't fail the request. */
  allowErrorResponse?: boolean
  beforeWrite?: BeforeWrite
}

type LightCommandQueueOptions = {
  responseTimeoutMs?: number
  /** Gets what the strip tells of its own accord. */
  onEvent?: (frame: OrvoBleFrame) => void
  /** Gets the reason why something received was thrown away. */
  onProtocolIssue?: (reason: string) => void
}

type PendingRequest = {
  sequence: number
  opcode: number
  stopLimit: () => void
  /** Throws for an answer that fails the request. */
  complete: (answer: OrvoBleFrame) => void
  reject: (error: unknown) => void
}

type Exchange<Answer> = {
  build: FrameBuilder
  timeoutMs: number
  read: (answer: OrvoBleFrame) => Answer
  write: (fragments: readonly Uint8Array[], request: PendingRequest) => Promise<void>
}

const usualResponseTimeoutMs = 8000

const qelAnswerOpcodes: Readonly<Record<number, number>> = {
  [Qel.readRequest]: Qel.reportData,
  [Qel.invokeRequest]: Qel.invokeResponse,
}

/** The strip may have done what it was asked, although no answer came. */
export const isResponseTimeout = (error: unknown): boolean =>
  error instanceof Error && error.message.startsWith('orvoble_response_timeout:')

export class LightCommandQueue {
  readonly #transport: BleSessionTransport
  readonly #writeCharacteristic: BleCharacteristicRef
  readonly #notifyCharacteristic: BleCharacteristicRef
  readonly #options: LightCommandQueueOptions
  readonly #sequences = new OrvoBleSequenceAllocator()
  readonly #decoder = new OrvoBleFrameStreamDecoder()
  readonly #reassembler = new OrvoBleFrameReassembler()
  readonly #pending = new Map<number, PendingRequest>()
  readonly #writeInTurn = createQueue()
  #subscription: BleNotificationSubscription | null = null
  /** Rises with every cancellation, which frees all sequence numbers. */
  #generation = 0
  #peerMaxRxFrame = ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT

  constructor(
    transport: BleSessionTransport,
    writeCharacteristic: BleCharacteristicRef,
    notifyCharacteristic: BleCharacteristicRef,
    options: LightCommandQueueOptions = {},
  ) {
    this.#transport = transport
    this.#writeCharacteristic = writeCharacteristic
    this.#notifyCharacteristic = notifyCharacteristic
    this.#options = options
  }

  async start(): Promise<void> {
    if (this.#subscription) return
    const generation = this.#generation
    const isCurrent = () => generation === this.#generation
    const subscription = await this.#transport.subscribe(
      this.#notifyCharacteristic,
      (bytes) => {
        if (isCurrent()) this.#acceptNotification(bytes)
      },
      {
        transactionLabel: 'orvoble-notify',
        onError: ({ code }) => {
          if (isCurrent()) this.cancel(`orvoble_notification_error:${code}`)
        },
      },
    )
    if (!isCurrent()) {
      await removeQuietly(subscription)
      throw new Error('orvoble_queue_cancelled')
    }
    this.#subscription = subscription
  }

  async execute(
    build: FrameBuilder,
    {
      timeoutMs = this.#options.responseTimeoutMs ?? usualResponseTimeoutMs,
      allowErrorResponse = false,
      beforeWrite,
    }: RequestOptions = {},
  ): Promise<OrvoBleResponse> {
    this.#assertUsable()
    return this.#exchange({
      build,
      timeoutMs,
      read: (answer) => {
        const response = OrvoBleResponse.decode(answer)
        return allowErrorResponse ? response : response.assertOk()
      },
      write: (fragments, { opcode }) => this.#writeFragments(fragments, `orvoble-${opcode}`, { beforeWrite }),
    })
  }

  /** Takes an encoded read or invoke request. */
  async executeQel(
    payload: Uint8Array,
    timeoutMs = usualResponseTimeoutMs,
    beforeWrite?: BeforeWrite,
  ): Promise<QelBody> {
    this.#assertUsable()
    const { opcode: requestOpcode, messageId } = decodeQelBody(payload)
    const answerOpcode = qelAnswerOpcodes[requestOpcode]
    if (answerOpcode === undefined) throw new Error('qel_request_opcode')

    return this.#exchange({
      build: (sequence) =>
        new OrvoBleFrame({
          control: OrvoBleControl.requestAck,
          sequence,
          opcode: OrvoBleOpcode.qelBody,
          payload,
        }),
      timeoutMs,
      read: (answer) => {
        const body = decodeQelBody(answer.payload)
        if (body.messageId !== messageId || body.opcode !== answerOpcode) {
          throw new Error('qel_response_message_or_opcode_mismatch')
        }
        return body
      },
      write: async (fragments, request) => {
        for (const fragment of fragments) {
          if (!this.#isPending(request) || !this.#transport.isCurrent()) throw staleSession()
          beforeWrite?.()
          await this.#transport.write(this.#writeCharacteristic, fragment, {
            transactionLabel: 'orvoble-qel-body',
          })
        }
      },
    })
  }

  /**
   * Writes a frame that gets no answer, for streams where only the newest value counts. It doesn't wait for the
   * requests before it.
   */
  async sendLatestOnly(build: FrameBuilder): Promise<void> {
    this.#assertStarted()
    const generation = this.#generation
    const { frame, fragments } = this.#prepare((sequence) => {
      const unanswered = build(sequence)
      if ((unanswered.control & OrvoBleControl.requestAck) !== 0) {
        throw new Error('orvoble_latest_only_requires_no_ack_frame')
      }
      return unanswered
    })
    try {
      await this.#writeFragments(fragments, `orvoble-stream-${frame.opcode}`, { withResponse: false })
    } finally {
      if (generation === this.#generation) this.#sequences.release(frame.sequence)
    }
  }

  /** The longest frame that the strip accepts. */
  setPeerMaxRxFrame(length: number): void {
    if (!Number.isInteger(length) || length < ORVO_BLE_MIN_PHYSICAL_FRAME_LIMIT) {
      throw new Error('orvoble_peer_max_rx_frame_invalid')
    }
    this.#peerMaxRxFrame = Math.min(length, ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT)
  }

  /** Fails all that waits. Answers are heard again only after `stop` and `start`. */
  cancel(reason = 'orvoble_queue_cancelled'): void {
    this.#generation += 1
    const error = new Error(reason)
    for (const request of this.#pending.values()) this.#fail(request, error)
    this.#decoder.reset()
    this.#reassembler.reset()
    this.#sequences.reset()
    this.#peerMaxRxFrame = ORVO_BLE_DEFAULT_PHYSICAL_FRAME_LIMIT
  }

  async stop(reason = 'orvoble_queue_stopped'): Promise<void> {
    this.cancel(reason)
    const subscription = this.#subscription
    this.#subscription = null
    if (subscription) await removeQuietly(subscription)
  }

  /** Completes or fails no earlier than the request's own writes. */
  #exchange<Answer>({ build, timeoutMs, read, write }: Exchange<Answer>): Promise<Answer> {
    const { frame, fragments } = this.#prepare(build)
    const { sequence, opcode } = frame
    return new Promise((resolve, reject) => {
      const request: PendingRequest = {
        sequence,
        opcode,
        stopLimit: startLimit(timeoutMs, () => {
          this.#fail(request, new Error(`orvoble_response_timeout:${sequence}:${opcode}`))
        }),
        complete: (answer) => {
          const outcome = read(answer)
          void written.then(() => resolve(outcome))
        },
        reject: (error) => void written.then(() => reject(error)),
      }
      this.#pending.set(sequence, request)
      const written = this.#writeInTurn(() => write(fragments, request)).catch((error) =>
        this.#fail(request, error),
      )
    })
  }

  #prepare(build: FrameBuilder): { frame: OrvoBleFrame; fragments: readonly Uint8Array[] } {
    const sequence = this.#sequences.allocate()
    try {
      const frame = build(sequence)
      return { frame, fragments: splitOrvoBleFrame(frame, this.#peerMaxRxFrame) }
    } catch (error) {
      this.#sequences.release(sequence)
      throw error
    }
  }

  async #writeFragments(
    fragments: readonly Uint8Array[],
    label: string,
    { withResponse = true, beforeWrite }: { withResponse?: boolean; beforeWrite?: BeforeWrite },
  ): Promise<void> {
    for (const [index, fragment] of fragments.entries()) {
      const transactionLabel = `${label}-${index + 1}of${fragments.length}`
      beforeWrite?.()
      await this.#transport.write(this.#writeCharacteristic, fragment, { withResponse, transactionLabel })
    }
  }

  #acceptNotification(bytes: Uint8Array): void {
    const pieces = this.#decoder.push(bytes)
    for (const { reason } of this.#decoder.takeIssues()) this.#options.onProtocolIssue?.(reason)
    for (const piece of pieces) {
      try {
        const frame = this.#reassembler.add(piece)
        if (frame) this.#accept(frame)
      } catch (error) {
        this.#options.onProtocolIssue?.(failureText(error))
      }
    }
  }

  #accept(frame: OrvoBleFrame): void {
    const type = frame.control & OrvoBleControl.frameTypeMask
    if (type === OrvoBleControl.responseComplete) this.#acceptAnswer(frame)
    if (type === OrvoBleControl.eventComplete && !isForeignQelEvent(frame)) this.#options.onEvent?.(frame)
  }

  #acceptAnswer(frame: OrvoBleFrame): void {
    const request = this.#pending.get(frame.sequence)
    if (!request || request.opcode !== frame.opcode) return
    this.#forget(request)
    try {
      request.complete(frame)
    } catch (error) {
      request.reject(error)
      // A refusal is a proper answer; anything else is worth a report.
      if (!(error instanceof OrvoBleProtocolError)) throw error
    }
  }

  #fail(request: PendingRequest, error: unknown): void {
    this.#forget(request)
    request.reject(error)
  }

  /** Its sequence number may belong to another request by now. */
  #forget(request: PendingRequest): void {
    request.stopLimit()
    if (!this.#isPending(request)) return
    this.#pending.delete(request.sequence)
    this.#sequences.release(request.sequence)
  }

  #isPending(request: PendingRequest): boolean {
    return this.#pending.get(request.sequence) === request
  }

  #assertStarted(): void {
    if (!this.#subscription) throw new Error('orvoble_queue_not_started')
  }

  #assertUsable(): void {
    this.#assertStarted()
    if (!this.#transport.isCurrent()) throw staleSession()
  }
}

/** Of the events with a Qel body, only reports mean something to us. */
function isForeignQelEvent({ opcode, payload }: OrvoBleFrame): boolean {
  return opcode === OrvoBleOpcode.qelBody && decodeQelBody(payload).opcode !== Qel.reportData
}

const staleSession = () => new BleFoundationError('ble_stale_session', false)

async function removeQuietly(subscription: BleNotificationSubscription): Promise<void> {
  try {
    await subscription.remove()
  } catch {
    // It is gone with its connection.
  }
}
