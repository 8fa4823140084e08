// Who needs which link. A phone has only a few, and a device has one for all phones. So a link that is needed stays, one that
// nobody needs makes room at once and ends soon, and whoever finds no place waits for one.

import { appInSight } from '../../platform/app-state'
import { startLimit } from '../../platform/wait'
import { BleFoundationError } from '../ble-error'
import { normalizeBleId } from '../peripheral-id'
import type { BleConnectionPool } from './connection-pool'
import type { BleSession } from './session'
import { type BleSessions, requiredPeripheralId } from './sessions'

/**
 * From the least on, and each gives its link to those after it where there is none to spare. What goes on by itself, such as
 * open water, and an open page need theirs only while the app is in sight. What somebody has pressed needs it until it's done.
 */
const importances = ['itself', 'page', 'press'] as const
export type LinkImportance = (typeof importances)[number]

/** Somebody may come back to it. No timer runs in an app that Android has hidden, so there a link ends at once. */
const restMs = 5_000

/** So long the line may stand still: then the links are kept for something that lasts. */
const standstillMs = 15_000

const isOutOfSight = () => appInSight.current() === 'background'

type Need = {
  id: string
  activity: string
  importance: LinkImportance
  /** The only link that it's about; null where it's needed again once it is lost. */
  session: BleSession | null
  endProtection: () => void
}

type Waiting = { id: string; enter(): void; fail(error: Error): void }

/** Of a link that is being opened. */
export type LinkPlace = {
  /** The link is up and prepared: what it was opened for keeps it from now on. */
  take(): void
  /** The attempt has ended, well or not. */
  leave(): void
}

type Parts = {
  pool: BleConnectionPool
  sessions: BleSessions
  now: () => number
  disconnect(peripheralId: string, reason: string): Promise<void>
  /** Nobody needs the link any more that is being opened. */
  endAttempt(peripheralId: string): void
}

export class BleLinkKeeper {
  readonly #parts: Parts
  readonly #needs = new Set<Need>()
  /** Those who wait for a place. */
  #line: Waiting[] = []
  #endStandstill: (() => void) | null = null
  /** Places of links that aren't ready yet. */
  #opening = 0
  /** Links that whoever has opened them is about to get. */
  #settling = 0
  #endsUnneeded = false
  /** Since when nobody has needed a link. */
  readonly #restingSince = new Map<string, number>()
  #nextLook: ReturnType<typeof setTimeout> | undefined

  constructor(parts: Parts) {
    this.#parts = parts
    parts.sessions.subscribe(() => this.look())
  }

  /** Gives the function that says when it's over. */
  need(peripheralId: string, importance: LinkImportance): () => void {
    const id = requiredPeripheralId(peripheralId)
    return this.#add({ id, activity: importance, importance, session: null })
  }

  /** Ends with the link at the latest. */
  protect(peripheralId: string, activity: string, importance: LinkImportance): () => void {
    const { sessions } = this.#parts
    const session = sessions.find(peripheralId)
    if (session?.state !== 'ready') throw new BleFoundationError('ble_not_connected', true)
    const end = this.#add({ id: normalizeBleId(peripheralId), activity, importance, session })
    sessions.tell(session)
    return () => {
      end()
      if (sessions.isCurrent(session)) sessions.tell(session)
    }
  }

  /** Waits for room for one more link. */
  async enter(id: string): Promise<LinkPlace> {
    await new Promise<void>((enter, fail) => {
      this.#line.push({ id, enter, fail })
      this.#moveUp()
      if (!this.#endStandstill) this.#timeStandstill()
    })
    let isTaken = false
    return {
      take: () => {
        isTaken = true
        this.#opening -= 1
        this.#settling += 1
        this.#parts.pool.add(id)
        this.#restingSince.delete(id)
        for (const need of this.#needsOf(id)) this.#protect(need)
      },
      leave: () => {
        if (isTaken) this.#settling -= 1
        else this.#opening -= 1
        this.look()
      },
    }
  }

  /** Whoever waits for this link needn't any more. */
  leaveLine(id: string) {
    this.#dismiss((waiting) => waiting.id === id, new BleFoundationError('ble_stale_session', false))
  }

  /** From now on links that nobody needs end soon. Gives the function that leaves them alone again. */
  endUnneeded(): () => void {
    this.#endsUnneeded = true
    const unfollow = appInSight.subscribe(() => {
      for (const { id } of this.#needs) this.#endAttemptInVain(id)
      this.look()
    })
    this.look()
    return () => {
      unfollow()
      this.#endsUnneeded = false
      clearTimeout(this.#nextLook)
    }
  }

  /** After anything that may have changed who needs what. */
  look() {
    for (const need of this.#needs) {
      if (need.session && !this.#parts.sessions.isCurrent(need.session)) this.#needs.delete(need)
    }
    if (this.#endsUnneeded) this.#endRested()
    this.#moveUp()
  }

  #endRested() {
    const { pool, sessions, now, disconnect } = this.#parts
    const isHidden = isOutOfSight()
    let pauseMs = Number.POSITIVE_INFINITY
    for (const { id } of pool.snapshots()) {
      if (this.#isNeeded(id)) {
        this.#restingSince.delete(id)
        continue
      }
      const since = this.#restingSince.get(id) ?? now()
      this.#restingSince.set(id, since)
      const leftMs = isHidden ? 0 : since + restMs - now()
      if (leftMs > 0) pauseMs = Math.min(pauseMs, leftMs)
      // The end of one link has made us look at the others already.
      else if (sessions.find(id)?.state === 'ready') {
        this.#restingSince.delete(id)
        disconnect(id, 'link_unneeded').catch(() => {})
      }
    }
    clearTimeout(this.#nextLook)
    if (Number.isFinite(pauseMs)) this.#nextLook = setTimeout(() => this.look(), pauseMs)
  }

  #add(start: Omit<Need, 'endProtection'>): () => void {
    const need: Need = { ...start, endProtection: () => {} }
    this.#needs.add(need)
    if (this.#parts.sessions.find(need.id)?.state === 'ready') this.#protect(need)
    this.look()
    return () => {
      if (!this.#needs.delete(need)) return
      need.endProtection()
      this.#endAttemptInVain(need.id)
      this.look()
    }
  }

  /** Out of sight its link would only be in others' way. */
  #endAttemptInVain(id: string) {
    if (!this.#isNeeded(id)) this.#parts.endAttempt(id)
  }

  #isNeeded = (id: string) => this.#strengthOf(id) >= importances.indexOf(isOutOfSight() ? 'press' : 'itself')

  #protect(need: Need) {
    need.endProtection = this.#parts.pool.protect(need.id, need.activity)
  }

  #needsOf = (id: string) => [...this.#needs].filter((need) => need.id === id)

  /** How important the link is; -1 where nobody needs it. */
  #strengthOf = (id: string) =>
    Math.max(-1, ...this.#needsOf(id).map(({ importance }) => importances.indexOf(importance)))

  #moveUp() {
    while (this.#settling === 0) {
      const [next] = this.#line.toSorted((a, b) => this.#strengthOf(b.id) - this.#strengthOf(a.id))
      const victim = next && this.#victimFor(next.id)
      if (victim === undefined) return
      this.#line = this.#line.filter((one) => one !== next)
      this.#opening += 1
      this.#timeStandstill()
      const left =
        victim === null
          ? Promise.resolve()
          : this.#parts.disconnect(victim, 'ble_connection_pool_lru_eviction').catch(() => {})
      void left.then(() => next?.enter())
    }
  }

  /** The link that makes room; null where there is some, undefined where all are needed as much. */
  #victimFor(id: string): string | null | undefined {
    const { pool } = this.#parts
    try {
      return pool.selectEviction(id, this.#opening)
    } catch {
      const rank = (link: { id: string }) => this.#strengthOf(link.id)
      const [weakest] = pool
        .snapshots()
        .filter((link) => rank(link) < this.#strengthOf(id))
        .sort((a, b) => rank(a) - rank(b) || a.lastUsedAt - b.lastUsedAt)
      return weakest?.id
    }
  }

  #timeStandstill() {
    this.#endStandstill?.()
    const endLine = () => this.#dismiss(() => true, new BleFoundationError('ble_connection_pool_full', true))
    this.#endStandstill = this.#line.length > 0 ? startLimit(standstillMs, endLine) : null
  }

  #dismiss(concerns: (waiting: Waiting) => boolean, error: Error) {
    const dismissed = this.#line.filter(concerns)
    this.#line = this.#line.filter((waiting) => !concerns(waiting))
    if (this.#line.length === 0) this.#timeStandstill()
    for (const { fail } of dismissed) fail(error)
  }
}
