/*
 * Checks the mapping between a controller's cloud schedules and the app's schedule definitions in
 * both directions, together with the matching and labelling helpers. scheduleOf wraps one stored
 * schedule in a snapshot and runs it through mobileSchedulesFromSnapshot, so the later tests start
 * from a definition that the mapping itself made. From there a definition is sent back, altered
 * until it is refused, or matched against targets. The label test stands apart and needs no
 * schedule.
 */
import { expect, test } from 'vitest'
import { controllerId, controllerView, id, yardId } from '../../cloud-control/controller/controller.fixture'
import type {
  ControllerOutputId,
  ControllerScheduleSnapshot,
  ScheduleDefinition,
  ScheduleTargetRef,
} from '../../domain'
import {
  controllerScheduleFieldLabel,
  controllerScheduleMatchesTarget,
  mobileSchedulesFromSnapshot,
  toMobileControllerSchedule,
} from './schedule-mapping'

/**
 * Output 2 alone is listed, by the name Pump. A schedule for 2 is therefore shown as "Pool ·
 * Pump", while one for 3 finds no listed output and keeps the name from the cloud mapping, "Pool ·
 * 分区 3".
 */
const controller = {
  ...controllerView(),
  name: 'Pool',
  outputs: [{ id: '2', displayNumber: 2, name: 'Pump', on: null }] as const,
}
const listed = { ...controller, outputs: [...controller.outputs] }

function scheduleOf(...outputIds: ControllerOutputId[]): ScheduleDefinition {
  const transition = { id: 'a', time: { hour: 7, minute: 30 }, outputIds, on: true }
  const schedule = {
    id: id(7),
    revision: 3,
    name: 'Dawn',
    enabled: true,
    weekdays: [1, 5],
    transitions: [transition],
  }
  // The failed status is what the first test expects to see again as a syncStatus of 'blocked'.
  const sync = { status: 'failed', configurationVersion: null, fields: {}, errorCode: null } as const
  const snapshot: ControllerScheduleSnapshot = { yardId, controllerId, schedules: [schedule], sync }
  const [definition] = mobileSchedulesFromSnapshot(snapshot, listed)
  if (!definition) throw new Error('no schedule')
  return definition
}

const endpoint = (output: string): ScheduleTargetRef => ({
  kind: 'endpoint',
  id: output,
  parentDeviceId: controllerId,
})
const device: ScheduleTargetRef = { kind: 'device', id: controllerId }

test.each<[outputs: ControllerOutputId[], target: ScheduleTargetRef, name: string, detail: string]>([
  [['2'], endpoint('2'), 'Pool · Pump', '支路定时'],
  [['3'], endpoint('3'), 'Pool · 分区 3', '支路定时'],
  [['1', '3'], device, 'Pool', '主机/多路计划 · 分区 1、3（修改影响全部所选支路）'],
])('a schedule for %j is shown, and sent back as it came', (outputs, target, targetName, targetDetail) => {
  const schedule = scheduleOf(...outputs)
  expect(schedule).toMatchObject({
    target,
    targetName,
    targetDetail,
    deliveryBinding: { syncStatus: 'blocked' },
  })
  expect(toMobileControllerSchedule(schedule)).toMatchObject({
    id: id(7),
    revision: 3,
    weekdays: [1, 5],
    transitions: [{ outputIds: outputs, on: true }],
  })
})

const light = { mode: 'cct', brightness: 50, kelvin: 3_000 }

test.each<[string, Partial<ScheduleDefinition>]>([
  ['a light group', { target: { kind: 'light-group', id: 'x' } }],
  ['an output that it lacks', { target: endpoint('4') }],
  ['a schedule of a strip', { deliveryBinding: { route: 'ble', scheduleId: 'x' } }],
  ['a schedule that a strip holds', { deviceScheduleBinding: { slot: 1 } }],
  ['a light', { actions: [{ id: 'a', kind: 'power-on', time: null, lightState: light as never }] }],
])('a controller keeps no schedule for %s', (_, change) => {
  // The spread replaces whole fields: a case with its own deliveryBinding loses the controller's
  // binding entirely, not just the route.
  const schedule = { ...scheduleOf('1'), ...change }
  expect(() => toMobileControllerSchedule(schedule)).toThrow('控制器仅支持每天或每周的支路开关定时')
})

test('a controller shows all its schedules, an output its own', () => {
  const schedule = scheduleOf('1', '3')
  const matches = (target: ScheduleTargetRef) => controllerScheduleMatchesTarget(schedule, target)
  expect([device, endpoint('1'), endpoint('3')].map(matches)).toEqual([true, true, true])
  const others: ScheduleTargetRef[] = [
    endpoint('2'),
    { kind: 'device', id: id(99) },
    { kind: 'scene', id: 'x' },
  ]
  expect(others.map(matches)).toEqual([false, false, false])
  // Target and actions stay as they were; without the binding the schedule no longer counts as one
  // that the controller keeps.
  const { deliveryBinding: _, ...local } = schedule
  expect(controllerScheduleMatchesTarget(local, device)).toBe(false)
})

// Endpoint numbers aren't output ids: endpoint 3 belongs to output 2 (Pump) and endpoint 2 to
// output 1, which shows its displayNumber 3. Endpoint 4 belongs to output 3, which isn't listed,
// so its id is the number shown.
test.each([
  ['endpoints.3.capabilities.vorlin.UniversalSchedule', 'Pump 定时'],
  ['endpoints.2.capabilities.vorlin.ScenesManagement', '分区 3 场景'],
  ['endpoints.4.capabilities.vorlin.UniversalSchedule', '分区 3 定时'],
  ['endpoints.5.capabilities.vorlin.UniversalSchedule', '定时配置'],
  ['endpoints.3.capabilities.vorlin.Other', '定时配置'],
])('%s is called "%s"', (field, label) => {
  const outputs = [
    { id: '1', displayNumber: 3 },
    { id: '2', name: 'Pump' },
  ]
  expect(controllerScheduleFieldLabel(field, outputs)).toBe(label)
})
