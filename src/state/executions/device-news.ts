// What light strips tell of themselves after a run, whoever switched them since.

import type { DeviceHubValues } from '../../device-hub'
import { type CloudRunItemStatus, statusAfterExpiry } from '../../domain'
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
  status: CloudRunItemStatus
  /** Whether the cloud goes on telling how far the strip is. Else the hub looks into it for as long as the wish is open. */
  isInCloud: boolean
}

/**
 * The function tells how far a strip is with what was asked of it, by what it has reported from now on. What was asked last
 * counts: whoever switches a strip otherwise no longer minds what it missed before. Where nobody can tell what became of a
 * command, the strip itself does once it's read after the run. Null when it's gone.
 */
export function listenToStrips(hub: Readable<StripNews>): (item: StripItem) => CloudRunItemStatus | null {
  const before = hub.getState()
  let atEnd: StripNews | null = null
  const askedSince = new Map<string, boolean>()
  return ({ cloudDeviceId, on, status: told, isInCloud }) => {
    const now = hub.getState()
    // The first question comes as the run ends.
    atEnd ??= now
    const find = ({ devices }: StripNews) =>
      devices.find((candidate) => candidate.cloudDeviceId?.trim() === cloudDeviceId)
    const device = find(now)
    // It was taken out of the garden.
    if (!device && find(before)) return null
    const id = device?.id ?? cloudDeviceId
    const asked = now.openWishes[id]?.on
    if (asked !== undefined) askedSince.set(id, asked)
    const wanted = askedSince.get(id) ?? on

    const known = reportsOf(before, id, cloudDeviceId)
    const left = reportsOf(atEnd, id, cloudDeviceId)
    const reports = reportsOf(now, id, cloudDeviceId)
    const isNews = reports.some(
      (report, way) => report.on === wanted && report.observedAt > (known[way]?.observedAt ?? 0),
    )
    if (isNews) return 'executed'
    const status = isInCloud || asked !== undefined ? told : statusAfterExpiry(told)
    if (status !== 'ambiguous') return status
    const read = reports.filter((report, way) => report.reading && report.reading !== left[way]?.reading)
    if (read.some((report) => report.on === wanted)) return 'executed'
    return read.some((report) => report.on === !wanted) ? 'failed' : status
  }
}

/** The last ones through the cloud and over Bluetooth, each by a clock of its own. Another `reading` was read anew. */
function reportsOf(
  { cloudDevices, cloudPresence, cloudPower, cloudPowerObservedAt, deviceStateSnapshots }: StripNews,
  id: string,
  cloudDeviceId: string,
) {
  const { state, observedAt = 0 } = deviceStateSnapshots[id]?.observation ?? {}
  const listed = cloudDevices.find(({ deviceId }) => deviceId === cloudDeviceId)
  return [
    {
      on: cloudPower[id],
      observedAt: cloudPowerObservedAt[id] ?? 0,
      // Of a strip that is away, the cloud tells how it was.
      reading: cloudPresence[id] === 'online' && listed,
    },
    { on: state?.kind === 'light-strip' ? state.power : null, observedAt, reading: observedAt },
  ]
}

/** The function tells whether somebody has deleted a scene or a group since. Before it was listed, nobody can tell. */
export function watchDeletion(list: () => readonly { id: string }[], id: string): () => boolean {
  const isListed = () => list().some((one) => one.id === id)
  const wasListed = isListed()
  return () => wasListed && !isListed()
}
