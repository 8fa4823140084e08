/*
 * Checks that remembered places survive a new store on the same storage, stay apart per garden and
 * vanish with their account, and that malformed entries read as null.
 */
import { expect, test } from 'vitest'
import { createKeyValueStorage } from '../platform/key-value.node'
import { createHomePlacesStore } from './home-places'

const home = { accountId: 'ana', yardId: 'home' }
const cabin = { accountId: 'ana', yardId: 'cabin' }
const places = {
  cards: ['real-light-strip:fence'],
  tiles: [{ key: '["scene","party"]', name: 'Party', icon: 'party' }],
}

test('each garden finds its places again after a restart, until the account is forgotten', async () => {
  // Outlives each store, so opening a second one on it acts as a restart.
  const entries = new Map<string, string>()
  const open = () => createHomePlacesStore(createKeyValueStorage(entries))
  const first = open()
  expect(first.find(home)).toBeUndefined()
  expect(await first.read(home)).toBeNull()
  // Both gardens share one account and are written at once; neither write may lose the other.
  await Promise.all([first.remember(home, places), first.remember(cabin, { cards: [], tiles: [] })])

  const second = open()
  expect(await second.read(home)).toEqual(places)
  // Reading one garden has made its sibling available to the synchronous `find`.
  expect(second.find(cabin)).toEqual({ cards: [], tiles: [] })
  await second.forgetAccount('ana')
  expect(await second.read(home)).toBeNull()
  expect(entries.size).toBe(0)
})

test.each(['[]', '{"home":{"cards":[1],"tiles":[]}}', '{"home":{"cards":[],"tiles":[{"key":"x"}]}}', '{'])(
  'places that were stored as %s count as never seen',
  async (stored) => {
    const storage = createKeyValueStorage(new Map([['@garden/home-places/v1/ana', stored]]))
    expect(await createHomePlacesStore(storage).read(home)).toBeNull()
  },
)
