// The effects that were saved in a garden, as the cloud told last, so that they can be played without a network, too.

import { withSaved } from '../cloud-control'
import { isPlainRecord, type StripEffectRecord } from '../domain'
import { type KeyValueStorage, keyValueStorage } from '../platform/key-value'
import { createGardenMemory, type GardenMemory } from './garden-memory'

export type KeptEffects = GardenMemory<readonly StripEffectRecord[]>

export const createKeptEffects = (storage: KeyValueStorage): KeptEffects =>
  createGardenMemory(storage, 'strip-effects', areEffects)

/** What stands in them is checked before it's played, as it is with those from the cloud. */
const areEffects = (stored: unknown): stored is readonly StripEffectRecord[] =>
  Array.isArray(stored) &&
  stored.every(
    (effect) => isPlainRecord(effect) && typeof effect.id === 'string' && typeof effect.name === 'string',
  )

export const keptEffects = createKeptEffects(keyValueStorage)

/** Directly after a change, since the app may end before the list is read again. */
export function keepChangedEffect(accountId: string | null, effect: StripEffectRecord, isDeleted = false) {
  if (accountId === null) return
  const change = (known: readonly StripEffectRecord[] | null) =>
    isDeleted ? (known ?? []).filter(({ id }) => id !== effect.id) : withSaved(known ?? [], effect)
  keptEffects.change({ accountId, yardId: effect.yardId }, change).catch(() => {})
}
