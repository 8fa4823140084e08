import type { TidroDevice } from '../device'
import { anyZoneIsOpen, buildZoneControlPresentation, type ZoneControlPresentation } from '../rules'

/** What can be done with one zone of a controller now; null for a site that it doesn't have. */
export function presentZone(device: TidroDevice, siteNumber: number): ZoneControlPresentation | null {
  const { sites, snapshot, connected, canEdit, busyZones, now } = device
  const site = sites.find(({ number }) => number === siteNumber)
  if (!site) return null
  const runtime = snapshot?.runtime ?? null
  return buildZoneControlPresentation({
    site,
    runtime,
    settings: snapshot?.settings ?? null,
    anyZoneOpen: anyZoneIsOpen(snapshot),
    ready: connected,
    canControl: canEdit,
    busy: busyZones.has(siteNumber),
    now,
  })
}
