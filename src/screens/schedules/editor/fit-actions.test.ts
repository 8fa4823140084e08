/*
 * Checks the small rules that the editor relies on when a target, a power state or a time changes,
 * and how targets are sorted and searched. Seeds and options are built by two helpers, so the
 * cases differ in little more than template and id. Time zones are tested with fixed instants.
 * Texts are loaded in English once before all tests.
 */
import { beforeAll, expect, test } from 'vitest'
import type { ScheduleAction, ScheduleTargetSeed } from '../../../domain'
import { initI18nForTests } from '../../../i18n'
import { createScheduleDraft, DEFAULT_EXPLICIT_LIGHT_STATE, optionFromSeed } from '../model'
import { actionForEditing, compatibleActionsForTarget, withPower } from './fit-actions'
import { categoryOf, matchesSearch } from './target-filter'
import { todayInTimezone } from './today'

beforeAll(() => initI18nForTests('en'))

/**
 * Lights are devices of their own; every other template becomes an endpoint of the device
 * `Valves`, which the search test at the end depends on.
 */
const seed = (template: ScheduleTargetSeed['template'], id: string): ScheduleTargetSeed => ({
  ref: template === 'light' ? { kind: 'device', id } : { kind: 'endpoint', id, parentDeviceId: 'Valves' },
  name: id,
  detail: '',
  template,
})
const option = (...of: Parameters<typeof seed>) => optionFromSeed(seed(...of))

test('actions move to a target that can do the same', () => {
  const run = createScheduleDraft({ ...seed('timed-run', 'zone:1'), defaultDurationSeconds: 60 })
  // Carries actions from zone 1 to another target, zone 2 unless told otherwise.
  const carry = (actions: ScheduleAction[], next = option('timed-run', 'zone:2')) =>
    compatibleActionsForTarget({ ...run, actions }, option('timed-run', 'zone:1'), next)
  expect(carry(run.actions)).toEqual(run.actions)
  // It is all or nothing: a run of 700 seconds, a doubled action or a pulse target gives null, not
  // a shortened or thinned out list.
  expect(carry(run.actions.map((action) => ({ ...action, durationSeconds: 700 })))).toBeNull()
  expect(carry([...run.actions, ...run.actions])).toBeNull()
  expect(carry(run.actions, option('pulse', 'gate'))).toBeNull()

  const light = createScheduleDraft(seed('light', 'one'))
  const [one, two] = [option('light', 'one'), option('light', 'two')]
  expect(compatibleActionsForTarget(light, one, two)).toEqual(light.actions)
  // The same light without colour is enough to refuse the default actions.
  const white = two.lightCapabilities && { ...two.lightCapabilities, color: false }
  expect(compatibleActionsForTarget(light, one, { ...two, lightCapabilities: white })).toBeNull()
  const [on] = light.actions
  const source = { commandExecutionId: 'x', hash: 'y' }
  // A scene that comes from a device isn't carried to a second light, although both options have
  // the same capabilities.
  const ofStrip = { ...DEFAULT_EXPLICIT_LIGHT_STATE, effect: { kind: 'device-scene', source } as const }
  const actions = on ? [{ ...on, lightState: ofStrip }] : []
  expect(compatibleActionsForTarget({ ...light, actions }, one, two)).toBeNull()
})

test('who switches an action off and on again finds its zones and its look as they were', () => {
  const box = option('controller-power', 'Pool')
  const switched: ScheduleAction = { id: 'one', kind: 'power-on', time: null, outputIds: ['2', '3'] }
  // The zones have to survive the off state, or switching on again could not bring back 2 and 3.
  const off = withPower(switched, 'power-off', box)
  expect(off).toMatchObject({ kind: 'power-off', outputIds: ['2', '3'] })
  expect(withPower(off, 'power-on', box)).toEqual(switched)

  const lightState = { ...DEFAULT_EXPLICIT_LIGHT_STATE, brightness: 12 }
  const lit: ScheduleAction = { id: 'one', kind: 'power-on', time: null, lightState }
  const strip = option('light', 'one')
  expect(withPower(withPower(lit, 'power-off', strip), 'power-on', strip)).toEqual(lit)
  // Nothing to switch means the very same object comes back, not an equal copy.
  expect(withPower(lit, 'power-on', strip)).toBe(lit)
})

test('an action without a time is edited from the present one', () => {
  const action: ScheduleAction = { id: 'on', kind: 'power-on', time: null }
  // Months count from 0, so this is 1 May, 7:05 by the clock of the machine. No time zone is
  // passed below, hence 7 and 5 wherever the test runs.
  const now = new Date(2026, 4, 1, 7, 5)
  expect(actionForEditing(action, 'fixed-time', now).time).toEqual({ kind: 'clock', hour: 7, minute: 5 })
  expect(actionForEditing(action, 'solar', now).time).toBeNull()
  // Wherever the phone is, schedules run by the garden's clock.
  const midnight = new Date('2026-05-01T16:00:00Z')
  // 16:00 UTC is midnight in Shanghai, eight hours ahead, and has to come out as hour 0, not 24.
  // Kolkata is five and a half hours ahead, which gives 21:30 and checks the minutes too.
  expect(actionForEditing(action, 'fixed-time', midnight, 'Asia/Shanghai').time).toMatchObject({ hour: 0 })
  expect(actionForEditing(action, 'fixed-time', midnight, 'Asia/Kolkata').time).toMatchObject({
    hour: 21,
    minute: 30,
  })
})

test('the garden’s date counts, not the phone’s', () => {
  // At this instant it is already 7:30 on 1 January in Shanghai but still 18:30 on 31 December in
  // New York.
  const newYear = new Date('2026-12-31T23:30:00Z')
  expect(todayInTimezone('Asia/Shanghai', newYear)).toBe('2027-01-01')
  expect(todayInTimezone('America/New_York', newYear)).toBe('2026-12-31')
  const { getFullYear } = Date.prototype
  // An unknown zone must not throw. Just the year is compared, and it is read in the machine's own
  // zone, where it may be 2026 or 2027.
  expect(todayInTimezone('Nowhere/Land', newYear)).toMatch(`${getFullYear.call(newYear)}-`)
})

test('targets are found by kind, and by the device that they belong to', () => {
  const gate = option('light', 'x')
  expect(
    ['timed-run', 'pulse', 'controller-power', 'light'].map((each) =>
      categoryOf(option(each as 'light', 'x')),
    ),
  ).toEqual(['irrigation', 'other', 'controller', 'light'])
  // Keeps the template of a light but refers to an endpoint, which shows that the template alone
  // doesn't make the category.
  const door = optionFromSeed({
    ...gate.seed,
    ref: { kind: 'endpoint', id: 'channel-1', parentDeviceId: 'd' },
  })
  expect(categoryOf(door)).toBe('other')
  // `VALVES` matches through the parent device, as neither the id nor the name contains it. Case
  // and surrounding spaces don't count.
  expect(matchesSearch(option('timed-run', 'zone:1'), ' VALVES ')).toBe(true)
  expect(matchesSearch(option('timed-run', 'zone:1'), 'pool')).toBe(false)
})
