/*
 * Compares the offset in seconds with zones on both sides of UTC, in winter and summer, and checks
 * that unusable zones or times throw instead.
 */
import { expect, test } from 'vitest'
import { yardUtcOffsetSeconds } from './yard-utc-offset'

const hour = 3600

// The first two instants lie a millisecond apart, on either side of midnight in Shanghai.
test.each([
  ['Asia/Shanghai', '2026-01-15T15:59:59.999Z', 8 * hour],
  ['Asia/Shanghai', '2026-01-15T16:00:00Z', 8 * hour],
  ['America/New_York', '2026-01-15T12:00:00Z', -5 * hour],
  ['America/New_York', '2026-07-15T12:00:00Z', -4 * hour],
  ['Asia/Kolkata', '2026-12-31T23:00:00Z', 5.5 * hour],
  ['Pacific/Kiritimati', '2026-01-15T12:00:00Z', 14 * hour],
  ['Etc/GMT+12', '2026-01-15T12:00:00Z', -12 * hour],
])('%s at %s', (timeZone, instant, offsetSeconds) => {
  expect(yardUtcOffsetSeconds(timeZone, new Date(instant))).toBe(offsetSeconds)
})

test.each([
  ['', 0],
  ['  ', 0],
  ['Garden/Shed', 0],
  ['Asia/Shanghai', Number.NaN],
])('%j at %d has none', (timeZone, instant) => {
  expect(() => yardUtcOffsetSeconds(timeZone, new Date(instant))).toThrow('light_timezone_invalid')
})
