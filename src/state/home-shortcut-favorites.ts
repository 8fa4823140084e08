// Which scenes and groups stand on the home tab. Only what the user chose is stored, per account and yard; for the rest
// the caller knows the default.

import { useEffect, useSyncExternalStore } from 'react'
import { createStore } from 'zustand'
import { isPlainRecord } from '../domain'
import { type KeyValueStorage, keyValueStorage } from '../platform/key-value'
import { createQueue } from '../platform/queue'
import { useCorvane } from './account'

/** What tells one shortcut from another; the home tab's own records say more. */
type HomeShortcutId =
  | { kind: 'scene' | 'strip-group' | 'app-group'; id: string }
  | { kind: 'controller-group'; id: string; controllerId: string }

type HomeShortcutScope = { accountId: string; yardId: string }

type HomeShortcutFavorites = {
  loaded: boolean
  /** The user's choices by shortcut key. */
  overrides: Readonly<Record<string, boolean>>
}

/**
 * An array turned into JSON keeps ids apart whatever characters they hold, where joined strings
 * could collide. A controller's group carries its controller's id too, so equal group ids on two
 * controllers stay two shortcuts. These keys are what gets stored, so another shape or order would
 * no longer match earlier choices.
 */
export const homeShortcutKey = (shortcut: HomeShortcutId): string =>
  JSON.stringify(
    shortcut.kind === 'controller-group'
      ? [shortcut.kind, shortcut.controllerId, shortcut.id]
      : [shortcut.kind, shortcut.id],
  )

/**
 * A stored false beats a default of true; the default counts just for keys without a choice of
 * their own. `Object.hasOwn` keeps inherited property names from passing as choices.
 */
export const isHomeShortcutFavorite = (
  { overrides }: HomeShortcutFavorites,
  key: string,
  byDefault = true,
): boolean => (Object.hasOwn(overrides, key) ? overrides[key] === true : byDefault)

export const filterHomeShortcutFavorites = <Shortcut extends HomeShortcutId>(
  shortcuts: readonly Shortcut[],
  isFavorite: (key: string, byDefault: boolean) => boolean,
  defaultFor: (shortcut: Shortcut) => boolean = () => true,
): Shortcut[] => shortcuts.filter((shortcut) => isFavorite(homeShortcutKey(shortcut), defaultFor(shortcut)))

/**
 * One constant rather than a new object per call, because `useSyncExternalStore` compares
 * snapshots by identity and would render again and again. It says loaded, so a screen without a
 * yard doesn't wait for a read that won't come.
 */
const nothingToRead: HomeShortcutFavorites = { loaded: true, overrides: {} }

export function createHomeShortcutFavoritesStore(storage: Pick<KeyValueStorage, 'getItem' | 'setItem'>) {
  const entries = new Map<string, ReturnType<typeof createEntry>>()

  function entryOf({ accountId, yardId }: HomeShortcutScope) {
    const scope = JSON.stringify([accountId, yardId])
    // The same scope has to give the same entry, or readers and writers would hold separate
    // states. Making one reads nothing yet, so `getSnapshot` may do it during a render.
    const entry = entries.get(scope) ?? createEntry(`@garden/home-shortcut-favorites/v1/${scope}`, storage)
    entries.set(scope, entry)
    return entry
  }

  return {
    /** Reads a scope once; a failure counts as "nothing chosen". */
    load: (scope: HomeShortcutScope): Promise<void> => entryOf(scope).load(),

    getSnapshot: (scope: HomeShortcutScope | null): HomeShortcutFavorites =>
      scope ? entryOf(scope).favorites.getState() : nothingToRead,

    /** Gives the function that ends it. */
    subscribe: (scope: HomeShortcutScope | null, listener: () => void): (() => void) =>
      scope ? entryOf(scope).favorites.subscribe(listener) : () => {},

    setFavorite: (scope: HomeShortcutScope, shortcutKey: string, value: boolean): Promise<void> =>
      entryOf(scope).setFavorite(shortcutKey, value),
  }
}

function createEntry(storageKey: string, storage: Pick<KeyValueStorage, 'getItem' | 'setItem'>) {
  const favorites = createStore<HomeShortcutFavorites>()(() => ({ loaded: false, overrides: {} }))
  const inTurn = createQueue()
  let firstRead: Promise<void> | null = null
  /** False after a read that failed: then nobody knows what is stored. */
  let isKnown = false

  // When `getItem` rejects, neither line below runs: `isKnown` stays false and the state is left
  // to the caller.
  async function read() {
    const overrides = parseOverrides(await storage.getItem(storageKey))
    isKnown = true
    favorites.setState({ loaded: true, overrides })
  }

  function load() {
    // The promise is kept even after a failure, so later calls share it and don't read again. It's
    // `setFavorite` that tries once more, as `isKnown` is still false then.
    firstRead ??= read().catch(() => favorites.setState(nothingToRead))
    return firstRead
  }

  return {
    favorites,
    load,
    async setFavorite(shortcutKey: string, value: boolean) {
      await load()
      await inTurn(async () => {
        // A write replaces all choices, so it has to know them.
        if (!isKnown) await read()
        // Copied when the queued step runs, not when the user pressed, so choices saved in between
        // are kept: {a: false} with b set to true becomes {a: false, b: true}.
        const overrides = { ...favorites.getState().overrides, [shortcutKey]: value }
        // Stored first, shown second: when `setItem` rejects, the state keeps the old choices and
        // the caller gets the error.
        await storage.setItem(storageKey, JSON.stringify(overrides))
        favorites.setState({ overrides })
      })
    },
  }
}

function parseOverrides(json: string | null): Record<string, boolean> {
  try {
    const stored: unknown = JSON.parse(json ?? '{}')
    if (!isPlainRecord(stored)) return {}
    // Drops entries one by one, so {"a": true, "b": 1} still gives {a: true}. Broken JSON gives no
    // choices instead of throwing; a throw would count as a failed read and block each later write
    // as well.
    return Object.fromEntries(
      Object.entries(stored).filter((entry): entry is [string, boolean] => typeof entry[1] === 'boolean'),
    )
  } catch {
    return {}
  }
}

const sharedFavorites = createHomeShortcutFavoritesStore(keyValueStorage)

/** The favourites of the garden that is open. */
export function useHomeShortcutFavorites() {
  const accountId = useCorvane((account) => account.accountId)
  const yardId = useCorvane((account) => account.activeYard?.id ?? null)
  const scope = accountId !== null && yardId !== null ? { accountId, yardId } : null
  const favorites = useSyncExternalStore(
    (listener) => sharedFavorites.subscribe(scope, listener),
    () => sharedFavorites.getSnapshot(scope),
  )

  // Depends on the two ids, since `scope` is a new object on each render and would start the
  // effect every time.
  useEffect(() => {
    if (accountId !== null && yardId !== null) void sharedFavorites.load({ accountId, yardId })
  }, [accountId, yardId])

  return {
    loaded: favorites.loaded,
    isFavorite: (key: string, byDefault = true) => isHomeShortcutFavorite(favorites, key, byDefault),
    async setFavorite(key: string, value: boolean) {
      if (!scope) throw new Error('active_workspace_required')
      await sharedFavorites.setFavorite(scope, key, value)
    },
  }
}
