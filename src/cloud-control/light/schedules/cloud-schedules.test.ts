/*
 * Checks the translation of light schedules between the app's form and the cloud's, in both
 * directions. Small builders make a valid evening schedule, and each test replaces just the fields
 * it is about. One test saves through the garden fixture and reads the result back, while the
 * others call the two converters directly. Together they hold the rule that a schedule read from
 * the cloud can be sent there again without a change in meaning, and that what the cloud can't
 * express is refused with a fixed code.
 */
import { expect, test } from 'vitest'
import { ask, startGarden } from '../../../../dev/cloud/garden.fixture'
import { seeded } from '../../../../dev/cloud/seed'
import {
  type ExplicitLightState,
  type LightCalendarSchedule,
  type LightScheduleState,
  lightStripReferenceRevision,
  presetParametersForRevision,
  type ScheduleAction,
  type ScheduleDefinition,
  type ScheduledLightEffect,
} from '../../../domain'
import { BUILTIN_LIGHT_SCENE_IDS } from '../../../light-protocol'
import { cloudScheduleSnapshotToDefinition } from './schedule-from-cloud'
import { scheduleDefinitionToCloud } from './schedule-to-cloud'

const { aurora } = BUILTIN_LIGHT_SCENE_IDS
const auroraScene: ScheduledLightEffect = { kind: 'preset-scene', sceneId: aurora }

/**
 * The changes are spread last, so a test can give another id or time, or add fields, while the
 * kind stays power-on by default.
 */
const powerOn = (lightState: ExplicitLightState, changes: Partial<ScheduleAction> = {}): ScheduleAction => ({
  id: 'on',
  kind: 'power-on',
  time: { kind: 'clock', hour: 18, minute: 30 },
  lightState,
  ...changes,
})
/**
 * Called without an effect, it leaves the effect undefined, which is the state that the "no
 * effect" case below needs.
 */
const explicit = (effect?: ScheduledLightEffect, brightness = 70): ExplicitLightState => ({
  mode: 'explicit',
  brightness,
  effect,
})
const powerOff: ScheduleAction = {
  id: 'off',
  kind: 'power-off',
  time: { kind: 'clock', hour: 23, minute: 0 },
}

/**
 * The changes replace whole fields and aren't merged into them: a test that passes actions loses
 * both default actions, and one that passes a repeat rule must give all of it.
 */
const definition = (changes: Partial<ScheduleDefinition> = {}): ScheduleDefinition => ({
  id: 'local',
  kind: 'fixed-time',
  name: 'Evening',
  enabled: true,
  target: { kind: 'device', id: 'strip' },
  targetName: 'Patio strip',
  targetDetail: 'Light strip',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [powerOn(explicit(auroraScene)), powerOff],
  ...changes,
})

/**
 * Of the sync data only the status reaches the definition, so the other values here merely satisfy
 * the type.
 */
const fromCloud = (schedule: LightCalendarSchedule & { id: string }) =>
  cloudScheduleSnapshotToDefinition({
    snapshot: {
      schedule,
      sync: {
        status: 'in_sync',
        desiredRevision: 1,
        configurationVersion: null,
        reportedScheduleTableObservedAt: null,
        reportedConfigVersionsObservedAt: null,
      },
    },
    localDeviceId: 'strip',
    targetName: 'Patio strip',
    targetDetail: 'Light strip',
  })

// The definition has no delivery binding, so the id is null, as for a schedule that the cloud has
// yet to store. The preset has no selection kept from the cloud either, so it gets the reference
// revision and that revision's parameters.
test('a schedule of the app says the same in the cloud', () => {
  expect(scheduleDefinitionToCloud(definition())).toEqual({
    schemaVersion: 2,
    id: null,
    name: 'Evening',
    enabled: true,
    repeat: { type: 'daily' },
    transitions: [
      {
        id: 'on',
        time: { type: 'clock', hour: 18, minute: 30 },
        state: {
          power: 'on',
          brightness: 70,
          effect: {
            kind: 'app-preset',
            selection: {
              key: 'aurora',
              catalogRevision: lightStripReferenceRevision,
              parameters: presetParametersForRevision('aurora', lightStripReferenceRevision),
            },
          },
        },
      },
      { id: 'off', time: { type: 'clock', hour: 23, minute: 0 }, state: { power: 'off' } },
    ],
  })
})

test('a schedule comes back from the cloud and can be saved there again as it was', async () => {
  const { signIn } = await startGarden()
  const { light } = await signIn()
  const strip = { deviceId: seeded.stripIds[0] }
  const time = { kind: 'solar' as const, event: 'sunset' as const, offsetMinutes: -15 }
  const colorless = { white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 }
  // Mask 7 with all white and yellow levels at 0 is the one form of static colour that can be
  // turned into hue and saturation.
  const orange: ScheduledLightEffect = {
    kind: 'static-color',
    colorChannelMask: 7,
    color: { red: 255, green: 128, blue: 0, ...colorless },
  }
  // The two actions share the sunset but differ in offset, 15 minutes before and 60 after, so the
  // test also shows that order, ids and negative offsets survive.
  const sunset = definition({
    kind: 'solar',
    repeatRule: { kind: 'weekly', weekdays: [1, 7], excludedDates: [] },
    actions: [
      powerOn(explicit(orange), { time }),
      powerOn(explicit(auroraScene), { id: 'later', time: { ...time, offsetMinutes: 60 } }),
    ],
  })
  const schedule = scheduleDefinitionToCloud(sunset)
  const { scheduleId } = await light.calendarSchedules.save(ask({ ...strip, schedule }))
  const snapshot = await light.calendarSchedules.get(ask({ ...strip, scheduleId }))

  const { targetName, targetDetail } = sunset
  const read = cloudScheduleSnapshotToDefinition({
    snapshot,
    localDeviceId: 'strip',
    targetName,
    targetDetail,
  })
  // Matched as a subset, because the schedule read back also carries what the cloud said about
  // colour and preset. The local id gets a prefix, while the binding keeps the bare one.
  expect(read).toMatchObject({
    ...sunset,
    id: `cloud:${scheduleId}`,
    deliveryBinding: { route: 'cloud', scheduleId, revision: 1, syncStatus: 'in_sync' },
  })
  // Only id and revision may differ from what was first sent. The id must be the cloud's own and
  // not the prefixed local one, or the save would name another schedule.
  expect(scheduleDefinitionToCloud(read)).toEqual({ ...schedule, id: scheduleId, revision: 1 })
})

// The first six hues lie in the middle of the six sectors of the colour circle, where one channel
// is full, one is half and one is off: half of 255 is 127.5, shown as 128. The last row has 360
// wrap round to red, and half saturation lifts green and blue to 128.
test.each([
  { hueDegrees: 30, rgb: [255, 128, 0] },
  { hueDegrees: 90, rgb: [128, 255, 0] },
  { hueDegrees: 150, rgb: [0, 255, 128] },
  { hueDegrees: 210, rgb: [0, 128, 255] },
  { hueDegrees: 270, rgb: [128, 0, 255] },
  { hueDegrees: 330, rgb: [255, 0, 128] },
  { hueDegrees: 360, saturationPercent: 50, rgb: [255, 128, 128] },
])('a hue of $hueDegrees is shown as $rgb', ({ hueDegrees, saturationPercent = 100, rgb }) => {
  const [red, green, blue] = rgb
  const state: LightScheduleState = {
    power: 'on',
    brightness: 5,
    effect: { kind: 'static-color', hueDegrees, saturationPercent },
  }
  // The converted default supplies the valid outer fields. Its null id has to be replaced, since a
  // schedule read from the cloud must have one.
  const read = fromCloud({
    ...scheduleDefinitionToCloud(definition()),
    id: seeded.yardId,
    transitions: [{ id: 'on', time: { type: 'clock', hour: 1, minute: 2 }, state }],
  })
  expect(read.actions[0]?.lightState).toMatchObject({ effect: { color: { red, green, blue } } })
  // A hue of 360 must not come back as 0, although both give the same red, green and blue. That
  // works only because the original hue and saturation are kept beside the colour.
  expect(scheduleDefinitionToCloud(read).transitions[0]?.state).toEqual(state)
})

test('a preset that the app does not know makes the schedule unreadable', () => {
  const cloud = scheduleDefinitionToCloud(definition())
  // Changing the JSON text gets an unknown key past the type checker. The quotes in the pattern
  // make it match the whole key, and only the first match is replaced.
  const text = JSON.stringify({ ...cloud, id: seeded.yardId }).replace('"aurora"', '"music_rhythm"')
  expect(() => fromCloud(JSON.parse(text))).toThrow('cloud-schedule-advanced-state-unsupported')
})

const black = { red: 0, green: 0, blue: 0, white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 }
const solarTime = { kind: 'solar', event: 'sunrise', offsetMinutes: 0 } as const
const state = 'cloud-schedule-advanced-state-unsupported'
const action = 'cloud-schedule-action-unsupported'
const target = 'cloud-schedule-target-unsupported'
const repeat = 'cloud-schedule-repeat-unsupported'

// Each row starts from the valid default, so its changes alone cause the refusal. The code tells
// which check refused: an unfinished date range passes the repeat conversion with an empty end
// date and fails only when the whole schedule is validated, hence the action code. The name of 33
// characters gets that code in the same way.
test.each<{ what: string; changes: Partial<ScheduleDefinition>; code: string }>([
  { what: 'a light group', changes: { target: { kind: 'light-group', id: 'group' } }, code: target },
  {
    what: 'a schedule on the strip itself',
    changes: { deliveryBinding: { route: 'ble', scheduleId: '1' } },
    code: target,
  },
  { what: 'a slot of the strip', changes: { deviceScheduleBinding: { slot: 1 } }, code: target },
  {
    what: 'an excluded date',
    changes: { repeatRule: { kind: 'weekly', weekdays: [1], excludedDates: ['2027-01-01'] } },
    code: repeat,
  },
  {
    what: 'an unfinished date range',
    changes: { repeatRule: { kind: 'date-range', startDate: '2027-01-01' } },
    code: action,
  },
  {
    what: 'solar times in a date range',
    changes: {
      kind: 'solar',
      repeatRule: { kind: 'date-range', startDate: '2027-01-01', endDate: '2027-01-02' },
      actions: [{ ...powerOff, time: solarTime }],
    },
    code: action,
  },
  { what: 'no action', changes: { actions: [] }, code: action },
  { what: 'a timed run', changes: { actions: [{ ...powerOff, durationSeconds: 60 }] }, code: action },
  { what: 'no time', changes: { actions: [{ ...powerOff, time: null }] }, code: action },
  { what: 'a long name', changes: { name: 'x'.repeat(33) }, code: action },
  { what: 'the last state', changes: { actions: [powerOn({ mode: 'restore' })] }, code: state },
  { what: 'no effect', changes: { actions: [powerOn(explicit())] }, code: state },
  { what: 'half a percent', changes: { actions: [powerOn(explicit(auroraScene, 70.5))] }, code: state },
  { what: 'the default', changes: { actions: [powerOn(explicit({ kind: 'default-recipe' }))] }, code: state },
  {
    what: 'black',
    changes: {
      actions: [powerOn(explicit({ kind: 'static-color', colorChannelMask: 7, color: black }))],
    },
    code: state,
  },
])('the cloud cannot schedule $what', ({ changes, code }) => {
  // Black throws a subclass, which inherits the name, so one expectation fits every row.
  expect(() => scheduleDefinitionToCloud(definition(changes))).toThrow(
    expect.objectContaining({ name: 'CloudScheduleUnsupportedError', code, message: code }),
  )
})
