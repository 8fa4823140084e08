/*
 * Checks the rules behind the settings pages without drawing them: how wheel positions turn into
 * values and back, what a season adjustment does to the programs, and when a battery is due. The
 * functions get fixed settings and, where time matters, a fixed day, so the results don't depend
 * on when the tests run. Most expectations are wheel indices, which start at 0 and often differ
 * from the value they stand for.
 */
import { describe, expect, test } from 'vitest'
import { initI18nForTests } from '../../../i18n'
import {
  createDefaultSettingsSnapshot,
  DEVICE_CAPABILITIES,
  type TidroSessionSnapshot,
  type TidroSettingsSnapshot,
} from '../../../irrigation'
import { wateringProgram } from '../../../irrigation/model/programs/program.fixture'
import { batterySettings } from './battery-settings'
import { type DeviceSetting, seasonMode, seasonValues, settingText, wheelSettings } from './device-settings'
import { seasonEffect } from './season-effect'

// Awaited before anything else because the expected texts are English, and wheelSettings is
// already called while this module loads.
await initI18nForTests('en')

/**
 * ecCloseSeconds has a value here but is missing from confirmedFields, which is what the tests of
 * unconfirmed settings build on.
 */
const settings: TidroSettingsSnapshot = {
  ...createDefaultSettingsSnapshot(4),
  ...{ site1Mode: 2, soilSensorThreshold: 30, ecOpenSeconds: 90, ecCloseSeconds: 45 },
  seasonAdjustmentMonths: [10, -20, ...Array(10).fill(0)],
  confirmedFields: ['site1Mode', 'soilSensorThreshold', 'ecOpenSeconds', 'seasonAdjustmentMode'],
}
const { site1Mode, rainSensor, soilThreshold, ecTiming } = wheelSettings() as Record<string, DeviceSetting>

/** What the wheels offer first, and what choosing it writes. */
const places = (setting?: DeviceSetting) =>
  setting?.columns(settings).map(({ selectedIndex }) => selectedIndex)
const written = (setting: DeviceSetting | undefined, ...indices: number[]) =>
  setting?.change(indices, settings)

describe('a setting of the controller', () => {
  test('shows only what the controller has confirmed', () => {
    const texts = [site1Mode, rainSensor, soilThreshold, ecTiming].map(
      (setting) => setting && settingText(settings, setting),
    )
    // ecTiming covers two fields, of which only the opening time is confirmed. One unconfirmed
    // field is enough to show the whole setting as not reported.
    expect(texts).toEqual(['Master valve', 'Not reported', '30%', 'Not reported'])
    expect(settingText(null, seasonMode())).toBe('Not reported')
  })

  test('is written as its wheels say, by itself', () => {
    // The order of the wheel is not that of the values: mode 2 stands at index 0 and mode 1 at
    // index 1.
    expect(places(site1Mode)).toEqual([0])
    expect(written(site1Mode, 1)).toEqual({ site1Mode: 1 })
    expect(written(rainSensor, 0)).toEqual({ wiredRainSensorEnabled: true })
    // The wheel begins at -1, so the index is the value plus one: 30 stands at 31, index 0 writes
    // -1 and index 1 writes 0.
    expect(places(soilThreshold)).toEqual([31])
    expect(written(soilThreshold, 0)).toEqual({ soilSensorThreshold: -1 })
    expect(written(soilThreshold, 1)).toEqual({ soilSensorThreshold: 0 })
  })

  test('refuses cycles that are too short', () => {
    // Four wheels hold two times as minutes and seconds: 90 seconds are 1 and 30, and 45 seconds
    // are 0 and 45.
    expect(places(ecTiming)).toEqual([1, 30, 0, 45])
    // The opening time of 0 min 4 s falls just below the limit, so a text comes back instead of
    // fields. The next line takes the lowest opening time, 5 seconds, with 59 × 60 + 59 = 3599
    // seconds for closing.
    expect(written(ecTiming, 0, 4, 10, 0)).toContain('between 5 seconds')
    expect(written(ecTiming, 0, 5, 59, 59)).toEqual({ ecOpenSeconds: 5, ecCloseSeconds: 3599 })
  })

  test('a month changes alone, and the page follows the mode', () => {
    const byMonth: TidroSettingsSnapshot = { ...settings, seasonAdjustmentMode: 1 }
    const months = seasonValues(byMonth)
    expect(months).toHaveLength(12)
    // The percentage is the index minus 99, so index 0 gives -99. All twelve months are written
    // together, with the other eleven as they were.
    expect(months[2]?.change([0], byMonth)).toEqual({
      seasonAdjustmentMonths: [10, -20, -99, ...Array(9).fill(0)],
    })
    // Here the mode is not by month, so the first value is the common one: 199 - 99 = 100.
    expect(seasonValues(settings)[0]?.change([199], settings)).toEqual({ seasonAdjustmentAll: 100 })
    expect(seasonValues({ ...settings, confirmedFields: [] })).toEqual([])
  })
})

describe('the season adjustment', () => {
  // Starts at 06:00 and 06:25, and waters site 2 for 20 minutes.
  const confirmedProgram = (seasonalAdjustmentEnabled: boolean) =>
    wateringProgram({
      ...{ startTimesSeconds: [21_600, 23_100], siteDurationsSeconds: { 2: 1_200 }, lastDownloadedAt: 1 },
      parameters: { seasonalAdjustmentEnabled },
    })
  const now = new Date('2024-03-04T12:00').getTime()
  // Months count from 0, so 6 is July.
  const inJuly = (percent: number) => Array.from({ length: 12 }, (_, month) => (month === 6 ? percent : 0))

  test.each([
    { does: 'nothing without a program', programs: [], effect: 'none' },
    { does: 'nothing to one that ignores it', programs: [confirmedProgram(false)], effect: 'none' },
    { does: 'adjusts one', programs: [confirmedProgram(true)], july: 20, effect: 'adjusts' },
    { does: 'skips a start in July', programs: [confirmedProgram(true)], july: 60, effect: 'skips' },
  ])('$does', ({ programs, july = 60, effect }) => {
    const seasonal = { seasonAdjustmentMode: 1, seasonAdjustmentMonths: inJuly(july) } as const
    const snapshot = { settings: { ...settings, ...seasonal } } as TidroSessionSnapshot
    const device = { confirmedPrograms: programs, snapshot, capabilities: DEVICE_CAPABILITIES.RQ164TN }
    // With 60 percent added, 20 minutes become 32: the run from 06:00 lasts until 06:32 and covers
    // the start at 06:25, the one reported here. With 20 percent it takes 24 minutes and ends at
    // 06:24, just in time. The date given is the day after now, although the adjustment belongs to
    // July.
    const startsAt = new Date('2024-03-05T06:25').getTime()
    expect(seasonEffect(device, now)).toMatchObject(effect === 'skips' ? { effect, startsAt } : { effect })
  })
})

describe('the battery', () => {
  const wheels = (lifeMonths: number | null, replacedOn: string | null) => {
    // The second argument is the day taken as today, which the due dates and the date wheels below
    // are measured against.
    const [cycle, date] = batterySettings({ lifeMonths, replacedOn }, '2024-06-15')
    if (!cycle || !date) throw new Error('settings_missing')
    return { cycle, date }
  }

  test('without a life has no date either; any other life keeps it', () => {
    const { cycle } = wheels(12, '2024-01-31')
    // The index of the life wheel is the number of months, and 0 means no life at all, which also
    // clears the date.
    expect(cycle.change([0])).toEqual({ lifeMonths: null, replacedOn: null })
    expect(cycle.change([60])).toEqual({ lifeMonths: 60, replacedOn: '2024-01-31' })
  })

  // Seen from June 15, 2024 with a life of 12 months. July 16 is 31 days away and merely
  // announced, July 15 is 30 days away and already asks for a new battery, and the due day itself
  // counts as overdue.
  test.each([
    { replacedOn: '2023-07-16', says: 'Next due Jul 16, 2024' },
    { replacedOn: '2023-07-15', says: 'Replace the battery by Jul 15, 2024' },
    { replacedOn: '2023-06-15', says: 'Replace the battery: it was due on Jun 15, 2024' },
    { replacedOn: null, says: undefined },
  ])('replaced on $replacedOn, it is "$says" a year later', ({ replacedOn, says }) => {
    expect(wheels(12, replacedOn).date.note?.text).toBe(says)
  })

  test('was replaced on a real day that has come', () => {
    const { date } = wheels(12, null)
    // Without a stored date the wheels start at today: year 24 after 2000, month 5 counted from 0,
    // and day 14 counted from 0, hence June 15, 2024.
    expect(date.columns.map(({ selectedIndex }) => selectedIndex)).toEqual([24, 5, 14])
    // The wheels can be set to February 31. The day is then brought back to the last of that
    // month, the 29th in a leap year.
    expect(date.change([24, 1, 30])).toEqual({ lifeMonths: 12, replacedOn: '2024-02-29' })
    expect(date.change([24, 5, 14])).toEqual({ lifeMonths: 12, replacedOn: '2024-06-15' })
    // Index 15 is June 16, one day after today, while index 14 on the line before is still
    // accepted.
    expect(date.change([24, 5, 15])).toContain('cannot be in the future')
  })
})
