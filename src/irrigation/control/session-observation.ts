import type { DeviceObservation } from '../../domain/device-observation'
import { hasSite } from '../model/site-mask'
import type { TidroSessionController } from '../session/session-controller'

/** Null while the session doesn't know what its controller is doing. */
export function observationFromSession(
  deviceId: string,
  session: Pick<TidroSessionController, 'getSnapshot'>,
  quality: DeviceObservation['quality'],
): DeviceObservation | null {
  const { runtime, advertised, sessionId } = session.getSnapshot()
  if (!runtime || !advertised || !sessionId) return null
  const { openSiteMask, remainingSeconds, wiredRainWet, capturedAt } = runtime
  const zones = Array.from({ length: advertised.channelCount }, (_, index) => ({
    zone: index + 1,
    open: hasSite(openSiteMask, index + 1),
    remainingSeconds: remainingSeconds[index] ?? 0,
  }))
  return {
    deviceId,
    source: 'ble',
    sessionId,
    observedAt: capturedAt,
    quality,
    state: {
      kind: 'irrigation-controller',
      zones,
      ...(wiredRainWet !== null && { rainSensorActive: wiredRainWet }),
    },
  }
}
