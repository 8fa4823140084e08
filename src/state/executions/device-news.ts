// What light strips tell of themselves after a run, whoever switched them since.

import type { DeviceHubValues } from '../../device-hub'
import type { Readable } from '../active-workspace'

export type StripNews = Pick<
  DeviceHubValues,
  | 'devices'
  | 'openWishes'
  | 'cloudDevices'
  | 'cloudPower'
  | 'cloudPowerObservedAt'
  | 'cloudPresence'
  | 'deviceStateSnapshots'
>

type StripItem = {
  cloudDeviceId: string
  on: boolean
  /** Nobody else can tell what became of it. */
  isUntold: boolean
}

/**
 * The function tells whether a strip has reported, from now on, that it's on or off as asked. What was asked last counts:
 * whoever switches a strip otherwise no longer minds what it missed before. Where nobody can tell what became of it, there
 * is nothing left to look after once the strip was read.
 */
export function listenToStrips(hub: Readable<StripNews>): (item: StripItem) => boolean {
  const before = hub.getState()
  let atEnd: StripNews | null = null
  const askedSince = new Map<string, boolean>()
  return ({ cloudDeviceId, on, isUntold }) => {
    const now = hub.getState()
    // The first question comes as the run ends.
    atEnd ??= now
    const find = ({ devices }: StripNews) =>
      devices.find((candidate) => candidate.cloudDeviceId?.trim() === cloudDeviceId)
    const device = find(now)
    // It was taken out of the garden.
    if (!device && find(before)) return true
    const id = device?.id ?? cloudDeviceId
    if (isUntold && wasRead(atEnd, now, id, cloudDeviceId)) return true
    const known = reportsOf(before, id)
    const asked = now.openWishes[id]?.on
    if (asked !== undefined) askedSince.set(id, asked)
    const wanted = askedSince.get(id) ?? on
    return reportsOf(now, id).some(
      (report, way) => report.on === wanted && report.observedAt > (known[way]?.observedAt ?? 0),
    )
  }
}

function wasRead(before: StripNews, now: StripNews, id: string, cloudDeviceId: string): boolean {
  const itemIn = ({ cloudDevices }: StripNews) =>
    cloudDevices.find(({ deviceId }) => deviceId === cloudDeviceId)
  const observedAt = ({ deviceStateSnapshots }: StripNews) =>
    deviceStateSnapshots[id]?.observation.observedAt ?? 0
  const isReadInCloud = itemIn(now) !== itemIn(before) && now.cloudPresence[id] === 'online'
  return isReadInCloud || observedAt(now) > observedAt(before)
}

/** The last ones through the cloud and over Bluetooth, each by a clock of its own. */
function reportsOf({ cloudPower, cloudPowerObservedAt, deviceStateSnapshots }: StripNews, id: string) {
  const { state, observedAt = 0 } = deviceStateSnapshots[id]?.observation ?? {}
  return [
    { on: cloudPower[id], observedAt: cloudPowerObservedAt[id] ?? 0 },
    { on: state?.kind === 'light-strip' ? state.power : null, observedAt },
  ]
}
