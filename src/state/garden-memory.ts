// What the phone keeps of each of an account's gardens for the next start, under a name.

import { isPlainRecord } from '../domain'
import type { KeyValueStorage } from '../platform/key-value'
import { createQueue } from '../platform/queue'

type GardenKey = { accountId: string; yardId: string }

export type GardenMemory<Value> = ReturnType<typeof createGardenMemory<Value>>

export function createGardenMemory<Value>(
  storage: KeyValueStorage,
  name: string,
  isValue: (stored: unknown) => stored is Value,
) {
  /** By account and garden, as far as they were read. */
  const accounts = new Map<string, Record<string, Value>>()
  const inTurn = createQueue()
  const storageKey = (accountId: string) => `@garden/${name}/v1/${accountId}`

  async function read(accountId: string) {
    const known = accounts.get(accountId)
    if (known) return known
    const gardens = parseGardens(await storage.getItem(storageKey(accountId)).catch(() => null), isValue)
    accounts.set(accountId, gardens)
    return gardens
  }

  /** `changeOf` is given null for a garden that was never seen. */
  const change = (
    { accountId, yardId }: GardenKey,
    changeOf: (known: Value | null) => Value,
  ): Promise<void> =>
    inTurn(async () => {
      const gardens = await read(accountId)
      const value = changeOf(gardens[yardId] ?? null)
      if (JSON.stringify(gardens[yardId]) === JSON.stringify(value)) return
      const changed = { ...gardens, [yardId]: value }
      accounts.set(accountId, changed)
      await storage.setItem(storageKey(accountId), JSON.stringify(changed))
    })

  return {
    /** Null for a garden that was never seen; undefined until they're read. */
    find({ accountId, yardId }: GardenKey): Value | null | undefined {
      const gardens = accounts.get(accountId)
      return gardens && (gardens[yardId] ?? null)
    },

    /** What can't be read counts as never seen. */
    read: ({ accountId, yardId }: GardenKey): Promise<Value | null> =>
      inTurn(async () => (await read(accountId))[yardId] ?? null),

    change,
    remember: (garden: GardenKey, value: Value): Promise<void> => change(garden, () => value),

    forgetAccount: (accountId: string): Promise<void> =>
      inTurn(async () => {
        accounts.delete(accountId)
        await storage.removeItem(storageKey(accountId))
      }),
  }
}

function parseGardens<Value>(
  json: string | null,
  isValue: (stored: unknown) => stored is Value,
): Record<string, Value> {
  try {
    const stored: unknown = JSON.parse(json ?? '{}')
    if (!isPlainRecord(stored)) return {}
    return Object.fromEntries(
      Object.entries(stored).filter((entry): entry is [string, Value] => isValue(entry[1])),
    )
  } catch {
    return {}
  }
}
