/*
 * Checks the rules behind the irrigation screens through their shared index: zones, header,
 * connection texts, model fallback, durations and records. One runtime report and one settings
 * snapshot serve as a common base, and the small present helpers lay a case's differences over it.
 * The clock is passed in as a number, so countdowns don't depend on when the tests run. Texts are
 * compared in English, which is why the language is loaded before the cases.
 */
import { describe, expect, test } from 'vitest'
import { initI18nForTests } from '../../../i18n'
import {
  createDefaultSettingsSnapshot,
  DEVICE_CAPABILITIES,
  type TidroRuntimeSnapshot,
  type TidroSite,
} from '../../../irrigation'
import {
  badgeStateOf,
  buildTidroHeaderPresentation,
  buildZoneControlPresentation,
  connectionPresentation,
  formatDuration,
  groupRecordsByDate,
  modeDescription,
  recordModes,
  resultDescription,
  selectableControlSites,
  tidroCapabilities,
  tidroConnectionState,
} from '.'

// Must finish before the tests run, since they compare translated texts.
await initI18nForTests('en')

const capturedAt = 1_000_000
/**
 * Only site 2 is open. Site 1 has 9 seconds in both lists although it is closed, which lets a test
 * show that a closed zone's seconds are ignored.
 */
const runtime: TidroRuntimeSnapshot = {
  ...{ batteryDecivolts: 87, soilMoistureLevel: 34, wiredRainWet: false },
  ...{ openSiteMask: 0b0010, remainingSeconds: [9, 60, 0, 0], totalSeconds: [9, 100, 0, 0], capturedAt },
}
/**
 * The sensor is on and the limit is set, as the rain and soil labels would otherwise be null in
 * the header tests.
 */
const settings = {
  ...createDefaultSettingsSnapshot(4),
  wiredRainSensorEnabled: true,
  soilSensorThreshold: 20,
}
const site = (number: number, more: Partial<TidroSite> = {}): TidroSite => ({
  ...{ number, name: `Zone ${number}`, photoPath: null, disabled: false, selected: false },
  ...{ manualDurationSeconds: 300, isOpen: false, remainingSeconds: 0, totalSeconds: 0 },
  ...more,
})

describe('a zone', () => {
  // The clock stands 10.9 seconds after the report. Only whole seconds are taken off, so site 2
  // goes from 60 to 50.
  const present = (number: number, more: object = {}) =>
    buildZoneControlPresentation({
      ...{ site: site(number), runtime, settings, anyZoneOpen: true, ready: true, canControl: true },
      ...{ busy: false, now: capturedAt + 10_900 },
      ...more,
    })
  // Both parts are needed: the mask closes the zone itself, while anyZoneOpen is taken as given
  // and not worked out from the mask.
  const atRest = { runtime: { ...runtime, openSiteMask: 0 }, anyZoneOpen: false }
  // The base for the cases below; each spreads it and then overrides what its zone may do after
  // all.
  const nothing = { selectable: false, canOpen: false, canClose: false, canEditDuration: false }

  test.each([
    { what: 'that runs can only be closed', zone: present(2), allowed: { ...nothing, canClose: true } },
    { what: 'beside one that runs can do nothing', zone: present(3), allowed: nothing },
    {
      what: 'at rest can be opened',
      zone: present(3, atRest),
      allowed: { selectable: true, canOpen: true, canClose: false, canEditDuration: true },
    },
    {
      what: 'that is the master valve is left alone',
      zone: present(1, { ...atRest, settings: { ...settings, site1Mode: 2 } }),
      allowed: { ...nothing, master: true },
    },
    { what: 'is left alone by guests', zone: present(2, { canControl: false }), allowed: nothing },
    { what: 'with a command under way waits', zone: present(2, { busy: true }), allowed: nothing },
  ])('$what', ({ zone, allowed }) => expect(zone).toMatchObject(allowed))

  // 50 of 100 seconds left makes a progress of 0.5. At 500 seconds after the report the run is
  // long past its end, so the rest stays at 0 and the progress at 1.
  test('counts down from what was reported, and never below nothing', () => {
    expect(present(2)).toMatchObject({ remainingSeconds: 50, totalSeconds: 100, elapsedProgress: 0.5 })
    expect(present(2, { now: capturedAt + 500_000 })).toMatchObject({
      remainingSeconds: 0,
      elapsedProgress: 1,
    })
    expect(present(1)).toMatchObject({ open: false, remainingSeconds: 0, totalSeconds: 0 })
  })
})

// Site 2 drops out in both cases because it is disabled. Site 1 drops out only in mode 2, which
// makes it the master valve.
test('neither the master valve nor a site that is switched off can be selected', () => {
  const sites = [site(1), site(2, { disabled: true }), site(3)]
  const numbers = (site1Mode: 1 | 2) =>
    selectableControlSites(sites, { ...settings, site1Mode }).map(({ number }) => number)
  expect([numbers(1), numbers(2)]).toEqual([[1, 3], [3]])
})

describe('the header', () => {
  const present = (more: object = {}) =>
    buildTidroHeaderPresentation({
      ...{ runtime, rssi: -60, connected: true, settings, capabilities: DEVICE_CAPABILITIES.RQ164TN },
      ...more,
    })

  test('tells what the controller reports', () => {
    expect(present()).toMatchObject({
      batteryAccessibilityLabel: 'Battery 8.7 V',
      signalAccessibilityLabel: 'Signal -60 dBm',
      ...{ rainLabel: 'Rain OK', soilLabel: 'Soil 34%', runningLabel: '1 zone running' },
    })
  })

  // The full runtime and a strength of -60 are still passed in, so this shows that they are
  // ignored and not merely absent.
  test('knows nothing without the link', () => {
    expect(present({ connected: false })).toMatchObject({
      ...{ batteryLevel: 0, batteryAccessibilityLabel: 'Battery unknown' },
      ...{ signalLevel: 'offline', signalAccessibilityLabel: 'Signal offline' },
      ...{ rainLabel: null, soilLabel: null, runningLabel: 'Status not synced' },
    })
  })

  // A pause hides both sensor labels even though their values are there. The second case takes
  // away the soil limit and, at the same time, uses -127 as a strength that wasn't measured.
  test('leaves out sensors that do nothing now', () => {
    const paused = present({ settings: { ...settings, standby: true } })
    expect(paused).toMatchObject({ standby: true, rainLabel: null, soilLabel: null })
    const unlimited = present({ settings: { ...settings, soilSensorThreshold: -1 }, rssi: -127 })
    expect(unlimited).toMatchObject({ soilLabel: null, signalAccessibilityLabel: 'Signal unknown' })
  })
})

// State and label are checked side by side because they treat the link differently: no session at
// all leaves the state null, yet the label falls back to that of 'idle'. The const assertion keeps
// the names as literal types, which the functions' parameters require.
test.each([
  { session: 'ready', shared: 'reconnecting', badge: 'reconnecting', label: 'Bluetooth changing' },
  { session: 'ready', shared: 'error', badge: 'error', label: 'Bluetooth error' },
  { session: 'identifying', shared: null, badge: 'initializing', label: 'Reading identity' },
  { session: 'idle', shared: null, badge: 'disconnected', label: 'Bluetooth disconnected' },
  { session: null, shared: null, badge: null, label: 'Bluetooth disconnected' },
] as const)(
  'a session "$session" over a link "$shared" reads "$label"',
  ({ session, shared, badge, label }) => {
    expect(tidroConnectionState(session, shared)).toBe(badge)
    expect(connectionPresentation(session, shared).label).toBe(label)
  },
)

// A link that is 'ready' is passed over in favour of the session, so a controller still
// authenticating isn't shown as ready. Any other link state wins over the session.
test('the badge waits for the controller behind its link', () => {
  expect(badgeStateOf('authenticating', 'ready')).toBe('authenticating')
  expect(badgeStateOf('disconnected', 'ready')).toBe('disconnected')
  expect(badgeStateOf('ready', 'reconnecting')).toBe('reconnecting')
  expect(badgeStateOf('ready', 'ready')).toBe('ready')
})

// A known model keeps its own row although the channel count of 1 contradicts it. For the unknown
// ones, 2 finds the row with two channels, and 3 finds none and ends at the one with four.
test('an unknown model counts as the known one with as many channels, or with four', () => {
  const modelOf = (model: string, channelCount: unknown) =>
    tidroCapabilities({ model, capabilities: { channelCount } }).model
  expect([modelOf('RQ168TN', 1), modelOf('RQ9', 2), modelOf('RQ9', 3)]).toEqual([
    'RQ168TN',
    'RQ162TN',
    'RQ164TN',
  ])
})

// 3,599 is the last value without an hour part. 3,661 is one hour, one minute and one second, so
// the minutes gain a leading zero.
test.each([
  { seconds: -5, text: '0:00' },
  { seconds: 59.9, text: '0:59' },
  { seconds: 3_599, text: '59:59' },
  { seconds: 3_661, text: '1:01:01' },
])('$seconds s are written $text', ({ seconds, text }) => expect(formatDuration(seconds)).toBe(text))

test('records stand under their local day, and say what started and ended them', () => {
  // Built from local parts, so the expected days hold in whatever time zone the tests run. Months
  // count from 0, so 2 is March, and the division turns milliseconds into the seconds that records
  // use.
  const at = (hours: number, minutes: number, day = 7) =>
    new Date(2024, 2, day, hours, minutes).getTime() / 1000
  const run = { deviceId: 'valves', siteNumber: 1, mode: 0, resultCode: 0, durationSeconds: 5 }
  // The first two start in the same second, and the higher id is expected first. The third starts
  // two minutes later but already belongs to the next day.
  const records = [
    { ...run, id: 1, startedAtSeconds: at(23, 59) },
    { ...run, id: 2, startedAtSeconds: at(23, 59), siteNumber: 2 },
    { ...run, id: 3, startedAtSeconds: at(0, 1, 8), mode: 10 },
  ]
  const days = groupRecordsByDate(records, 0).map((day) => [day.dateKey, day.records.map(({ id }) => id)])
  expect(days).toEqual([
    ['2024/03/08', [3]],
    ['2024/03/07', [2, 1]],
  ])
  expect(groupRecordsByDate(records, 2)).toHaveLength(1)
  expect(recordModes(records)).toEqual([0, 10])
  // The channel count picks the table: mode 0 is the app with four channels, while with eight it
  // is mode 3. Each is unknown to the other.
  const modes = [modeDescription(4, 0), modeDescription(8, 0), modeDescription(8, 3), modeDescription(4, 3)]
  expect(modes).toEqual(['App manual', 'Unknown mode 0', 'App manual', 'Unknown mode 3'])
  expect([resultDescription(0), resultDescription(99)]).toEqual(['Done', 'Unknown result 99'])
})
