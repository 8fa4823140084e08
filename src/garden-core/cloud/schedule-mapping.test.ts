/*
 * Checks the conversion of schedules between the workspace's form and two cloud forms: a weekly
 * one, and a calendar one that also takes solar times and date ranges. Most cases start from one
 * evening schedule and spread a change over it, so a case shows only what differs. One table runs
 * the same schedule through both converters and compares their error codes. The last tests read
 * cloud schedules back and require that a round trip changes nothing, or that the reading is
 * refused.
 */
import { expect, test } from 'vitest'
import type { LightScheduleSync } from '../../cloud'
import type { LightScheduleState, RepeatRule, ScheduledLightColor, ScheduleTime } from '../../domain'
import type { WorkspaceLightEffect, WorkspaceSchedule, WorkspaceScheduleAction } from '../workspace'
import { fromCloudCalendar, fromCloudSchedule, toCloudCalendar, toCloudSchedule } from './schedule-mapping'

const at = (hour: number, minute = 0): ScheduleTime => ({ kind: 'clock', hour, minute })
const sunset: ScheduleTime = { kind: 'solar', event: 'sunset', offsetMinutes: -10 }
const off = (id: string, time: ScheduleTime | null): WorkspaceScheduleAction => ({
  id,
  kind: 'power-off',
  time,
})
/**
 * Replaces the whole list of actions when spread over a schedule, so the power-on action at 20:00
 * is the only one left.
 */
const showing = (effect: WorkspaceLightEffect): Partial<WorkspaceSchedule> => ({
  actions: [
    { id: 'on', kind: 'power-on', time: at(20), lightState: { mode: 'explicit', brightness: 70, effect } },
  ],
})
const light = { id: 'strip', name: 'Porch' }
const id = '0a1b2c3d-4e5f-4071-8293-a4b5c6d7e8f9'
/**
 * The revision kept in this binding is what the converters send back to the cloud, as the first
 * test shows with its 3.
 */
const stored = { route: 'cloud', scheduleId: id, revision: 3, syncStatus: 'in_sync' } as const

/**
 * The late action stands before the early one, so the first test can see that the transitions are
 * sorted by time and not kept in the order given.
 */
const evening: WorkspaceSchedule = {
  id,
  kind: 'fixed-time',
  name: 'Evening',
  enabled: true,
  target: { kind: 'device', id: 'strip' },
  targetName: 'Porch',
  targetDetail: '',
  repeatRule: { kind: 'weekly', weekdays: [1, 3], excludedDates: [] },
  actions: [off('late', at(21)), off('early', at(6, 15))],
  deliveryBinding: stored,
}

const none = { white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 }
/**
 * Each channel starts at 0 and the given ones are laid over that, so `colored({})` is black and
 * `colored({ white: 1 })` lights only the white channel.
 */
const colored = (color: Partial<ScheduledLightColor>, colorChannelMask = 7): WorkspaceLightEffect => ({
  kind: 'static-color',
  colorChannelMask,
  color: { red: 0, green: 0, blue: 0, ...none, ...color },
})
const libraryEffect: WorkspaceLightEffect = { kind: 'library-effect', id, revision: 2 }
const preset = (key: string): WorkspaceLightEffect => ({ kind: 'app-preset', key })

test('the weekly form has its days and times in order, and a new schedule no id', () => {
  // Days 3, 1, 3 must come out as 1, 3: sorted, with the repeat gone. The spaces around the name
  // go as well.
  const repeatRule: RepeatRule = { kind: 'weekly', weekdays: [3, 1, 3], excludedDates: [] }
  expect(toCloudSchedule({ ...evening, name: ' Evening ', repeatRule })).toEqual({
    id,
    revision: 3,
    name: 'Evening',
    enabled: true,
    repeat: { type: 'weekly', weekdays: [1, 3] },
    transitions: [
      { id: 'early', time: { type: 'clock', hour: 6, minute: 15 }, state: { power: 'off' } },
      { id: 'late', time: { type: 'clock', hour: 21, minute: 0 }, state: { power: 'off' } },
    ],
  })
  const everyDay: RepeatRule = { kind: 'daily', excludedDates: [] }
  // Whether a schedule is new depends on its binding, not its id. This one still has the id of
  // `evening`, yet without a binding it is sent with a null id. A daily rule becomes a weekly one
  // with all seven days.
  const daily = { ...evening, repeatRule: everyDay, deliveryBinding: undefined }
  expect(toCloudSchedule(daily)).toMatchObject({ id: null, repeat: { weekdays: [1, 2, 3, 4, 5, 6, 7] } })
})

/**
 * The table uses this code where a form has no way to express the schedule, and the other where
 * the content itself breaks a rule, such as two actions at 7:30.
 */
const unsupported = 'cloud_schedule_unsupported'
const invalid = 'cloud_schedule_invalid'

// Null in the last two columns means that the conversion succeeds. Where they differ, the calendar
// form accepts what the weekly one can't: a sunset, a date range, a saved effect, or an id of
// another shape.
test.each<{
  what: string
  change: Partial<WorkspaceSchedule>
  weekly: string | null
  calendar: string | null
}>([
  { what: 'nothing special', change: {}, weekly: null, calendar: null },
  { what: 'a sunset', change: { actions: [off('a', sunset)] }, weekly: unsupported, calendar: null },
  {
    what: 'a date range',
    change: { repeatRule: { kind: 'date-range', startDate: '2026-05-01', endDate: '2026-05-02' } },
    weekly: unsupported,
    calendar: null,
  },
  {
    what: 'excluded dates',
    change: { repeatRule: { kind: 'daily', excludedDates: ['2026-05-01'] } },
    weekly: unsupported,
    calendar: unsupported,
  },
  {
    what: 'a place on the light itself',
    change: { deviceScheduleBinding: { slot: 1 } },
    weekly: unsupported,
    calendar: unsupported,
  },
  {
    what: 'an unset time',
    change: { actions: [off('a', null)] },
    weekly: unsupported,
    calendar: unsupported,
  },
  {
    what: 'the same time twice',
    change: { actions: [off('a', at(7, 30)), off('b', at(7, 30))] },
    weekly: invalid,
    calendar: invalid,
  },
  { what: 'a blank in an id', change: { actions: [off('a b', at(7))] }, weekly: invalid, calendar: invalid },
  { what: 'a long name', change: { name: '🌿'.repeat(33) }, weekly: invalid, calendar: invalid },
  { what: 'another id', change: { id: 'local' }, weekly: invalid, calendar: null },
  { what: 'a saved effect', change: showing(libraryEffect), weekly: unsupported, calendar: null },
  { what: 'a preset', change: showing(preset('fire')), weekly: null, calendar: null },
  {
    what: 'music',
    change: showing(preset('music_rhythm')),
    weekly: unsupported,
    calendar: unsupported,
  },
  {
    what: 'a scene id',
    change: showing({ kind: 'preset-scene', sceneId: 200 }),
    weekly: unsupported,
    calendar: unsupported,
  },
  {
    what: 'white light',
    change: showing(colored({ red: 1, white: 1 })),
    weekly: unsupported,
    calendar: unsupported,
  },
  { what: 'black', change: showing(colored({})), weekly: invalid, calendar: invalid },
])('a schedule with $what: weekly $weekly, calendar $calendar', ({ change, weekly, calendar }) => {
  // The spread is shallow: a changed `repeatRule` or `actions` replaces the base one entirely.
  const schedule = { ...evening, ...change }
  const codeOf = (convert: (definition: WorkspaceSchedule) => unknown) => {
    try {
      convert(schedule)
      return null
    } catch (error) {
      // An error without a code gives undefined, which equals neither null nor an expected code,
      // so an unrelated crash fails the case.
      return (error as { code: string }).code
    }
  }
  expect([codeOf(toCloudSchedule), codeOf(toCloudCalendar)]).toEqual([weekly, calendar])
})

test('presets and colours are spelled out for the cloud', () => {
  // `showing` leaves a single action, so the first transition is the one with the effect.
  const stateOf = (effect: WorkspaceLightEffect) =>
    toCloudSchedule({ ...evening, ...showing(effect) }).transitions[0]?.state
  // The workspace effect holds only the key; the speed, intensity and direction expected here are
  // filled in by the conversion.
  expect(stateOf(preset('fire'))).toMatchObject({
    effect: {
      selection: {
        key: 'fire',
        parameters: { speed: 55, intensity: 70, direction: 'forward', customColor: null },
      },
    },
  })
  // Red and green are equal at the top, which makes the hue 60. The saturation is (255 - 128) /
  // 255, or about 49.8 percent.
  expect(stateOf(colored({ red: 255, green: 255, blue: 128 }))).toMatchObject({
    brightness: 70,
    effect: { hueDegrees: 60, saturationPercent: expect.closeTo(49.8, 1) },
  })
})

const sync: LightScheduleSync = {
  status: 'in_sync',
  desiredRevision: 1,
  configurationVersion: null,
  reportedScheduleTableObservedAt: null,
  reportedConfigVersionsObservedAt: null,
}
const header = { id, revision: 3, name: 'Evening', enabled: true }
/**
 * Carries the id, revision, name and days of `evening`, but one transition at 20:00 in place of
 * its two actions.
 */
const inCloud = (state: LightScheduleState) => ({
  ...header,
  repeat: { type: 'weekly' as const, weekdays: [1, 3] },
  transitions: [{ id: 'on', time: { type: 'clock' as const, hour: 20, minute: 0 }, state }],
})

test('what comes from the cloud can go back as it was', () => {
  // Half saturation gives a blue of 127.5, rounded to 128, and 128 converts back to 49.8 instead
  // of 50. The definition therefore keeps the cloud's own numbers in `cloudColor` beside the
  // channels.
  const yellow = { kind: 'static-color', hueDegrees: 60, saturationPercent: 50 } as const
  const weekly = inCloud({ power: 'on', brightness: 70, effect: yellow })
  const definition = fromCloudSchedule({ schedule: weekly, sync }, light)
  expect(definition).toEqual({
    ...evening,
    actions: [
      {
        id: 'on',
        kind: 'power-on',
        time: at(20),
        lightState: {
          mode: 'explicit',
          brightness: 70,
          effect: {
            ...colored({ red: 255, green: 255, blue: 128 }),
            cloudColor: { hueDegrees: 60, saturationPercent: 50 },
          },
        },
      },
    ],
  })
  // Passes only if the saturation returns as exactly 50, so the kept cloud colour has to win over
  // the rounded channels.
  expect(toCloudSchedule(definition)).toEqual(weekly)

  // The transitions must come after the spread, or the clock time from `inCloud` would replace the
  // sunset.
  const solar = {
    schemaVersion: 2 as const,
    ...inCloud({ power: 'on' }),
    transitions: [
      {
        id: 'on',
        time: { type: 'solar' as const, event: 'sunset' as const, offsetMinutes: -10 },
        state: { power: 'on' as const },
      },
    ],
  }
  const calendar = fromCloudCalendar({ schedule: solar, sync }, light)
  // Power on without a brightness or effect is read as restoring the light's earlier state, and
  // has to go back without either.
  expect(calendar).toMatchObject({
    kind: 'solar',
    actions: [{ time: sunset, lightState: { mode: 'restore' } }],
  })
  expect(toCloudCalendar(calendar)).toEqual(solar)
})

test('what could not go back is refused', () => {
  // The weekly form refuses a saved effect when writing, so reading one is refused with the same
  // code; otherwise the user could open a schedule that can't be saved.
  const schedule = inCloud({ power: 'on', effect: { kind: 'library-effect', id, revision: 2 } })
  expect(() => fromCloudSchedule({ schedule, sync }, light)).toThrow(unsupported)
  // The empty name overrides the one from `inCloud`. Here the fault lies in the cloud's answer,
  // not in what a user entered, so the code differs from the table's.
  const calendar = { schemaVersion: 2 as const, ...inCloud({ power: 'on' }), name: '' }
  expect(() => fromCloudCalendar({ schedule: calendar, sync }, light)).toThrow('cloud_invalid_response')
})
