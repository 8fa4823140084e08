// Which commands to lights are still open. Their receipts outlive the app, so that no command is sent again
// whose outcome nobody knows.

import { isOneOf, isPlainRecord } from '../../domain'

export type LightCommandReceipt = {
  requestId: string
  /** Null until the cloud has accepted the command. */
  commandExecutionId: string | null
  state: 'pending' | 'ambiguous'
  /** Epoch milliseconds. */
  storedAt?: number
}

/** Every operation may throw. */
export type CommandJournal = {
  getItem(key: string): string | null
  setItem(key: string, value: string): void
  removeItem(key: string): void
}

export const lightReceiptKey = (sessionUserId: string, yardId: string, deviceId: string) =>
  `garden-cloud-command:${JSON.stringify([sessionUserId, yardId, deviceId])}`

/** What can't be read may be anything, so it blocks the light as an open command does. */
export function readLightReceipt(
  journal: CommandJournal | undefined,
  key: string,
): LightCommandReceipt | null {
  try {
    const text = journal?.getItem(key) ?? null
    if (text === null) return null
    const receipt: unknown = JSON.parse(text)
    if (isReceipt(receipt)) return receipt
  } catch {}
  return { requestId: 'unreadable', commandExecutionId: null, state: 'ambiguous' }
}

const isReceipt = (value: unknown): value is LightCommandReceipt =>
  isPlainRecord(value) &&
  typeof value.requestId === 'string' &&
  (value.commandExecutionId === null || typeof value.commandExecutionId === 'string') &&
  isOneOf(value.state, ['pending', 'ambiguous']) &&
  (value.storedAt === undefined || typeof value.storedAt === 'number')
