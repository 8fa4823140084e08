/*
 * Follows a schedule from its first draft to the stored form, together with two checks on its
 * times. The seeds and time helpers at the top are shared: a seed goes into a new draft, and a
 * draft goes on to become a definition. The later tests use bare repeat rules and actions instead,
 * because the checks for an unended evening and for a zone clash read no more than that. Texts are
 * loaded in English before the first test, since a new draft takes its name from them.
 */
import { beforeAll, describe, expect, test } from 'vitest'
import type { RepeatRule, ScheduleAction, ScheduleDefinition, ScheduleTargetSeed } from '../../../domain'
import { initI18nForTests } from '../../../i18n'
import { createScheduleDraft, type ScheduleDraft, scheduleDefinitionFromDraft } from './schedule-draft'
import { unendedEvening } from './unended-evening'
import { findZoneClash } from './zone-clash'

beforeAll(() => initI18nForTests('en'))

const strip: ScheduleTargetSeed = {
  ref: { kind: 'device', id: 'strip' },
  name: 'Porch',
  detail: 'Light strip',
  template: 'light',
}
/**
 * Gives no default duration, so the fallback of 300 seconds shows.
 */
const valve: ScheduleTargetSeed = {
  ref: { kind: 'endpoint', id: 'zone:1', parentDeviceId: 'valves' },
  name: 'Lawn',
  detail: '',
  template: 'timed-run',
}
const at = (hour: number, minute = 0) => ({ kind: 'clock', hour, minute }) as const
const atSunset = { kind: 'solar', event: 'sunset', offsetMinutes: 0 } as const

test('a new schedule begins with what its target can do', () => {
  // The default look spelled out, so that a change of the default is noticed here.
  const look = {
    mode: 'explicit',
    brightness: 70,
    effect: { kind: 'preset-scene', sceneId: 200 },
  }
  // The exact match also shows that a new draft has neither an id nor an enabled flag; both are
  // settled on storing.
  expect(createScheduleDraft(strip)).toEqual({
    kind: 'fixed-time',
    name: 'Porch schedule',
    target: strip.ref,
    targetName: 'Porch',
    targetDetail: 'Light strip',
    repeatRule: { kind: 'daily', excludedDates: [] },
    actions: [
      { id: 'action-power-on', kind: 'power-on', time: null, lightState: look },
      { id: 'action-power-off', kind: 'power-off', time: null },
    ],
  })
  // With a solar schedule the light gets just its “on”, already set to sunset, while the
  // fixed-time draft above has two actions with no time yet.
  expect(createScheduleDraft(strip, 'solar').actions).toEqual([
    { id: 'action-power-on', kind: 'power-on', time: atSunset, lightState: look },
  ])
  expect(createScheduleDraft(valve).actions).toMatchObject([{ kind: 'run', durationSeconds: 300 }])
  // A duration that comes with the seed wins over the fallback.
  const fountain = createScheduleDraft({ ...valve, defaultDurationSeconds: 1800 })
  expect(fountain.actions).toMatchObject([{ durationSeconds: 1800 }])

  // A selection of channels that is not a light strip keeps its look in the multi-channel field.
  const lamps: ScheduleTargetSeed['ref'] = {
    kind: 'multi-channel-selection',
    parentDeviceId: 'box',
    scope: 'selection',
    endpointType: 'tw',
    targets: [{ kind: 'group', id: 'pool' }],
  }
  const [on] = createScheduleDraft({ ...strip, ref: lamps }).actions
  expect(on).toMatchObject({ multiChannelLightState: { mode: 'restore' } })
  // A whole channel gets no look in either field, which the exact match below confirms.
  const zone = { kind: 'multi-channel-selection', parentDeviceId: 'box', scope: 'channel' } as const
  expect(createScheduleDraft({ ...strip, ref: zone }).actions[0]).toEqual({
    id: 'action-power-on',
    kind: 'power-on',
    time: null,
  })
})

test('what is stored keeps its identity, and nothing that only the editor needs', () => {
  // Switched off and bound to the cloud, so that losing either on storing would show.
  const existing: ScheduleDefinition = {
    ...createScheduleDraft(strip),
    id: 'cloud:7',
    enabled: false,
    deliveryBinding: { route: 'cloud', scheduleId: '7', revision: 3 },
  }
  // Spread into the look further down, because TypeScript would reject an unknown field written
  // there directly.
  const held = { kind: 'default-recipe' } as const
  // Contradicts the stored schedule in id and enabled flag, to show that the stored values win.
  const draft: ScheduleDraft = {
    ...createScheduleDraft(strip),
    id: 'other',
    enabled: true,
    name: ' Porch ',
    repeatRule: { kind: 'weekly', weekdays: [1], excludedDates: ['2026-05-01'] },
    actions: [
      {
        id: 'on',
        kind: 'power-on',
        time: at(20),
        lightState: { mode: 'explicit', brightness: 10, ...{ effectDraft: held } },
        lightStateDraft: { mode: 'restore' },
      },
    ],
  }
  // The name is trimmed, the excluded date is gone, and so are both fields that just the editor
  // uses.
  expect(scheduleDefinitionFromDraft(draft, existing)).toEqual({
    ...existing,
    name: 'Porch',
    repeatRule: { kind: 'weekly', weekdays: [1], excludedDates: [] },
    actions: [{ id: 'on', kind: 'power-on', time: at(20), lightState: { mode: 'explicit', brightness: 10 } }],
  })
  // With nothing stored and no id in the draft, the id is made from the current time, so the test
  // checks its pattern alone.
  const created = scheduleDefinitionFromDraft(createScheduleDraft(strip))
  expect(created).toMatchObject({ id: expect.stringMatching(/^schedule-\d+$/), enabled: true })
  expect(created).not.toHaveProperty('deliveryBinding')
})

describe('an “off” that comes before its “on”', () => {
  // Days 6 and 7 are Saturday and Sunday. The “off” at 01:00 ends Saturday's evening on Sunday,
  // but none follows on Monday, so the light of Sunday evening stays on.
  const weekend: RepeatRule = { kind: 'weekly', weekdays: [6, 7], excludedDates: [] }
  const on = { id: 'on', kind: 'power-on', time: at(20) } as const
  const off = { id: 'off', kind: 'power-off', time: at(1) } as const
  const draftOf = (repeatRule: RepeatRule, ...actions: ScheduleAction[]) => ({ repeatRule, actions })

  // Each row gives a draft and whether its last evening is left without an end. Daily repeats have
  // no last day, so there the next “off” always comes.
  test.each([
    ['leaves the light on after the last day', draftOf(weekend, on, off), true],
    ['ends the evening before, every day', draftOf({ kind: 'daily', excludedDates: [] }, on, off), false],
    ['may be followed by another', draftOf(weekend, on, off, { ...off, time: at(23) }), false],
    [
      'may be for other zones',
      draftOf(weekend, { ...on, outputIds: ['1'] }, { ...off, outputIds: ['2'] }),
      false,
    ],
    ['may be missing on purpose', draftOf(weekend, on), false],
  ])('%s', (_, draft, staysOn) => {
    // The second argument names the zones of the target. A finding gives both times, so that they
    // can be shown.
    expect(unendedEvening(draft, ['1', '2', '3'])).toEqual(staysOn ? { on: at(20), off: at(1) } : null)
  })
})

// The differences are laid over an “off” at 20:00. Without zones of its own it applies to all of
// them, as the last row shows.
test.each([
  { what: 'at different times', off: { time: at(21) }, clash: null },
  { what: 'for different zones', off: { outputIds: ['2', '3'] }, clash: null },
  { what: 'for one zone', off: { outputIds: ['1', '2'] }, clash: { outputId: '1', time: '20:00' } },
  { what: 'for all zones', off: {}, clash: { outputId: '1', time: '20:00' } },
])('on and off in the same minute, $what', ({ off, clash }) => {
  // The second “on” repeats the first exactly. The rows that expect null show that two equal
  // actions are no clash; it takes opposite ones.
  const actions: ScheduleAction[] = [
    { id: 'on', kind: 'power-on', time: at(20), outputIds: ['1'] },
    { id: 'again', kind: 'power-on', time: at(20), outputIds: ['1'] },
    { id: 'off', kind: 'power-off', time: at(20), ...off },
  ]
  expect(findZoneClash({ actions }, ['1', '2', '3'])).toEqual(clash)
})
