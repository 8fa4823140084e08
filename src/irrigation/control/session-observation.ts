import type { DeviceObservation } from '../../domain'
import { batteryLevelFromDecivolts } from '../display/status-bars'
import { hasSite } from '../model/site-mask'
import type { TidroSessionController } from '../session/session-controller'

/**
 * Null while the session doesn't know what its controller is doing. The time is that of the controller's answer, or of
 * the event that the observation belongs to.
 */
export function observationFromSession(
  deviceId: string,
  session: Pick<TidroSessionController, 'getSnapshot'>,
  quality: DeviceObservation['quality'],
  observedAt?: number,
): DeviceObservation | null {
  const { runtime, advertised, sessionId } = session.getSnapshot()
  if (!runtime || !advertised || !sessionId) return null
  const { openSiteMask, remainingSeconds, wiredRainWet, batteryDecivolts, capturedAt } = runtime
  const batteryBars = batteryLevelFromDecivolts(batteryDecivolts, true)
  const zones = Array.from({ length: advertised.channelCount }, (_, index) => ({
    zone: index + 1,
    open: hasSite(openSiteMask, index + 1),
    remainingSeconds: remainingSeconds[index] ?? 0,
  }))
  return {
    deviceId,
    source: 'ble',
    sessionId,
    observedAt: observedAt ?? capturedAt,
    quality,
    state: {
      kind: 'irrigation-controller',
      zones,
      batteryPercent: batteryBars === 'low' ? 0 : batteryBars * 10,
      ...(wiredRainWet !== null && { rainSensorActive: wiredRainWet }),
    },
  }
}
