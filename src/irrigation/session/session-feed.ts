/*
 * Holds the current snapshot and the set of listeners, and sends state changes and passing events
 * through the same `emit`. `publish` replaces the snapshot before it tells anybody, so a listener
 * that reads `snapshot` while being called finds the new state. Observations and other events
 * leave the snapshot as it is.
 */
import { trueNow } from '../../platform/clock'
import { callListeners } from '../../platform/listeners'
import { unavailableIdentity } from './hardware-identity'
import type { TidroFinding, TidroSessionEvent, TidroSessionListener } from './session-events'
import type { TidroSessionSnapshot } from './session-snapshot'

export const emptySnapshot: TidroSessionSnapshot = {
  state: 'idle',
  localDeviceId: null,
  peripheralId: null,
  sessionId: null,
  advertised: null,
  firmwareVersion: '',
  rssi: null,
  identity: unavailableIdentity,
  deviceCapabilities: null,
  protocolCapabilities: null,
  passwordConfigured: null,
  settings: null,
  freshSettings: [],
  runtime: null,
  uncertainSiteMask: 0,
  earlierValves: null,
  error: null,
}

/** The session's public state, and everybody who follows it. */
export class TidroSessionFeed {
  #snapshot = emptySnapshot
  readonly #listeners = new Set<TidroSessionListener>()

  get snapshot(): TidroSessionSnapshot {
    return this.#snapshot
  }

  subscribe(listener: TidroSessionListener): () => void {
    this.#listeners.add(listener)
    callListeners([listener], { type: 'snapshot', snapshot: this.#snapshot })
    return () => void this.#listeners.delete(listener)
  }

  forgetListeners() {
    this.#listeners.clear()
  }

  publish(changes: Partial<TidroSessionSnapshot>) {
    // The merge is shallow: a key left out keeps its value, and a nested object such as
    // `protocolCapabilities` is replaced whole.
    this.#snapshot = { ...this.#snapshot, ...changes }
    this.emit({ type: 'snapshot', snapshot: this.#snapshot })
  }

  observe(finding: TidroFinding) {
    this.emit({ type: 'observation', observation: { ...finding, observedAt: trueNow() } })
  }

  emit(event: TidroSessionEvent) {
    callListeners(this.#listeners, event)
  }
}
