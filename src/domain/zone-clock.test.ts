/*
 * Checks clockInZone on a phone that insists on 12 hours, around midnight and noon.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { clockInZone } from './zone-clock'

afterEach(() => vi.restoreAllMocks())

test.each(['00:30', '11:59', '12:00', '23:59'])(
  'an iPhone set to 12 hours tells the time in the garden at %s',
  (time) => {
    // Kept before the spy takes its place; calling Intl.DateTimeFormat inside the mock would call
    // the mock again.
    const DateTimeFormat = Intl.DateTimeFormat
    vi.spyOn(Intl, 'DateTimeFormat').mockImplementation(function format(locales, options) {
      return new DateTimeFormat(locales, { ...options, hourCycle: 'h12' })
    } as typeof DateTimeFormat)
    const clock = clockInZone('Asia/Shanghai', new Date(`2026-01-15T${time}:00+08:00`))
    expect(clock?.toISOString()).toBe(`2026-01-15T${time}:00.000Z`)
  },
)
