// The sessions, one for each peripheral that was ever asked for, and everybody who follows them.

import { callListeners } from '../../platform/listeners'
import type { BleAdvertisement } from '../advertisement'
import { BleFoundationError, bleErrorDiagnostic } from '../ble-error'
import type { BleDriver } from '../driver'
import { normalizeBleId } from '../peripheral-id'
import type { BleTrace } from '../trace'
import type { BleConnectionPool } from './connection-pool'
import { BleSession } from './session'
import { assertBleSessionTransition, type BleSessionState } from './session-state'
import type { BleSessionTransport } from './session-transport'

export type BleSessionSnapshot = {
  peripheralId: string
  driverId: string
  /** Raised by every attempt to connect, every disconnect and every lost link. */
  generation: number
  state: BleSessionState
  lastUsedAt: number
  protectedActivities: string[]
  /** Why the session ended, or null. */
  errorCode: string | null
  /** The app gave the link up: somebody asked for it, or another device needed the place. */
  endedByApp: boolean
}

export type BleSessionListener = (snapshot: BleSessionSnapshot) => void

export class BleSessions {
  readonly #pool: BleConnectionPool
  readonly #trace: BleTrace
  readonly #now: () => number
  readonly #createTransport: (session: BleSession) => BleSessionTransport
  readonly #sessions = new Map<string, BleSession>()
  readonly #listeners = new Set<BleSessionListener>()

  constructor({
    pool,
    trace,
    now,
    createTransport,
  }: {
    pool: BleConnectionPool
    trace: BleTrace
    now: () => number
    createTransport: (session: BleSession) => BleSessionTransport
  }) {
    this.#pool = pool
    this.#trace = trace
    this.#now = now
    this.#createTransport = createTransport
  }

  find(peripheralId: string): BleSession | null {
    return this.#sessions.get(requiredPeripheralId(peripheralId)) ?? null
  }

  /** In the order of their first attempt. */
  list(): BleSession[] {
    return [...this.#sessions.values()]
  }

  isCurrent(session: BleSession) {
    return this.find(session.peripheralId) === session
  }

  snapshotOf(session: BleSession): BleSessionSnapshot {
    const { peripheralId, driver, generation, state, lastUsedAt, errorCode, endedByApp } = session
    const protectedActivities = this.#pool.protectedActivities(peripheralId)
    return {
      peripheralId,
      driverId: driver.id,
      generation,
      state,
      lastUsedAt,
      protectedActivities,
      errorCode,
      endedByApp,
    }
  }

  subscribe(listener: BleSessionListener): () => void {
    this.#listeners.add(listener)
    for (const session of this.list()) callListeners([listener], this.snapshotOf(session))
    return () => void this.#listeners.delete(listener)
  }

  forgetListeners() {
    this.#listeners.clear()
  }

  /** Starts the generation of a new attempt to connect. */
  begin(
    target: { peripheralId: string; driver: BleDriver; advertisement: BleAdvertisement },
    firstState: BleSessionState,
  ): BleSession {
    const earlier = this.find(target.peripheralId)
    // Protections end with their generation.
    this.#pool.remove(target.peripheralId)
    return this.#put({
      ...target,
      generation: (earlier?.generation ?? 0) + 1,
      state: earlier?.state ?? firstState,
      lastUsedAt: this.#now(),
      device: earlier?.device ?? null,
    })
  }

  transition(session: BleSession, state: BleSessionState) {
    assertBleSessionTransition(session.state, state)
    this.#setState(session, state)
  }

  markUsed(session: BleSession) {
    session.lastUsedAt = this.#now()
    this.#pool.touch(session.peripheralId)
  }

  /** An attempt to connect has failed. The session keeps its generation until the next one. */
  fail(session: BleSession, errorCode: string) {
    session.stopListening()
    this.#pool.remove(session.peripheralId)
    session.device = null
    session.errorCode = errorCode
    this.#setState(session, 'error')
  }

  /** Puts a disconnected generation in the session's place. */
  end(
    session: BleSession,
    { errorCode = null, endedByApp = false }: Partial<Pick<BleSessionSnapshot, 'errorCode' | 'endedByApp'>>,
  ): BleSession {
    this.#pool.remove(session.peripheralId)
    const { peripheralId, driver, advertisement, state, lastUsedAt } = session
    const generation = session.generation + 1
    const ended = this.#put({
      peripheralId,
      driver,
      advertisement,
      generation,
      state,
      lastUsedAt,
      device: null,
    })
    ended.errorCode = errorCode
    ended.endedByApp = endedByApp
    this.#setState(ended, 'disconnected')
    return ended
  }

  /** Ends a session whose link is gone. */
  async invalidate(session: BleSession, error: BleFoundationError, eventName: string) {
    // A failed attempt has closed its link itself; what was still running on it fails only now.
    if (!this.isCurrent(session) || session.state === 'error') return
    const ended = this.end(session, { errorCode: error.code })
    this.#trace.record({
      name: eventName,
      level: 'warning',
      data: { ...this.eventDataOf(session), ...bleErrorDiagnostic(error) },
    })
    // A listener may have connected anew by now.
    if (this.isCurrent(ended)) await this.tellDriver(session, error)
  }

  /** Tells the driver that a generation has ended. */
  async tellDriver(session: BleSession, error: Error) {
    try {
      await session.driver.lifecycle?.onDisconnected?.(session.context, error)
    } catch {
      // The link has ended, whatever the driver makes of it.
    }
  }

  eventDataOf({ peripheralId, driver, generation }: BleSession) {
    return { deviceRef: this.#trace.deviceRef(peripheralId), driverId: driver.id, generation }
  }

  #put(start: ConstructorParameters<typeof BleSession>[0]): BleSession {
    const earlier = this.find(start.peripheralId)
    const session = new BleSession(start, this.#createTransport)
    this.#sessions.set(normalizeBleId(start.peripheralId), session)
    earlier?.stopListening()
    earlier?.onSuperseded?.()
    return session
  }

  #setState(session: BleSession, state: BleSessionState) {
    const previousState = session.state
    session.state = state
    if (state !== previousState) {
      this.#trace.record({
        name: 'ble.session.state-changed',
        data: { ...this.eventDataOf(session), previousState, state, errorCode: session.errorCode },
      })
    }
    this.tell(session)
  }

  /** Whoever follows the sessions hears how this one is now. */
  tell(session: BleSession) {
    callListeners(this.#listeners, this.snapshotOf(session))
  }
}

export function requiredPeripheralId(peripheralId: string): string {
  const id = normalizeBleId(peripheralId)
  if (!id) throw new BleFoundationError('ble_target_not_found', false)
  return id
}
