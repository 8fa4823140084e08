/*
 * Keeps account of a limited number of links: when each was last used and which activities protect
 * it. It closes nothing itself. `add` throws when all places are taken, so the caller first asks
 * `selectEviction` and has the link it names removed. Ids are normalized on the way in, so
 * different spellings share one entry.
 */
import { steadyNow } from '../../platform/clock'
import { normalizeBleId } from '../peripheral-id'

/** Phones hold only a few links at a time. */
export const maximumBleConnections = 3

/**
 * `protections` holds the number of open holds for each activity. A count never stays at 0, as the
 * key is deleted instead, so an empty map means unprotected.
 */
type PoolEntry = { id: string; lastUsedAt: number; protections: Map<string, number> }

/** Counts the links held ready and names the one to give up when another needs its place. */
export class BleConnectionPool {
  readonly #maximumConnections: number
  readonly #now: () => number
  readonly #entries = new Map<string, PoolEntry>()

  constructor({
    maximumConnections = maximumBleConnections,
    now = steadyNow,
  }: { maximumConnections?: number; now?: () => number } = {}) {
    if (!Number.isInteger(maximumConnections) || maximumConnections < 1) {
      throw new Error('ble_connection_pool_invalid_limit')
    }
    this.#maximumConnections = maximumConnections
    this.#now = now
  }

  add(peripheralId: string) {
    const id = requiredId(peripheralId)
    // A known id is looked up before the limit is checked, so it can be added to a full pool. It
    // keeps its protections.
    const entry = this.#entries.get(id)
    if (entry) {
      entry.lastUsedAt = this.#now()
      return
    }
    if (this.#entries.size >= this.#maximumConnections)
      throw new Error('ble_connection_pool_requires_eviction')
    this.#entries.set(id, { id, lastUsedAt: this.#now(), protections: new Map() })
  }

  remove(peripheralId: string) {
    this.#entries.delete(requiredId(peripheralId))
  }

  touch(peripheralId: string) {
    const entry = this.#entries.get(requiredId(peripheralId))
    if (entry) entry.lastUsedAt = this.#now()
  }

  /** The link that has to go so that this one fits, beside others that are being opened, or null while there is room. */
  selectEviction(peripheralId: string, openingCount = 0): string | null {
    // Links being opened take up places too: with a limit of 3, two held and one opening leave no
    // room.
    const isFull = this.#entries.size + openingCount >= this.#maximumConnections
    if (this.#entries.has(requiredId(peripheralId)) || !isFull) return null
    const [oldest] = [...this.#entries.values()]
      .filter(({ protections }) => protections.size === 0)
      .sort((first, second) => first.lastUsedAt - second.lastUsedAt || first.id.localeCompare(second.id))
    // Also thrown when no link is held and those being opened fill the limit.
    if (!oldest) throw new Error('ble_connection_pool_all_protected')
    return oldest.id
  }

  /** Keeps the link from being given up until the function returned is called. */
  protect(peripheralId: string, activity: string): () => void {
    const id = requiredId(peripheralId)
    const entry = this.#entries.get(id)
    if (!entry) throw new Error('ble_connection_pool_unknown_session')
    entry.protections.set(activity, (entry.protections.get(activity) ?? 0) + 1)
    // Belongs to this one call, so calling its function twice cannot take away another caller's
    // hold.
    let isReleased = false
    return () => {
      if (isReleased) return
      isReleased = true
      this.#release(id, activity)
    }
  }

  protectedActivities(peripheralId: string): string[] {
    return activitiesOf(this.#entries.get(requiredId(peripheralId)))
  }

  snapshots() {
    return [...this.#entries.values()].map((entry) => ({
      id: entry.id,
      lastUsedAt: entry.lastUsedAt,
      protectedActivities: activitiesOf(entry),
    }))
  }

  #release(id: string, activity: string) {
    const protections = this.#entries.get(id)?.protections
    const count = protections?.get(activity) ?? 0
    // At 2 or more one hold is taken off, and the last one removes the key.
    if (count > 1) protections?.set(activity, count - 1)
    else protections?.delete(activity)
  }
}

function requiredId(peripheralId: string) {
  const id = normalizeBleId(peripheralId)
  if (!id) throw new Error('ble_connection_pool_id_required')
  return id
}

/**
 * Sorted, so the result does not depend on who came first. An unknown id gives an empty list.
 */
const activitiesOf = (entry: PoolEntry | undefined) => [...(entry?.protections.keys() ?? [])].sort()
