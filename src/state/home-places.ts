// Where the home tab's cards and tiles stood the last time, per account and garden. The app starts with them in these
// places, whatever it reads first.

import { isPlainRecord } from '../domain'
import { type KeyValueStorage, keyValueStorage } from '../platform/key-value'
import { createGardenMemory, type GardenMemory } from './garden-memory'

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

export type HomePlacesStore = GardenMemory<HomePlaces>

export const createHomePlacesStore = (storage: KeyValueStorage): HomePlacesStore =>
  createGardenMemory(storage, 'home-places', isHomePlaces)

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
