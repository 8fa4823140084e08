import type { DeviceObservation } from '../../domain'
import { trueNow } from '../../platform/clock'
import { callListeners } from '../../platform/listeners'

type ObservationListener = (observation: DeviceObservation) => void

/**
 * The newest state of each device, for one scope at a time. A scope is named by a token. What an earlier scope
 * or an ended session still reports is refused, and so is what is older than the state known already.
 */
export class StateAggregator {
  #activeScope: string | null = null
  readonly #observations = new Map<string, DeviceObservation>()
  /** Null marks an ended session. Devices without an entry may report from any session. */
  readonly #sessions = new Map<string, string | null>()
  readonly #listeners = new Set<ObservationListener>()

  activateScope(token: string) {
    if (!token) throw new Error('state_scope_required')
    if (token === this.#activeScope) return
    this.clear()
    this.#activeScope = token
  }

  /** From here on, devices that had a session are refused until they begin a new one. */
  deactivateScope(token: string) {
    if (token !== this.#activeScope) return
    this.#activeScope = null
    this.#observations.clear()
    for (const deviceId of this.#sessions.keys()) this.#sessions.set(deviceId, null)
  }

  /** False when the scope is no longer the active one. */
  beginSession(deviceId: string, sessionId: string, token: string | null = null): boolean {
    if (token !== this.#activeScope) return false
    const isKnownSession =
      this.#sessions.get(deviceId) === sessionId || this.get(deviceId)?.sessionId === sessionId
    if (!isKnownSession) this.#observations.delete(deviceId)
    this.#sessions.set(deviceId, sessionId)
    return true
  }

  endSession(deviceId: string, sessionId: string, token: string | null = null) {
    if (token !== this.#activeScope || this.#sessions.get(deviceId) !== sessionId) return
    this.#sessions.set(deviceId, null)
  }

  /** Whether the observation was taken in. */
  accept(observation: DeviceObservation, token: string | null = null): boolean {
    const { deviceId, sessionId } = observation
    if (token !== this.#activeScope) return false
    if (this.#sessions.has(deviceId) && this.#sessions.get(deviceId) !== sessionId) return false
    const known = this.get(deviceId)
    if (known && !isNewer(observation, known)) return false

    this.#observations.set(deviceId, observation)
    callListeners(this.#listeners, observation)
    return true
  }

  get(deviceId: string): DeviceObservation | null {
    return this.#observations.get(deviceId) ?? null
  }

  /** The device is refused until it begins a new session. */
  forget(deviceId: string, token: string | null = null) {
    if (token !== this.#activeScope) return
    this.#observations.delete(deviceId)
    this.#sessions.set(deviceId, null)
  }

  subscribe(listener: ObservationListener): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  clear() {
    this.#activeScope = null
    this.#observations.clear()
    this.#sessions.clear()
  }
}

function isNewer(observation: DeviceObservation, known: DeviceObservation): boolean {
  // The phone's clock was set back since.
  if (known.observedAt > trueNow()) return true
  const isLater = observation.observedAt > known.observedAt
  if (observation.sessionId !== known.sessionId) return isLater

  const { deviceRevision: revision } = observation
  const { deviceRevision: knownRevision } = known
  if (revision === undefined) return isLater
  if (knownRevision !== undefined && revision < knownRevision) return false
  // Within one millisecond only a higher revision tells which state came last.
  return isLater || (observation.observedAt === known.observedAt && revision !== knownRevision)
}
