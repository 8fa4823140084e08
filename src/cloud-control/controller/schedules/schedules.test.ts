/*
 * Checks how stored controller schedules are counted against the limit and how they are turned
 * into the app's form and back. Small builders make stored schedules and snapshots for the first
 * half, which covers listing, capacity and the way into the app. The second half starts from one
 * valid draft of the app, sends it to the controller's form and then spoils it one property at a
 * time to see which error comes out.
 */
import { expect, test } from 'vitest'
import type {
  ControllerOutputId,
  ControllerScheduleSnapshot,
  ScheduleAction,
  ScheduleDefinition,
  StoredControllerSchedule,
} from '../../../domain'
import { controllerId, id, yardId } from '../controller.fixture'
import { controllerScheduleHasCapacity, presentControllerSchedules } from './schedule-listing'
import {
  controllerScheduleTarget,
  fromControllerCloudSchedule,
  toControllerCloudSchedule,
} from './schedule-mapping'

const pool = { id: controllerId, name: 'Pool' }
const time = { hour: 20, minute: 30 }

/**
 * Makes one transition for each list of outputs, with ids t0, t1 and so on. The first switches on
 * and the others off, all at the same time of day.
 */
function stored(number: number, ...outputs: ControllerOutputId[][]): StoredControllerSchedule {
  const transitions = outputs.map((outputIds, index) => ({
    id: `t${index}`,
    time,
    outputIds,
    on: index === 0,
  }))
  return {
    id: id(number),
    revision: 3,
    name: 'Evening',
    enabled: true,
    weekdays: [1, 2, 3, 4, 5],
    transitions,
  }
}

/**
 * The status is neither in_sync nor failed, which lets the listing test see that a less common one
 * keeps its own label.
 */
const snapshotOf = (schedules: StoredControllerSchedule[]): ControllerScheduleSnapshot => ({
  yardId,
  controllerId,
  schedules,
  sync: { status: 'superseded', configurationVersion: null, fields: {}, errorCode: null },
})

/**
 * Numbers run from 0 to count - 1. Schedules added next to these need a higher number, or two
 * would share an id.
 */
const many = (count: number, outputId: ControllerOutputId) =>
  Array.from({ length: count }, (_, index) => stored(index, [outputId]))

test('a schedule counts once for each output that it switches', () => {
  // Output 1 gets 3 + 1 = 4, although the last schedule switches it twice. Output 3 is switched by
  // that schedule alone.
  const listing = presentControllerSchedules(snapshotOf([...many(3, '1'), stored(9, ['1'], ['1', '3'])]))
  expect(listing).toMatchObject({
    usage: { '1': 4, '2': 0, '3': 1 },
    canCreate: true,
    limit: 20,
    status: 'superseded',
    label: '已由后续设置替代',
  })
})

test('an output takes 20 schedules', () => {
  const snapshot = snapshotOf([...many(20, '2'), stored(30, ['1'])])
  // With no outputs given, all three are asked for, so the full output 2 is enough to say no.
  expect(presentControllerSchedules(snapshot).canCreate).toBe(false)
  expect(presentControllerSchedules(snapshot, ['1', '3']).canCreate).toBe(true)
  expect(presentControllerSchedules(snapshot, []).canCreate).toBe(false)
  expect(controllerScheduleHasCapacity(snapshot, null, ['2'])).toBe(false)
  // Schedule 4 is one of the twenty, which leaves 19 others. Naming the output twice doesn't ask
  // for two places.
  expect(controllerScheduleHasCapacity(snapshot, id(4), ['2', '2'])).toBe(true)
  // Schedule 30 isn't on output 2, so leaving it out of the count still finds all 20 there.
  expect(controllerScheduleHasCapacity(snapshot, id(30), ['1', '2'])).toBe(false)
  // An unknown output has no schedules, yet it must not pass for one with room.
  expect(controllerScheduleHasCapacity(snapshot, null, ['4'])).toBe(false)
})

test('a schedule of one output belongs to that output', () => {
  // Compared in full with toEqual, so a property added to the mapping has to be added here too.
  expect(fromControllerCloudSchedule(stored(1, ['3']), pool, 'failed')).toEqual({
    id: id(1),
    kind: 'fixed-time',
    name: 'Evening',
    enabled: true,
    target: { kind: 'endpoint', id: '3', parentDeviceId: controllerId },
    targetName: 'Pool · 分区 3',
    targetDetail: '支路定时',
    repeatRule: { kind: 'weekly', weekdays: [1, 2, 3, 4, 5], excludedDates: [] },
    actions: [{ id: 't0', kind: 'power-on', time: { kind: 'clock', ...time }, outputIds: ['3'] }],
    deliveryBinding: {
      route: 'cloud',
      protocol: 'cloud-qel-controller',
      controllerId,
      scheduleId: id(1),
      revision: 3,
      syncStatus: 'blocked',
    },
  })
})

test('a schedule of several outputs belongs to the controller', () => {
  // Output 2 comes first and appears twice, which shows that the outputs are sorted and named
  // once. All seven weekdays turn the rule into a daily one.
  const daily = { ...stored(1, ['2'], ['1', '2']), weekdays: [1, 2, 3, 4, 5, 6, 7] }
  expect(fromControllerCloudSchedule(daily, pool, 'superseded')).toMatchObject({
    target: { kind: 'device', id: controllerId },
    targetName: 'Pool',
    targetDetail: '主机/多路计划 · 分区 1、2（修改影响全部所选支路）',
    repeatRule: { kind: 'daily', excludedDates: [] },
    actions: [{ kind: 'power-on' }, { kind: 'power-off' }],
    deliveryBinding: { syncStatus: 'pending' },
  })
})

// One case for each form of target: a single output with weekly days, and the whole controller
// with daily ones.
test.each([stored(1, ['3']), { ...stored(2, ['2'], ['1', '2']), weekdays: [1, 2, 3, 4, 5, 6, 7] }])(
  'what came from the cloud goes back as it was',
  (schedule) => {
    const definition = fromControllerCloudSchedule(schedule, pool, 'in_sync')
    // In the second case the target found is all three outputs, while the transitions switch only
    // 1 and 2. The result is equal only because every action carries its own outputs; id and
    // revision come back by way of the binding.
    expect(toControllerCloudSchedule(definition, controllerScheduleTarget(definition))).toEqual(schedule)
  },
)

/**
 * Has no outputs of its own, so the target's are used.
 */
const on: ScheduleAction = { id: 'a', kind: 'power-on', time: { kind: 'clock', ...time } }
/**
 * The spaces around the name are there to be trimmed on the way out.
 */
const draft: ScheduleDefinition = {
  id: 'local',
  kind: 'fixed-time',
  name: ' Evening ',
  enabled: true,
  target: { kind: 'device', id: controllerId },
  targetName: '',
  targetDetail: '',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [on],
}
/**
 * Out of order on purpose: the transition is expected to list 1 before 2.
 */
const target = { controllerId, outputIds: ['2', '1'] satisfies ControllerOutputId[] }

test('a new schedule has no id yet and switches the outputs of its target', () => {
  expect(toControllerCloudSchedule(draft, target)).toEqual({
    id: null,
    revision: null,
    name: 'Evening',
    enabled: true,
    weekdays: [1, 2, 3, 4, 5, 6, 7],
    transitions: [{ id: 'a', time, outputIds: ['1', '2'], on: true }],
  })
})

/**
 * Its schedule id equals the draft's id, so a case built on it fails only for what it changes.
 */
const binding = { route: 'cloud', scheduleId: 'local', revision: 1 } as const

// Each case changes one property of the draft, which is valid by itself, so the error can be put
// down to that change. The name of 33 characters and the empty actions get as far as the parser;
// the two other invalid cases fail on the stored identity.
test.each<[code: string, Partial<ScheduleDefinition>]>([
  ['unsupported', { kind: 'solar' }],
  ['unsupported', { target: { kind: 'device', id: 'another' } }],
  ['unsupported', { target: { kind: 'scene', id: controllerId } }],
  ['unsupported', { repeatRule: { kind: 'daily', excludedDates: ['2026-05-01'] } }],
  ['unsupported', { repeatRule: { kind: 'date-range' } }],
  ['unsupported', { deliveryBinding: { ...binding, route: 'ble' } }],
  ['unsupported', { deviceScheduleBinding: {} }],
  ['unsupported', { actions: [{ ...on, kind: 'run' }] }],
  ['unsupported', { actions: [{ ...on, time: null }] }],
  ['unsupported', { actions: [{ ...on, durationSeconds: 5 }] }],
  ['unsupported', { actions: [{ ...on, lightState: { mode: 'restore' } }] }],
  ['invalid', { deliveryBinding: { ...binding, scheduleId: 'another' } }],
  ['invalid', { deliveryBinding: { route: 'cloud', scheduleId: 'local' } }],
  ['invalid', { name: 'n'.repeat(33) }],
  ['invalid', { actions: [] }],
])('%s: %j', (code, changes) => {
  const expected = expect.objectContaining({ name: 'GardenError', code: `cloud_schedule_${code}` })
  expect(() => toControllerCloudSchedule({ ...draft, ...changes }, target)).toThrow(expected)
})

test('only outputs and controllers have schedules of this kind', () => {
  const endpoint = (outputId: string) =>
    ({ target: { kind: 'endpoint', id: outputId, parentDeviceId: controllerId } }) as const
  // One output stays one output, while the controller in the next line spreads out to all three.
  expect(controllerScheduleTarget(endpoint('3'))).toEqual({ controllerId, outputIds: ['3'] })
  expect(controllerScheduleTarget(draft)).toEqual({ controllerId, outputIds: ['1', '2', '3'] })
  expect(() => controllerScheduleTarget(endpoint('4'))).toThrow('cloud_schedule_unsupported')
})
