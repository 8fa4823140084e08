// One command at a time is on the air. What the user waits for goes first, and may cut short a background read.

import { failureText } from '../../device-control/core'
import { steadyNow } from '../../platform/clock'
import { startLimit } from '../../platform/wait'
import { waitInSight } from '../../platform/wait-in-sight'
import {
  type CommandType,
  commandTypeOf,
  type DecodedFrame,
  FrameStreamDecoder,
  type KlvIdentity,
  messageIdOf,
  parseFrame,
  parseRequestHeaders,
  SHORTEST_FRAME,
  splitForBle,
} from '../protocol'
import { commandTimeout, deviceResult, isCommandTimeout } from './command-failures'
import type { TidroCommandTransport } from './command-transport'
import { TIDRO_TIMING } from './gatt-profile'

export type TidroCommandOptions = {
  /** "interactive" when left out. An "awaited" question goes before those that nobody waits for. */
  priority?: keyof typeof turns
  /** A command that goes before this one may cut it short. Only for reads that aren't interactive. */
  interruptible?: boolean
  /** How often a read is repeated when the controller stays silent. A write never is: it may have taken effect. */
  retryCount?: number
  /** For each attempt. */
  timeoutMs?: number
  /** Asked directly before the first byte leaves, however long the command has waited. What it throws ends the command. */
  assertWanted?: () => void
}

type TidroQueueOptions = {
  /** Gets what the controller tells without having been asked. */
  onReport: (report: DecodedFrame) => void
  chunkDelayMs?: number
} & TidroTraceObservers

/** Traces name the fields but never hold their values. */
export type TidroTraceObservers = {
  onCommand?: (trace: TidroCommandTrace) => void
  onNotification?: (trace: TidroNotificationTrace) => void
}

type CommandMetadata = {
  messageId: number
  type: CommandType
  /** Such as "3:1,3:2". */
  fields: string
}

/** One attempt at a command. */
export type TidroCommandTrace = CommandMetadata & {
  attempt: number
  queueWaitMs: number
  durationMs: number
} & AttemptOutcome

type AttemptOutcome =
  | { outcome: 'success' | 'timeout' | 'write-error' | 'cancelled' }
  | { outcome: 'device-error'; resultCode: number }

export type TidroNotificationTrace = { byteLength: number } & (
  | { stage: 'received' }
  | { stage: 'parse-failed'; error: string }
  | ({ stage: 'parsed'; fields: string } & Pick<DecodedFrame, 'kind' | 'messageId' | 'resultCode'>)
)

type QueuedCommand = {
  frame: Uint8Array
  metadata: CommandMetadata
  options: Required<TidroCommandOptions>
  admittedAt: number
  /** Why the command has to end, once something overtook it. */
  stopReason: string | null
  resolve: (answer: DecodedFrame) => void
  reject: (failure: unknown) => void
}

type AwaitedAnswer = {
  metadata: CommandMetadata
  succeed(answer: DecodedFrame): void
  fail(failure: unknown, outcome: AttemptOutcome): void
}

const longestChunk = 20

const turns = { interactive: 1, awaited: 2, background: 3 }

export class TidroCommandQueue {
  readonly #transport: TidroCommandTransport
  readonly #options: TidroQueueOptions
  readonly #decoder = new FrameStreamDecoder()
  /** In their turns. */
  #waiting: QueuedCommand[] = []
  #active: QueuedCommand | null = null
  /** While the active command's attempt is undecided. */
  #awaited: AwaitedAnswer | null = null

  constructor(transport: TidroCommandTransport, options: TidroQueueOptions) {
    this.#transport = transport
    this.#options = options
  }

  /** The commands that wait, and the one on the air. */
  get size(): number {
    return this.#waiting.length + (this.#active ? 1 : 0)
  }

  /** Gives the controller's answer. */
  async execute(
    frame: Uint8Array,
    {
      priority = 'interactive',
      interruptible = false,
      retryCount = 0,
      timeoutMs = TIDRO_TIMING.commandTimeoutMs,
      assertWanted = () => {},
    }: TidroCommandOptions = {},
  ): Promise<DecodedFrame> {
    const metadata = metadataOf(frame)
    const options = { priority, interruptible, retryCount, timeoutMs, assertWanted }
    assertAllowed(metadata.type, options)
    this.#interruptReadsAfter(turns[priority])
    return new Promise((resolve, reject) => {
      this.#waiting.push({
        frame: frame.slice(),
        metadata,
        options,
        admittedAt: steadyNow(),
        stopReason: null,
        resolve,
        reject,
      })
      this.#waiting.sort((first, second) => turns[first.options.priority] - turns[second.options.priority])
      void this.#pump()
    })
  }

  acceptNotification(bytes: Uint8Array): void {
    if (!this.#transport.isCurrent()) return
    this.#options.onNotification?.({ stage: 'received', byteLength: bytes.length })
    for (const frame of this.#decoder.push(bytes)) this.#receive(frame)
  }

  /** Everything queued or on the air fails with the reason. */
  cancel(reason = 'command_queue_cancelled'): void {
    const waiting = this.#waiting
    this.#waiting = []
    this.#decoder.reset()
    for (const command of waiting) command.reject(new Error(reason))
    this.#stopActive(reason)
  }

  async #pump() {
    if (this.#active) return
    const next = this.#waiting.shift()
    if (!next) return
    this.#active = next
    try {
      next.resolve(await this.#run(next))
    } catch (failure) {
      next.reject(failure)
    }
    this.#active = null
    void this.#pump()
  }

  async #run(command: QueuedCommand): Promise<DecodedFrame> {
    for (let attempt = 1; ; attempt++) {
      try {
        const answer = await this.#attempt(command, attempt)
        assertGoingOn(command)
        return answer
      } catch (failure) {
        if (!isCommandTimeout(failure) || attempt > command.options.retryCount) throw failure
        assertGoingOn(command)
      }
    }
  }

  /** Ends only after the last chunk, even when the outcome is clear before. */
  async #attempt(command: QueuedCommand, attempt: number): Promise<DecodedFrame> {
    if (!this.#transport.isCurrent()) throw new Error('stale_ble_session')
    command.options.assertWanted()
    const answer = this.#expectAnswer(command, attempt)
    // A failure may come while chunks are still on their way. It is picked up after them.
    answer.catch(() => {})
    try {
      await this.#write(command.frame)
    } catch (failure) {
      this.#awaited?.fail(failure, { outcome: 'write-error' })
    }
    return answer
  }

  async #write(frame: Uint8Array) {
    for (const [index, chunk] of splitForBle(frame, longestChunk).entries()) {
      if (index > 0) await waitInSight(this.#options.chunkDelayMs ?? TIDRO_TIMING.writeChunkDelayMs)
      await this.#transport.writeChunk(chunk)
    }
  }

  /** The time runs from here, while the chunks are written. */
  #expectAnswer({ metadata, options, admittedAt }: QueuedCommand, attempt: number): Promise<DecodedFrame> {
    const startedAt = steadyNow()
    return new Promise((resolve, reject) => {
      const end = (outcome: AttemptOutcome) => {
        stopLimit()
        this.#awaited = null
        this.#options.onCommand?.({
          ...metadata,
          attempt,
          queueWaitMs: attempt === 1 ? startedAt - admittedAt : 0,
          durationMs: steadyNow() - startedAt,
          ...outcome,
        })
      }
      const awaited: AwaitedAnswer = {
        metadata,
        succeed(answer) {
          end({ outcome: 'success' })
          resolve(answer)
        },
        fail(failure, outcome) {
          end(outcome)
          reject(failure)
        },
      }
      const giveUp = () => awaited.fail(commandTimeout(metadata.messageId), { outcome: 'timeout' })
      const stopLimit = startLimit(options.timeoutMs, giveUp)
      this.#awaited = awaited
    })
  }

  #receive(bytes: Uint8Array) {
    const frame = this.#parse(bytes)
    if (!frame) return
    const { kind, messageId, resultCode } = frame
    const awaited = this.#awaited
    if (awaited?.metadata.messageId === messageId && awaited.metadata.type === kind) {
      if (!resultCode) awaited.succeed(frame)
      else awaited.fail(deviceResult(resultCode), { outcome: 'device-error', resultCode })
    } else if (kind === 'report') {
      this.#options.onReport(frame)
    }
  }

  #parse(bytes: Uint8Array): DecodedFrame | null {
    const { onNotification } = this.#options
    const byteLength = bytes.length
    try {
      const frame = parseFrame(bytes)
      const { kind, messageId, resultCode, fields } = frame
      const trace = { kind, messageId, resultCode, fields: namesOf(fields) }
      onNotification?.({ stage: 'parsed', byteLength, ...trace })
      return frame
    } catch (failure) {
      onNotification?.({ stage: 'parse-failed', byteLength, error: failureText(failure) })
      return null
    }
  }

  #interruptReadsAfter(turn: number) {
    const reason = 'command_preempted_by_interactive'
    const gives = ({ options }: QueuedCommand) => options.interruptible && turns[options.priority] > turn
    const interrupted = this.#waiting.filter(gives)
    this.#waiting = this.#waiting.filter((command) => !gives(command))
    for (const command of interrupted) command.reject(new Error(reason))
    if (this.#active && gives(this.#active)) this.#stopActive(reason)
  }

  #stopActive(reason: string) {
    if (this.#active) this.#active.stopReason ??= reason
    this.#awaited?.fail(new Error(reason), { outcome: 'cancelled' })
  }
}

function metadataOf(frame: Uint8Array): CommandMetadata {
  const messageId = messageIdOf(frame)
  if (frame.length < SHORTEST_FRAME || messageId === undefined) throw new Error('invalid_tidro_command_frame')
  const type = commandTypeOf(frame)
  if (!type) throw new Error('unsupported_tidro_command_frame')
  const fields = type === 'write' ? parseFrame(frame).fields : parseRequestHeaders(frame)
  return { messageId, type, fields: namesOf(fields) }
}

function assertAllowed(
  type: CommandType,
  { priority, interruptible, retryCount }: Required<TidroCommandOptions>,
) {
  if (!Number.isInteger(retryCount) || retryCount < 0) throw new Error('invalid_retry_count')
  if (type === 'write' && retryCount > 0) throw new Error('tidro_write_retry_forbidden')
  if (interruptible && (type === 'write' || priority === 'interactive')) {
    throw new Error('only_background_reads_may_be_interruptible')
  }
}

function assertGoingOn({ stopReason }: QueuedCommand) {
  if (stopReason !== null) throw new Error(stopReason)
}

const namesOf = (fields: readonly KlvIdentity[]) => fields.map(({ key, keyId }) => `${key}:${keyId}`).join()
