// Leads what connected devices report to the state aggregator, and from there to the hub's snapshots. Only devices of
// the hub are heard, each through its newest session.

import type { DeviceObservation, LocalDevice } from '../domain'
import { observationFromSession, type TidroSessionController } from '../irrigation'
import type { HubBase } from './hub-context'
import { scopeToken } from './runtime/device-runtime'

/** A device's session, as far as it matters here. */
type Source = {
  session: object
  /** Null before the first connection. */
  sessionId: string | null
  /** `publish` hears at once what is known already. Gives the function that ends it. */
  follow(publish: (observation: DeviceObservation | null) => void): () => void
}

type Wire = Pick<Source, 'session' | 'sessionId'> & { cut(): void }

/** Gives the function that ends it. */
export function wireObservations({ runtime, runtimeStore, get, subscribe, visitYard }: HubBase): () => void {
  const { stateAggregator, lightRuntime, tidroSessions, publishProductionObservation } = runtime
  const wires = new Map<string, Wire>()

  function sourceOf({ id, kind }: LocalDevice): Source | null {
    if (kind === 'irrigation-controller') {
      const session = tidroSessions.get(id)
      return session && irrigationSource(id, session, rewire)
    }
    const locator = kind === 'light-strip' ? get().bleBindings[id]?.peripheralLocator : null
    const session = locator ? lightRuntime.get(locator) : null
    if (!session?.snapshot) return null
    const follow: Source['follow'] = (publish) => {
      session.bindDeviceId(id)
      return session.subscribe(publish)
    }
    return { session, sessionId: session.snapshot.sessionId, follow }
  }

  /** Leaves alone what is wired to the right session: a device's state isn't news because another one connects. */
  function rewire() {
    const devices = visitYard() ? get().devices : []
    const sources = new Map(devices.map((device) => [device.id, sourceOf(device)]))
    for (const [deviceId, wire] of wires) {
      const source = sources.get(deviceId)
      if (source?.session === wire.session && source.sessionId === wire.sessionId) continue
      wires.delete(deviceId)
      wire.cut()
    }
    for (const [deviceId, source] of sources) {
      if (source && !wires.has(deviceId)) connect(deviceId, source)
    }
  }

  function connect(deviceId: string, { session, sessionId, follow }: Source) {
    const visit = visitYard()
    if (!visit) return
    const token = scopeToken(visit.scope)
    if (sessionId) stateAggregator.beginSession(deviceId, sessionId, token)
    let isActive = true
    let stop = () => {}
    wires.set(deviceId, {
      session,
      sessionId,
      cut() {
        isActive = false
        stop()
        if (sessionId) stateAggregator.endSession(deviceId, sessionId, token)
      },
    })
    stop = follow((observation) => {
      if (!observation || !isActive || !visit.isCurrent()) return
      publishProductionObservation(observation, visit.scope).catch(() => {})
    })
  }

  const stopFollowing = [
    subscribe((hub, before) => {
      if (hub.devices !== before.devices || hub.bleBindings !== before.bleBindings) rewire()
    }),
    runtimeStore.subscribe(({ sessions }, before) => {
      if (sessions !== before.sessions) rewire()
    }),
  ]
  rewire()
  return () => {
    for (const stop of stopFollowing) stop()
    for (const wire of wires.values()) wire.cut()
    wires.clear()
  }
}

function irrigationSource(
  deviceId: string,
  session: TidroSessionController,
  onNewSession: () => void,
): Source {
  const { sessionId } = session.getSnapshot()
  return {
    session,
    sessionId,
    follow(publish) {
      publish(observationFromSession(deviceId, session, 'reported'))
      return session.subscribe((event) => {
        // The link is up a moment before the session tells its id.
        if (event.type === 'snapshot' && event.snapshot.sessionId !== sessionId) onNewSession()
        if (event.type !== 'observation' || event.observation.category !== 'runtime') return
        const { quality, observedAt } = event.observation
        publish(observationFromSession(deviceId, session, quality, observedAt))
      })
    },
  }
}
