// What can be done with each zone now. A zone is what one valve waters; site 1 may be the master valve, which follows
// all others and is never switched by hand.

import {
  hasSite,
  remainingSecondsAt,
  type TidroRuntimeSnapshot,
  type TidroSessionSnapshot,
  type TidroSettingsSnapshot,
  type TidroSite,
} from '../../../irrigation'
import { trueNow } from '../../../platform/clock'

export type ZoneControlPresentation = {
  /** Site 1, working as the master valve. */
  master: boolean
  open: boolean
  /** Of the run under way. */
  remainingSeconds: number
  /** Of the run under way; 0 when the controller doesn't tell. */
  totalSeconds: number
  /** From 0 to 1. */
  elapsedProgress: number
  selectable: boolean
  canOpen: boolean
  canClose: boolean
  canEditDuration: boolean
}

type ZoneControlOptions = {
  site: TidroSite
  runtime: TidroRuntimeSnapshot | null
  settings: TidroSettingsSnapshot | null
  anyZoneOpen: boolean
  ready: boolean
  canControl: boolean
  busy: boolean
  now?: number
}

export const runtimeZoneIsOpen = (runtime: TidroRuntimeSnapshot | null, siteNumber: number): boolean =>
  runtime !== null && hasSite(runtime.openSiteMask, siteNumber)

type ValveStates = Pick<TidroSessionSnapshot, 'runtime' | 'uncertainSiteMask'>

/** Nobody knows whether the zone is open: the controller's answer was lost. */
export const zoneIsUncertain = (snapshot: ValveStates | null, siteNumber: number): boolean =>
  snapshot !== null && hasSite(snapshot.uncertainSiteMask, siteNumber)

export const anyZoneIsUncertain = (snapshot: ValveStates | null): boolean =>
  snapshot !== null && snapshot.uncertainSiteMask !== 0

/** Water runs somewhere, or may. */
export const anyZoneIsOpen = (snapshot: ValveStates | null): boolean =>
  (snapshot?.runtime?.openSiteMask ?? 0) !== 0 || anyZoneIsUncertain(snapshot)

export const remainingSecondsForZone = (
  runtime: TidroRuntimeSnapshot | null,
  siteNumber: number,
  now = trueNow(),
): number =>
  runtimeZoneIsOpen(runtime, siteNumber) ? (remainingSecondsAt(runtime, now)[siteNumber - 1] ?? 0) : 0

/** How many runs should have ended a while ago, although the controller hasn't told. */
export function overdueRuns(runtime: TidroRuntimeSnapshot | null, now: number): number {
  const remaining = remainingSecondsAt(runtime, now - longestDelayMs)
  return remaining.filter(
    (seconds, index) =>
      seconds === 0 && runtimeZoneIsOpen(runtime, index + 1) && runtime?.totalSeconds[index],
  ).length
}

export const allRunsAreOverdue = (runtime: TidroRuntimeSnapshot | null, now: number): boolean =>
  overdueRuns(runtime, now) > 0 && remainingSecondsAt(runtime, now).every((seconds) => seconds === 0)

const longestDelayMs = 3_000

/** Sites that water by themselves: neither switched off nor the master valve. */
export const selectableControlSites = (
  sites: readonly TidroSite[],
  settings: TidroSettingsSnapshot | null,
): TidroSite[] => sites.filter((site) => !site.disabled && !isMasterValve(site, settings))

/** Why the programs leave a site out; null for one that they water. */
export function reasonForRest(
  { disabled }: Pick<TidroSite, 'disabled'>,
  settings: TidroSettingsSnapshot | null,
): 'disabled' | 'paused' | null {
  if (disabled) return 'disabled'
  return settings?.standby ? 'paused' : null
}

export function buildZoneControlPresentation(options: ZoneControlOptions): ZoneControlPresentation {
  const { site, runtime, settings, anyZoneOpen, ready, canControl, busy, now } = options
  const master = isMasterValve(site, settings)
  const open = runtimeZoneIsOpen(runtime, site.number)
  const remainingSeconds = remainingSecondsForZone(runtime, site.number, now)
  const totalSeconds = open ? Math.max(0, Math.floor(runtime?.totalSeconds[site.number - 1] ?? 0)) : 0
  const isControllable = ready && canControl && !busy && !site.disabled && !master
  // While water runs anywhere, the only thing to do is to stop it.
  const isAtRest = isControllable && !anyZoneOpen

  return {
    master,
    open,
    remainingSeconds,
    totalSeconds,
    elapsedProgress:
      totalSeconds > 0 ? Math.min(1, Math.max(0, (totalSeconds - remainingSeconds) / totalSeconds)) : 0,
    selectable: isAtRest,
    canOpen: isAtRest && !open,
    canClose: isControllable && open,
    canEditDuration: isAtRest && !open,
  }
}

export const isMasterValve = (site: TidroSite, settings: TidroSettingsSnapshot | null) =>
  site.number === 1 && settings?.site1Mode === 2
