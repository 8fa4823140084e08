// What light strips tell of themselves after a run, whoever switched them since.

import type { DeviceHubValues } from '../../device-hub'
import type { Readable } from '../active-workspace'
import type { RunTracker } from './run-tracker'

export type StripNews = Pick<
  DeviceHubValues,
  'devices' | 'openWishes' | 'cloudPower' | 'cloudPowerObservedAt' | 'deviceStateSnapshots' | 'isCloudSilent'
>

/**
 * The function tells whether a strip has reported, from now on, that it's on or off as asked. It takes the cloud's id.
 * What was asked last counts: whoever switches a strip otherwise no longer minds what it missed before.
 */
export function listenToStrips(hub: Readable<StripNews>): (cloudDeviceId: string, on: boolean) => boolean {
  const before = hub.getState()
  const askedSince = new Map<string, boolean>()
  return (cloudDeviceId, on) => {
    const now = hub.getState()
    const device = now.devices.find((candidate) => candidate.cloudDeviceId?.trim() === cloudDeviceId)
    const id = device?.id ?? cloudDeviceId
    const known = reportsOf(before, id)
    const asked = now.openWishes[id]?.on
    if (asked !== undefined) askedSince.set(id, asked)
    const wanted = askedSince.get(id) ?? on
    return reportsOf(now, id).some(
      (report, way) => report.on === wanted && report.observedAt > (known[way]?.observedAt ?? 0),
    )
  }
}

/** The last ones through the cloud and over Bluetooth, each by a clock of its own. */
function reportsOf({ cloudPower, cloudPowerObservedAt, deviceStateSnapshots }: StripNews, id: string) {
  const { state, observedAt = 0 } = deviceStateSnapshots[id]?.observation ?? {}
  return [
    { on: cloudPower[id], observedAt: cloudPowerObservedAt[id] ?? 0 },
    { on: state?.kind === 'light-strip' ? state.power : null, observedAt },
  ]
}

/** Tells the tracker whenever devices may have news, and asks for its open runs once the cloud answers again. */
export function heedDevices(
  tracker: Pick<RunTracker<never, never>, 'heed' | 'askAgain'>,
  hub: Readable<StripNews>,
): () => void {
  return hub.subscribe((now, before) => {
    tracker.heed()
    if (before.isCloudSilent && !now.isCloudSilent) void tracker.askAgain()
  })
}
