// A controller reports its remaining times now and then, late and in whole seconds. Here they become
// countdowns that run steadily.

import type { TidroRuntimeSnapshot } from './runtime'
import type { TidroSite } from './site'
import { hasSite, withSite } from './site-mask'

/** What is left of a remaining time that was true at `capturedAt`. */
export function remainingAt(remainingSeconds: number, capturedAt: number | null, now: number): number {
  if (!capturedAt) return remainingSeconds
  const elapsedSeconds = Math.max(0, Math.floor((now - capturedAt) / 1000))
  return Math.max(0, remainingSeconds - elapsedSeconds)
}

/** What is left of each site's run by then. */
export const remainingSecondsAt = (runtime: TidroRuntimeSnapshot | null, now: number): number[] =>
  runtime?.remainingSeconds.map((seconds) => remainingAt(seconds, runtime.capturedAt, now)) ?? []

/** Joins a new report with the last one, so that no countdown jumps up while the same sites stay open. */
export function stabilizeRuntimeSnapshot(
  previous: TidroRuntimeSnapshot | null,
  reported: TidroRuntimeSnapshot,
): TidroRuntimeSnapshot {
  if (!previous) return reported

  let hasLowered = false
  const remainingSeconds = reported.remainingSeconds.map((remaining, index) => {
    if (!isOpen(reported, index)) return 0
    if (!isOpen(previous, index)) return remaining
    const expected = remainingAt(
      previous.remainingSeconds[index] ?? 0,
      previous.capturedAt,
      reported.capturedAt,
    )
    if (remaining < expected) hasLowered = true
    return Math.min(remaining, expected)
  })
  const totalSeconds = reported.totalSeconds.map((total, index) =>
    total <= 0 && isOpen(reported, index) ? (previous.totalSeconds[index] ?? 0) : total,
  )

  const hasSameSites = reported.openSiteMask > 0 && reported.openSiteMask === previous.openSiteMask
  if (hasSameSites && !hasLowered) {
    // Going on from the old base keeps the fractions of a second.
    const { remainingSeconds, capturedAt } = previous
    return { ...reported, remainingSeconds, totalSeconds, capturedAt }
  }
  return { ...reported, remainingSeconds, totalSeconds }
}

export function applyRuntimeToSites(sites: TidroSite[], runtime: TidroRuntimeSnapshot | null): TidroSite[] {
  if (!runtime) return sites
  return sites.map((site) => ({
    ...site,
    isOpen: hasSite(runtime.openSiteMask, site.number),
    remainingSeconds: runtime.remainingSeconds[site.number - 1] ?? 0,
    totalSeconds: runtime.totalSeconds[site.number - 1] ?? 0,
  }))
}

/** Drops sites that are reported open although nothing started them. */
export function suppressUninitializedOpenSites(
  previous: TidroRuntimeSnapshot | null,
  reported: TidroRuntimeSnapshot,
  remainingTimeCountsAsStarted: boolean,
): TidroRuntimeSnapshot {
  const openSiteMask = reported.remainingSeconds.reduce((mask, remaining, index) => {
    const wasStarted =
      (previous !== null && isOpen(previous, index)) || (remainingTimeCountsAsStarted && remaining > 0)
    return withSite(mask, index + 1, wasStarted && isOpen(reported, index))
  }, 0)
  return openSiteMask === reported.openSiteMask ? reported : { ...reported, openSiteMask }
}

const isOpen = (runtime: TidroRuntimeSnapshot, index: number) => hasSite(runtime.openSiteMask, index + 1)
