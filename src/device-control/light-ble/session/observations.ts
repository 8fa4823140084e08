import type { DeviceObservation } from '../../../domain/device-observation'
import { callListeners } from '../../../platform/listeners'
import type { LightStripSession, ObservationListener } from './light-strip-session'
import type { LightBasicState } from './snapshot'

/** The listener hears at once what is known already. */
export function subscribe(session: LightStripSession, listener: ObservationListener): () => void {
  const { deviceId, snapshot, listeners } = session
  listeners.add(listener)
  if (deviceId !== null && snapshot) {
    callListeners([listener], observation(session, deviceId, snapshot.basicState, 'reported'))
  }
  return () => void listeners.delete(listener)
}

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

export function observation(
  { id, snapshot, utcNow }: LightStripSession,
  deviceId: string,
  { power, brightness, sourceSceneId }: LightBasicState,
  quality: DeviceObservation['quality'],
): DeviceObservation {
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
