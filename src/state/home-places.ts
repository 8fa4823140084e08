// Where the home tab's cards and tiles stood the last time, per account and garden. The app starts with them in these
// places, whatever it reads first.

import { isPlainRecord } from '../domain'
import { type KeyValueStorage, keyValueStorage } from '../platform/key-value'
import { createQueue } from '../platform/queue'

export type HomePlaces = {
  /** The devices' keys, in their order. */
  cards: readonly string[]
  tiles: readonly RememberedTile[]
}

/** As much as it takes to draw a favourite before it's read. */
export type RememberedTile = {
  /** Its shortcut key. */
  key: string
  name: string
  /** A scene's. */
  icon: string | null
}

type GardenKey = { accountId: string; yardId: string }

export type HomePlacesStore = ReturnType<typeof createHomePlacesStore>

export function createHomePlacesStore(storage: KeyValueStorage) {
  /** By account and garden, as far as they were read. */
  const accounts = new Map<string, Record<string, HomePlaces>>()
  const inTurn = createQueue()
  const storageKey = (accountId: string) => `@garden/home-places/v1/${accountId}`

  async function read(accountId: string) {
    const known = accounts.get(accountId)
    if (known) return known
    const gardens = parseGardens(await storage.getItem(storageKey(accountId)).catch(() => null))
    accounts.set(accountId, gardens)
    return gardens
  }

  return {
    /** Null for a garden that was never seen; undefined until they're read. */
    find({ accountId, yardId }: GardenKey): HomePlaces | null | undefined {
      const gardens = accounts.get(accountId)
      return gardens && (gardens[yardId] ?? null)
    },

    /** What can't be read counts as never seen. */
    read: ({ accountId, yardId }: GardenKey): Promise<HomePlaces | null> =>
      inTurn(async () => (await read(accountId))[yardId] ?? null),

    remember: ({ accountId, yardId }: GardenKey, places: HomePlaces): Promise<void> =>
      inTurn(async () => {
        const gardens = await read(accountId)
        if (JSON.stringify(gardens[yardId]) === JSON.stringify(places)) return
        const changed = { ...gardens, [yardId]: places }
        accounts.set(accountId, changed)
        await storage.setItem(storageKey(accountId), JSON.stringify(changed))
      }),

    forgetAccount: (accountId: string): Promise<void> =>
      inTurn(async () => {
        accounts.delete(accountId)
        await storage.removeItem(storageKey(accountId))
      }),
  }
}

function parseGardens(json: string | null): Record<string, HomePlaces> {
  try {
    const stored: unknown = JSON.parse(json ?? '{}')
    if (!isPlainRecord(stored)) return {}
    return Object.fromEntries(
      Object.entries(stored).filter((entry): entry is [string, HomePlaces] => isHomePlaces(entry[1])),
    )
  } catch {
    return {}
  }
}

const isHomePlaces = (value: unknown): value is HomePlaces =>
  isPlainRecord(value) &&
  Array.isArray(value.cards) &&
  value.cards.every((key) => typeof key === 'string') &&
  Array.isArray(value.tiles) &&
  value.tiles.every(isRememberedTile)

const isRememberedTile = (value: unknown): value is RememberedTile =>
  isPlainRecord(value) &&
  typeof value.key === 'string' &&
  typeof value.name === 'string' &&
  (value.icon === null || typeof value.icon === 'string')

export const homePlaces = createHomePlacesStore(keyValueStorage)
