import type { AddDeviceRequest } from '../../hub'
import type { HubContext, YardVisit } from '../../hub-context'

/** What an attempt to add a device has done so far and has to undo when it fails. */
export type OnboardingAttempt = {
  visit: YardVisit
  request: AddDeviceRequest
  hardwareId: string
  journalId: string
  /** Under which the device is saved. */
  deviceId: string | null
  /** Under which an irrigation session was opened. */
  sessionDeviceId: string | null
}

export const closeIrrigationSession = ({ runtime }: HubContext, deviceId: string) =>
  runtime.tidroSessions.release(deviceId).catch(() => {})
