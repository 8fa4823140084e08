// What became of a strip's last command is known only later. Until then its entry stands here, also across restarts. It
// only serves to ask about the command: one that may have got lost is never sent again, since by then the user wants
// something else.

import { isPlainRecord } from '../../../domain'
import type { KeyValueStorage } from '../../../platform/key-value'
import type { LightCloudBinding } from '../light-cloud-binding'
import { HoldTimes } from './hold-times'

export type PendingStripCommand = {
  operationId: string
  /** Null until the cloud has accepted the command. */
  executionId: string | null
  /** Epoch milliseconds. */
  storedAt?: number
}

export type StripCommandJournal = KeyValueStorage

export type UnsettledStripCommand = {
  entry: PendingStripCommand | 'unreadable'
  /** For so long the next command had better wait, or the two could overtake each other. 0 once it's given up. */
  openForMs: number
}

export const pendingKey = ({ accountId, localDeviceId, yardId, cloudDeviceId }: LightCloudBinding) =>
  `garden-strip-pending:${JSON.stringify([accountId ?? localDeviceId, yardId, cloudDeviceId])}`

export class PendingStripCommands {
  readonly #journal: StripCommandJournal | null
  readonly #held = new Map<string, PendingStripCommand>()
  readonly #holdTimes: HoldTimes

  constructor(journal: StripCommandJournal | null, now: () => number) {
    this.#journal = journal
    this.#holdTimes = new HoldTimes(now)
  }

  /** Null when it's known what became of the strip's last command. */
  async find(key: string): Promise<UnsettledStripCommand | null> {
    const text = await this.#journal?.getItem(key)
    const entry = this.#held.get(key) ?? (text ? parseEntry(text) : null)
    if (!entry) return null

    const { executionId, storedAt } = entry === 'unreadable' ? { executionId: null } : entry
    const openForMs = this.#holdTimes.leftMs(key, { isAccepted: executionId !== null, storedAt })
    return { entry, openForMs }
  }

  /** Before anything is sent. */
  async begin(key: string, operationId: string): Promise<void> {
    await this.#store(key, { operationId, executionId: null })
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
    this.#holdTimes.end(key)
    await this.#journal?.removeItem(key)
  }

  async #store(key: string, entry: PendingStripCommand) {
    const storedAt = this.#holdTimes.begin(key)
    this.#held.set(key, entry)
    await this.#journal?.setItem(key, JSON.stringify({ ...entry, storedAt }))
  }
}

function parseEntry(text: string): PendingStripCommand | 'unreadable' {
  try {
    const entry: unknown = JSON.parse(text)
    if (!isPlainRecord(entry)) return 'unreadable'
    const { operationId, executionId, storedAt } = entry
    const isEntry =
      typeof operationId === 'string' && (executionId === null || typeof executionId === 'string')
    if (!isEntry) return 'unreadable'
    return { operationId, executionId, ...(typeof storedAt === 'number' && { storedAt }) }
  } catch {
    return 'unreadable'
  }
}
