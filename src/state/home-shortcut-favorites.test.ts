/*
 * Exercises the favourites store against a map-backed storage: how keys are built, how choices are
 * saved and loaded per yard, and what happens when reading or writing fails. The last test covers
 * the pure functions that combine a user's choices with the defaults.
 */
import { expect, test, vi } from 'vitest'
import { createKeyValueStorage } from '../platform/key-value.node'
import {
  createHomeShortcutFavoritesStore,
  filterHomeShortcutFavorites,
  homeShortcutKey,
  isHomeShortcutFavorite,
} from './home-shortcut-favorites'

const home = { accountId: 'ana', yardId: 'home' }
/**
 * Written out in full, so a changed storage key fails here instead of silently orphaning saved
 * choices.
 */
const storageKey = '@garden/home-shortcut-favorites/v1/["ana","home"]'
const party = homeShortcutKey({ kind: 'scene', id: 'party' })
const path = homeShortcutKey({ kind: 'controller-group', controllerId: 'box', id: 'path' })

/**
 * Without an argument the storage starts empty, which differs from holding an unreadable text.
 */
function openStore(stored?: string) {
  const entries = new Map(stored === undefined ? [] : [[storageKey, stored]])
  const storage = createKeyValueStorage(entries)
  return { entries, storage, favorites: createHomeShortcutFavoritesStore(storage) }
}

test('keys tell the groups of two controllers apart', () => {
  expect([party, path]).toEqual(['["scene","party"]', '["controller-group","box","path"]'])
})

test('choices are kept per yard, in the order of the taps', async () => {
  const { entries, storage, favorites } = openStore()
  const listener = vi.fn()
  favorites.subscribe(home, listener)
  expect(favorites.getSnapshot(home).loaded).toBe(false)
  // Started together without waiting in between. The party scene goes from false to true, so the
  // last tap must win, while the roof's choice must not show up under home.
  await Promise.all([
    favorites.setFavorite(home, party, false),
    favorites.setFavorite(home, path, true),
    favorites.setFavorite({ ...home, yardId: 'roof' }, party, true),
    favorites.setFavorite(home, party, true),
  ])
  expect(entries.get(storageKey)).toBe(JSON.stringify({ [party]: true, [path]: true }))
  expect(listener).toHaveBeenCalled()

  const restarted = createHomeShortcutFavoritesStore(storage)
  await restarted.load(home)
  expect(restarted.getSnapshot(home)).toEqual({ loaded: true, overrides: { [party]: true, [path]: true } })
})

// Nothing stored, broken JSON and a non-record all load as no choices. In a valid record, only the
// entry that isn't a boolean is dropped.
test.each<[stored: string | undefined, overrides: object]>([
  [undefined, {}],
  ['{', {}],
  ['[true]', {}],
  [JSON.stringify({ [party]: false, [path]: 'yes' }), { [party]: false }],
])('stored %s gives %o', async (stored, overrides) => {
  const { favorites } = openStore(stored)
  await favorites.load(home)
  expect(favorites.getSnapshot(home)).toEqual({ loaded: true, overrides })
})

test('a choice never overwrites others that couldn’t be read', async () => {
  const { entries, storage, favorites } = openStore(JSON.stringify({ [path]: false }))
  // One rejection for `load` and one for the read that `setFavorite` makes itself, since the
  // failed load left it nothing reliable to add to.
  vi.spyOn(storage, 'getItem')
    .mockRejectedValueOnce(new Error('locked'))
    .mockRejectedValueOnce(new Error('locked'))
  await favorites.load(home)
  expect(favorites.getSnapshot(home)).toEqual({ loaded: true, overrides: {} })
  await expect(favorites.setFavorite(home, party, false)).rejects.toThrow('locked')
  expect(JSON.parse(entries.get(storageKey) ?? '')).toEqual({ [path]: false })

  // The third read succeeds, so the earlier choice for the path is merged with the new one.
  await favorites.setFavorite(home, party, false)
  expect(JSON.parse(entries.get(storageKey) ?? '')).toEqual({ [path]: false, [party]: false })
})

test('a failed write changes nothing and lets the next one through', async () => {
  const { storage, favorites } = openStore()
  vi.spyOn(storage, 'setItem').mockRejectedValueOnce(new Error('disk_full'))
  // The expectation is attached before the next await, so the rejection is already handled when it
  // comes.
  const failing = expect(favorites.setFavorite(home, party, false)).rejects.toThrow('disk_full')
  await favorites.setFavorite(home, path, false)
  await failing
  expect(favorites.getSnapshot(home).overrides).toEqual({ [path]: false })
})

test('what the user hasn’t chosen follows the default', () => {
  const chosen = { loaded: true, overrides: { [party]: false } }
  const shortcuts = [
    { kind: 'scene', id: 'party' },
    { kind: 'scene', id: 'dinner' },
    { kind: 'strip-group', id: 'fence' },
  ] as const
  const shown = filterHomeShortcutFavorites(
    shortcuts,
    (key, byDefault) => isHomeShortcutFavorite(chosen, key, byDefault),
    ({ kind }) => kind === 'scene',
  )
  // Party is hidden by choice, dinner shows because scenes default to true, and the fence group
  // stays hidden by its default of false.
  expect(shown).toEqual([shortcuts[1]])
  // A name inherited from `Object.prototype` must not pass for a choice.
  expect(isHomeShortcutFavorite(chosen, 'toString', false)).toBe(false)
})
