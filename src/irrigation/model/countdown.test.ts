/*
 * Checks how reports become countdowns, with moments given as plain numbers, so that no test waits
 * or reads the clock. Most cases start from one base snapshot and change a few fields of it.
 */
import { describe, expect, test } from 'vitest'
import {
  applyRuntimeToSites,
  remainingAt,
  stabilizeRuntimeSnapshot,
  suppressUninitializedOpenSites,
} from './countdown'
import type { TidroRuntimeSnapshot } from './runtime'

const ten = Date.UTC(2024, 5, 3, 10)

/**
 * Site 1 is open with 300 of its 600 s left, and site 2 is closed.
 */
const runtime = (changes: Partial<TidroRuntimeSnapshot> = {}): TidroRuntimeSnapshot => ({
  batteryDecivolts: 85,
  soilMoistureLevel: null,
  wiredRainWet: null,
  openSiteMask: 1,
  remainingSeconds: [300, 0],
  totalSeconds: [600, 0],
  capturedAt: ten,
  ...changes,
})

// Only whole elapsed seconds count, so 1.9 s takes off 1. A clock that went back takes off
// nothing.
test.each([
  { remaining: 30, elapsedMs: 45_000, left: 0 },
  { remaining: 30, elapsedMs: 1_900, left: 29 },
  { remaining: 30, elapsedMs: -5_000, left: 30 },
])('$remaining s are $left s after $elapsedMs ms', ({ remaining, elapsedMs, left }) => {
  expect(remainingAt(remaining, ten, ten + elapsedMs)).toBe(left)
})

// A capture time of 0 counts as not set, just like null.
test('without a time of capture nothing is subtracted', () => {
  expect(remainingAt(30, null, ten)).toBe(30)
  expect(remainingAt(30, 0, ten)).toBe(30)
})

describe('a report ten seconds later', () => {
  const later = ten + 10_000
  // By now the old countdown stands at 300 - 10 = 290. A report of 295 is late, so the old base of
  // 300 at the old moment stays; 280 is lower and becomes the new base. When the open sites
  // differ, the lower of 295 and 290 is taken, but with the new capture time. A total of 0 is
  // filled from the last snapshot only while the site is open.
  test.each([
    {
      about: 'that lags behind leaves the countdown alone',
      reported: { remainingSeconds: [295, 0], totalSeconds: [0, 0], batteryDecivolts: 84 },
      kept: { remainingSeconds: [300, 0], totalSeconds: [600, 0], batteryDecivolts: 84, capturedAt: ten },
    },
    {
      about: 'that is ahead lowers it',
      reported: { remainingSeconds: [280, 0] },
      kept: { remainingSeconds: [280, 0], capturedAt: later },
    },
    {
      about: 'that opens another site starts from now',
      reported: { openSiteMask: 3, remainingSeconds: [295, 60], totalSeconds: [600, 60] },
      kept: { remainingSeconds: [290, 60], totalSeconds: [600, 60], capturedAt: later },
    },
    {
      about: 'that closes the site ends it',
      reported: { openSiteMask: 0, remainingSeconds: [295, 0], totalSeconds: [0, 0] },
      kept: { remainingSeconds: [0, 0], totalSeconds: [0, 0], capturedAt: later },
    },
  ])('$about', ({ reported, kept }) => {
    const report = runtime({ ...reported, capturedAt: later })
    // Fields that a case doesn't list under "kept" must come from the report.
    expect(stabilizeRuntimeSnapshot(runtime(), report)).toEqual({ ...report, ...kept })
  })
})

test('the first report stands as it is', () => {
  const report = runtime()
  expect(stabilizeRuntimeSnapshot(null, report)).toBe(report)
})

test('sites take what the snapshot tells of them', () => {
  const site = {
    number: 2,
    name: 'Roses',
    photoPath: null,
    disabled: false,
    selected: false,
    manualDurationSeconds: 300,
    isOpen: false,
    remainingSeconds: 0,
    totalSeconds: 0,
  }
  const sites = [site, { ...site, number: 3 }]
  // Mask 6 is binary 110, so sites 2 and 3 are open. Site 3 would be the third entry of lists with
  // two, so its times fall back to 0.
  const applied = applyRuntimeToSites(
    sites,
    runtime({ openSiteMask: 6, remainingSeconds: [0, 40], totalSeconds: [0, 60] }),
  )
  expect(applied).toEqual([
    { ...site, isOpen: true, remainingSeconds: 40, totalSeconds: 60 },
    { ...site, number: 3, isOpen: true },
  ])
  expect(applyRuntimeToSites(sites, null)).toBe(sites)
})

test('drops open sites that nothing started', () => {
  // Four sites are reported open but only three have a remaining time, so site 4 is dropped in
  // each case below, even where it was open before.
  const report = runtime({ openSiteMask: 0b1111, remainingSeconds: [0, 20, 0] })
  const openSites = (previous: TidroRuntimeSnapshot | null, countsAsStarted: boolean) =>
    suppressUninitializedOpenSites(previous, report, countsAsStarted).openSiteMask
  expect(openSites(null, false)).toBe(0)
  expect(openSites(null, true)).toBe(0b010)
  expect(openSites(runtime({ openSiteMask: 0b1101 }), false)).toBe(0b101)

  const started = runtime()
  // An unchanged mask gives back the very same object, not a copy.
  expect(suppressUninitializedOpenSites(started, started, false)).toBe(started)
})
