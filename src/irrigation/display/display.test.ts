/*
 * Pins down what the display helpers return for fixed inputs: clock texts, bar levels, site lists,
 * a drawing path and wheel places. The tests share no state and can run in any order. Missing,
 * negative and NaN values stand beside ordinary ones, since the helpers answer those with a
 * fallback instead of throwing.
 */
import { expect, test } from 'vitest'
import { createDefaultSettingsSnapshot } from '../model/settings'
import { formatClock, formatClockDuration, formatEcSetting } from './clock'
import { visibleSites } from './sites'
import { batteryLevelFromDecivolts, signalLevelFromRssi } from './status-bars'
import { buildValveWaterWavePath } from './water-wave'
import { clampWheelIndex } from './wheels'

test('writes times and durations', () => {
  // Hours run on past 24. The arrow function keeps the index of map from arriving as the second
  // argument, which switches the seconds on.
  expect([61, 25 * 3600].map((seconds) => formatClock(seconds))).toEqual(['00:01', '25:00'])
  expect(formatClock(61, true)).toBe('00:01:01')
  expect([3_661.9, -1, Number.NaN].map(formatClockDuration)).toEqual(['01:01:01', '00:00:00', '00:00:00'])
  expect(formatEcSetting(90, 45)).toBe('01:30/00:45')
  expect(formatEcSetting(Number.NaN, -3)).toBe('00:00/00:00')
})

test('battery bars', () => {
  // Subtracting 80 leaves 75 to 80 without a bar: 85 gives 5, and 120 stops at 10.
  const levels = [null, 74, 75, 80, 81, 85, 89, 90, 120].map((volts) =>
    batteryLevelFromDecivolts(volts, true),
  )
  expect(levels).toEqual([0, 'low', 0, 0, 1, 5, 9, 10, 10])
  expect(batteryLevelFromDecivolts(74, false)).toBe(0)
})

test('signal bars', () => {
  // Neighbouring values stand on both sides of each limit: -50 still has five bars, -51 has four.
  const levels = [0, -50, -51, -70, -71, -80, -81, -90, -91, -127, null].map((rssi) =>
    signalLevelFromRssi(rssi, true),
  )
  expect(levels).toEqual([5, 5, 4, 4, 3, 3, 2, 2, 1, 1, 1])
  expect(signalLevelFromRssi(-40, false)).toBe('offline')
})

test('hides a master valve, and disabled sites where asked to', () => {
  const site = (number: number, disabled: boolean) => ({
    number,
    name: `Site ${number}`,
    photoPath: null,
    disabled,
    selected: false,
    manualDurationSeconds: 300,
    isOpen: false,
    remainingSeconds: 0,
    totalSeconds: 0,
  })
  const sites = [site(1, false), site(2, true), site(3, false)]
  // Mode 2 makes site 1 the master valve, so it goes even when disabled sites are shown.
  const masterSettings = { ...createDefaultSettingsSnapshot(4), site1Mode: 2 as const }
  const numbers = (...args: Parameters<typeof visibleSites>) =>
    visibleSites(...args).map(({ number }) => number)
  expect(numbers(sites, null, false)).toEqual([1, 3])
  expect(numbers(sites, masterSettings, true)).toEqual([2, 3])
})

test('draws the water', () => {
  // A negative width becomes 0, which leaves the single point x = 0: 28 - 9 + 3 = 22.
  expect(buildValveWaterWavePath({ width: -3, height: 28, moveYOffset: 9, phase: 0.3 })).toBe(
    'M 0 23 L 0 22 L 0 28 L 0 28 Z',
  )
  // A quarter of a wave is 12.5 wide, a half 25.
  const points = buildValveWaterWavePath({ width: 25.9, height: 28, moveYOffset: 28, phase: 1 }).split(' L ')
  // One start, the points 0 to 25, and two bottom corners.
  expect(points).toHaveLength(1 + 26 + 2)
  expect([points[0], points[1], points[2], points[26], points[27]]).toEqual([
    'M 0 4',
    '0 3',
    '1 2.976',
    '25 -3',
    '25 28',
  ])
})

test('a wheel stands at one of its values', () => {
  expect([2.6, 1.4, -1, Number.NaN].map((index) => clampWheelIndex(index, 3))).toEqual([2, 1, 0, 0])
  expect(clampWheelIndex(2, 0)).toBe(0)
})
