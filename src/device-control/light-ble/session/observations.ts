/*
 * Turns what a session knows into observations for the app and hands them to its listeners.
 * `subscribe` and `learn` tell something only once a device id is bound and a snapshot exists,
 * while `emit` takes the id and the light state from its caller. All three build the message with
 * `observation`, which adds the topology revision from the session's present snapshot.
 */
import type { DeviceObservation } from '../../../domain'
import { callListeners } from '../../../platform/listeners'
import type { LightStripSession, ObservationListener } from './light-strip-session'
import type { LightBasicState, LightStripSessionSnapshot } from './snapshot'

/** Observations carry this id from now on. */
export function bindDeviceId(session: LightStripSession, deviceId: string): void {
  session.deviceId = deviceId
}

/** The listener hears at once what is known already, and of every change of the snapshot. */
export function subscribe(session: LightStripSession, listener: ObservationListener): () => void {
  const { deviceId, snapshot, listeners } = session
  listeners.add(listener)
  if (deviceId !== null && snapshot) {
    // Goes to the new listener alone; the others aren't told again.
    callListeners([listener], observation(session, deviceId, snapshot.basicState, 'reported'))
  }
  return () => void listeners.delete(listener)
}

/**
 * Leaves the snapshot as it is: a caller who wants the state kept must store it too.
 */
export function emit(
  session: LightStripSession,
  deviceId: string,
  basicState: LightBasicState,
  quality: DeviceObservation['quality'],
): DeviceObservation {
  const news = observation(session, deviceId, basicState, quality)
  callListeners(session.listeners, news)
  return news
}

/** Takes in what the strip has told besides its light. Whoever listens hears of it, unless it was known. */
export function learn(session: LightStripSession, news: Partial<LightStripSessionSnapshot>): void {
  // `before` stays a true picture of the old state, because `update` replaces the snapshot with a
  // new object.
  const { deviceId, snapshot: before } = session
  session.update(news)
  const { snapshot } = session
  if (deviceId === null || !before || !snapshot || tellsTheSame(before, snapshot)) return
  emit(session, deviceId, snapshot.basicState, 'reported')
}

/**
 * Compares text, so the order of keys matters. `update` spreads over the old snapshot and thereby
 * keeps its order; a nested object with its keys in another order counts as a change.
 */
const tellsTheSame = (first: LightStripSessionSnapshot, second: LightStripSessionSnapshot) =>
  JSON.stringify(first) === JSON.stringify(second)

export function observation(
  { id, snapshot, utcNow }: LightStripSession,
  deviceId: string,
  { power, brightness, sourceSceneId }: LightBasicState,
  quality: DeviceObservation['quality'],
): DeviceObservation {
  // Scene id 0 is left out just like null: spreading `false` adds no key.
  return {
    deviceId,
    source: 'ble',
    sessionId: id,
    observedAt: utcNow().getTime(),
    quality,
    state: {
      kind: 'light-strip',
      power,
      brightness,
      ...(sourceSceneId !== null && sourceSceneId > 0 && { sceneId: sourceSceneId }),
      ...(snapshot && { topologyRevision: snapshot.topology.topologyRevision }),
    },
  }
}
