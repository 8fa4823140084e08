// What became of a strip's last command is known only later. Until then its entry stands here, also across
// restarts, and the strip takes no other command: the two could overtake each other.

import type { Command, DeviceCommand } from '../../../device-control'
import { isPlainRecord } from '../../../domain'
import type { KeyValueStorage } from '../../../platform/key-value'
import type { LightCloudBinding } from '../light-cloud-binding'
import { isCloudAction } from './dispatch'

export type PendingStripCommand = {
  operationId: string
  /** Null until the cloud has accepted the command. */
  executionId: string | null
  /** Until then it may have to be sent again. */
  command?: Command
  /** Epoch milliseconds. */
  storedAt?: number
}

export type StripCommandJournal = KeyValueStorage

export type UnsettledStripCommand = {
  entry: PendingStripCommand | 'unreadable'
  /** Nothing will come of it any more, so it must not hold up the strip for ever. */
  isOverdue: boolean
}

/**
 * No command is on its way for so long: the cloud ends a call after 150 seconds at the latest, and a strip acts
 * within seconds.
 */
export const overdueAfterMs = 5 * 60_000

export const pendingKey = ({ accountId, localDeviceId, yardId, cloudDeviceId }: LightCloudBinding) =>
  `garden-strip-pending:${JSON.stringify([accountId ?? localDeviceId, yardId, cloudDeviceId])}`

export class PendingStripCommands {
  readonly #journal: StripCommandJournal | null
  readonly #now: () => number
  readonly #held = new Map<string, PendingStripCommand>()
  /** Where an entry carries no time, it counts from when this process first saw it. */
  readonly #firstSeenAt = new Map<string, number>()

  constructor(journal: StripCommandJournal | null, now: () => number) {
    this.#journal = journal
    this.#now = now
  }

  /** What became of the strip's last command is still open, unless this is null. */
  async find(key: string): Promise<UnsettledStripCommand | null> {
    const text = await this.#journal?.getItem(key)
    const entry = this.#held.get(key) ?? (text ? parseEntry(text) : null)
    if (!entry) return null

    const now = this.#now()
    // The user may have set the clock back.
    const storedAt = entry === 'unreadable' ? undefined : entry.storedAt
    const firstSeenAt = Math.min(this.#firstSeenAt.get(key) ?? storedAt ?? now, now)
    this.#firstSeenAt.set(key, firstSeenAt)
    return { entry, isOverdue: now - firstSeenAt >= overdueAfterMs }
  }

  /** Before anything is sent. */
  async begin(key: string, { operationId, action, parameters }: DeviceCommand): Promise<void> {
    // The signal of the screen that made an effect ends with that screen.
    const command = { action, parameters: { ...parameters, producerSignal: undefined } } as Command
    await this.#store(key, { operationId, executionId: null, command })
  }

  async accept(key: string, entry: PendingStripCommand): Promise<void> {
    await this.#store(key, entry)
  }

  /** Frees the strip, unless another command has taken it by now. */
  async settle(key: string, entry: Pick<PendingStripCommand, 'operationId'> | 'unreadable'): Promise<void> {
    const held = this.#held.get(key)
    const isTaken = held && (entry === 'unreadable' || held.operationId !== entry.operationId)
    if (isTaken) return
    // The journal comes last: it may fail, and nothing but what is stored there may hold the strip then.
    this.#held.delete(key)
    this.#firstSeenAt.delete(key)
    await this.#journal?.removeItem(key)
  }

  async #store(key: string, entry: PendingStripCommand) {
    const storedAt = this.#now()
    this.#held.set(key, entry)
    this.#firstSeenAt.set(key, storedAt)
    await this.#journal?.setItem(key, JSON.stringify({ ...entry, storedAt }))
  }
}

function parseEntry(text: string): PendingStripCommand | 'unreadable' {
  try {
    const entry: unknown = JSON.parse(text)
    if (!isPlainRecord(entry)) return 'unreadable'
    const { operationId, executionId, command, storedAt } = entry
    const isEntry =
      typeof operationId === 'string' && (executionId === null || typeof executionId === 'string')
    if (!isEntry) return 'unreadable'
    return {
      operationId,
      executionId,
      ...(isRepeatable(command) && { command }),
      ...(typeof storedAt === 'number' && { storedAt }),
    }
  } catch {
    return 'unreadable'
  }
}

const isRepeatable = (command: unknown): command is Command =>
  isPlainRecord(command) && isCloudAction(command.action) && isPlainRecord(command.parameters)
