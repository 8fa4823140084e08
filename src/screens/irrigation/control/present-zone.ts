import { withSite } from '../../../irrigation'
import type { TidroDevice } from '../device'
import {
  anyZoneIsOpen,
  buildZoneControlPresentation,
  type ZoneControlPresentation,
  zoneIsUncertain,
} from '../rules'

export type PresentedZone = ZoneControlPresentation & {
  /** It may be open or closed, and can be closed. */
  uncertain: boolean
}

/** What can be done with one zone of a controller now; null for a site that it doesn't have. */
export function presentZone(device: TidroDevice, siteNumber: number): PresentedZone | null {
  const { sites, snapshot, connected, canEdit, busyZones, now } = device
  const site = sites.find(({ number }) => number === siteNumber)
  if (!site) return null
  const runtime = snapshot?.runtime ?? null
  const uncertain = zoneIsUncertain(snapshot, siteNumber)
  const zone = buildZoneControlPresentation({
    site,
    runtime: runtime && {
      ...runtime,
      openSiteMask: uncertain ? withSite(runtime.openSiteMask, siteNumber, true) : runtime.openSiteMask,
    },
    settings: snapshot?.settings ?? null,
    anyZoneOpen: anyZoneIsOpen(snapshot),
    ready: connected,
    canControl: canEdit,
    busy: busyZones.has(siteNumber),
    now,
  })
  if (!zone.master || zone.open || !anyZoneIsOpen(snapshot)) return { ...zone, uncertain }
  // The master valve follows the others, also before it tells so.
  return { ...zone, open: true, uncertain: runtime?.openSiteMask === 0 }
}

/** Water runs, may run, or is about to. */
export const isAnyWaterOn = ({ snapshot, openingZones }: Pick<TidroDevice, 'snapshot' | 'openingZones'>) =>
  anyZoneIsOpen(snapshot) || openingZones.size > 0

/** Whoever sees water can stop it, whatever else is under way. */
export const canStopWater = (device: TidroDevice): boolean =>
  device.connected && device.canEdit && isAnyWaterOn(device)
