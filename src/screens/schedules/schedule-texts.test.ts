/*
 * Checks the wording that users meet around schedules: the lines of a schedule's card, the zones
 * named per action, the choice of schedules for a device or output, and the message after a failed
 * save. Schedules come from one factory that gives a valid daily schedule, and a test overrides
 * just the fields it is about. The functions under test take plain data, so no store or screen is
 * rendered. Expected texts are English and mostly compared in full, which makes a changed
 * translation fail here as well as changed logic.
 */
import { beforeAll, expect, test } from 'vitest'
import { CorvaneError } from '../../cloud'
import {
  CloudScheduleBlackError,
  CloudScheduleDeliveryError,
  CloudScheduleUnsupportedError,
  type MultiChannelController,
} from '../../cloud-control'
import type { ScheduleAction, ScheduleDefinition, ScheduleTargetRef } from '../../domain'
import { initI18nForTests } from '../../i18n'
import { ScheduleTableFullError } from '../../light-protocol'
import { deviceScheduleSaveError } from '../../state/schedules'
import {
  actionLines,
  buildScheduleCardCopy,
  filterSchedulesForTarget,
  scheduledLightStateDetail,
} from './schedule-card-copy'

// The expectations below are English sentences, so the language has to be set before the first
// test runs.
beforeAll(() => initI18nForTests('en'))

/**
 * An action without any light state, at 18:00. Tests spread it to add a state, another kind or
 * outputs, so several actions in one schedule share the id 'on'.
 */
const on: ScheduleAction = { id: 'on', kind: 'power-on', time: { kind: 'clock', hour: 18, minute: 0 } }

/**
 * Overrides are shallow: a given target, repeatRule or actions list replaces the default as a
 * whole. The default has neither deliveryBinding nor deviceScheduleBinding, which the source line
 * of a card depends on.
 */
const schedule = (changes: Partial<ScheduleDefinition> = {}): ScheduleDefinition => ({
  id: 'one',
  kind: 'fixed-time',
  name: 'Evening',
  enabled: true,
  target: { kind: 'device', id: 'strip' },
  targetName: 'Patio strip',
  targetDetail: '',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [on],
  ...changes,
})

test('a card tells when, what and where a schedule runs', () => {
  const cloud = { route: 'cloud', scheduleId: '1' } as const
  // Five ways a schedule can be bound: not at all, to the cloud without a sync status, to the
  // cloud but blocked, over BLE, and by a device schedule number alone.
  const sources = [
    {},
    { deliveryBinding: cloud },
    { deliveryBinding: { ...cloud, syncStatus: 'blocked' as const } },
    { deliveryBinding: { ...cloud, route: 'ble' as const } },
    { deviceScheduleBinding: 3 },
  ].map((changes) => buildScheduleCardCopy(schedule(changes)).source)
  // The order follows the cases above. A cloud binding without a syncStatus counts as pending, not
  // as synchronized, and a bare deviceScheduleBinding reads the same as the BLE route.
  expect(sources).toEqual([
    null,
    'Cloud schedule · Pending sync',
    'Cloud schedule · Sync blocked',
    'On-device schedule',
    'On-device schedule',
  ])

  // This target with no binding is described as simulated, whereas the unbound strip above gets no
  // source at all.
  const lamps: ScheduleTargetRef = {
    kind: 'multi-channel-selection',
    parentDeviceId: 'box',
    scope: 'channel',
  }
  const look = (changes: Partial<ScheduleAction>) => ({ ...on, ...changes })
  // One action for each form of light state: brightness 69.5 is rounded to 70%, a multi-channel
  // white adds its 3000K, 'restore' gets words instead of numbers, and no state leaves just time
  // and switch. The stored name '分区 2' has to come out as 'Zone 2' in English.
  expect(
    buildScheduleCardCopy(
      schedule({
        target: lamps,
        targetName: 'Pool · 分区 2',
        actions: [
          look({ lightState: { mode: 'explicit', brightness: 69.5 } }),
          look({ multiChannelLightState: { mode: 'tw', brightness: 40, temperature: 3000 } }),
          look({ lightState: { mode: 'restore' } }),
          on,
        ],
      }),
    ),
  ).toEqual({
    repeat: 'Daily',
    target: 'Pool · Zone 2',
    source: 'Simulated execution',
    actionLines: [
      '18:00 On · 70%',
      '18:00 On · 40% · 3000K',
      '18:00 On · Keep current device state',
      '18:00 On',
    ],
  })
  const aurora = { kind: 'preset-scene', sceneId: 200 } as const
  expect(scheduledLightStateDetail({ mode: 'explicit', brightness: 70, effect: aurora })).toBe('70% · Aurora')
  expect(scheduledLightStateDetail({ mode: 'explicit' })).toBe('')
})

test('where a controller’s schedule is for several zones, each action names its own', () => {
  // Ids run against the places on purpose: id '3' is zone 1, '2' is zone 2 and '1' is zone 3. A
  // text built from the id instead of the output's name would therefore fail.
  const outputs = ['3', '2', '1'].map((id, place) => ({ id, name: `分区 ${place + 1}` }))
  // Two actions, one for output '1' and one for outputs '1' and '3'. The subject is the page on
  // which the lines are read; without it they are read on a card.
  const lines = (target: ScheduleTargetRef, subject?: ScheduleTargetRef) =>
    actionLines(
      schedule({
        target,
        actions: [
          { ...on, outputIds: ['1'] },
          { ...on, kind: 'power-off', outputIds: ['1', '3'] },
        ],
        deliveryBinding: {
          ...{ route: 'cloud', protocol: 'cloud-qel-controller', controllerId: 'box', scheduleId: 'one' },
        },
      }),
      [{ id: 'box', outputs } as MultiChannelController],
      subject,
    )
  // Output '1' is named 'Zone 3'. The second action gives '1' before '3', yet its zones read 'Zone
  // 1, Zone 3', so the order isn't that of outputIds.
  expect(lines({ kind: 'device', id: 'box' })).toEqual(['18:00 On · Zone 3', '18:00 Off · Zone 1, Zone 3'])
  // The card says which one it is.
  const zone = { kind: 'endpoint', id: '1', parentDeviceId: 'box' } as const
  // With a single endpoint as target no zone is named, not even for the second action, which also
  // switches output '3'.
  expect(lines(zone)).toEqual(['18:00 On', '18:00 Off'])
  // On the controller's own page it doesn't.
  expect(lines(zone, { kind: 'device', id: 'box' })[0]).toBe('18:00 On · Zone 3')
})

test('an output has the schedules that switch it, a controller has all of its own', () => {
  // The target stays the whole controller, and the outputs stand in the actions alone. A filter
  // that compared targets would find nothing for an output.
  const ofBox = (id: string, ...outputIds: string[]) =>
    schedule({
      id,
      target: { kind: 'device', id: 'box' },
      actions: [{ ...on, outputIds }],
      deliveryBinding: {
        route: 'cloud',
        protocol: 'cloud-qel-controller',
        controllerId: 'box',
        scheduleId: id,
      },
    })
  const all = [schedule(), ofBox('first', '1'), ofBox('both', '1', '2')]
  const idsFor = (target?: ScheduleTargetRef) => filterSchedulesForTarget(all, target).map(({ id }) => id)
  expect(idsFor({ kind: 'device', id: 'box' })).toEqual(['first', 'both'])
  // Output '2' is switched by 'both' but not by 'first', which has output '1' alone.
  expect(idsFor({ kind: 'endpoint', id: '2', parentDeviceId: 'box' })).toEqual(['both'])
  expect(idsFor({ kind: 'device', id: 'strip' })).toEqual(['one'])
  expect(idsFor()).toHaveLength(3)
  // Without a target everything is given, but in a new array, so a caller can sort or change the
  // result without touching the list it passed.
  expect(filterSchedulesForTarget(all)).not.toBe(all)
})

/**
 * Shared by three rows below: a general cloud error, the same one wrapped as a delivery error, and
 * a missing cloud binding.
 */
const cloudFailure =
  'Could not submit the cloud schedule. Check the network and cloud binding, then try again.'

// Errors are told apart by class or by the code in their message, and one by a Chinese message
// that says guests may only view schedules. The two rows with 'schedule_local_save_failed' differ
// in their cause alone: a full disk gets advice of its own. The last row isn't an Error at all and
// still has to give a usable sentence.
test.each([
  { error: new Error('light_cloud_calendar_unavailable'), text: /needs verified configuration/ },
  { error: new CorvaneError('internal_error', 'x'), text: cloudFailure },
  { error: new Error('访客仅可查看定时'), text: /permission|allowed/i },
  { error: new ScheduleTableFullError(), text: /capacity is full/ },
  {
    error: new CloudScheduleUnsupportedError('cloud-schedule-advanced-state-unsupported'),
    text: 'Set brightness and an effect for every turn-on action.',
  },
  { error: new CloudScheduleBlackError(), text: 'Black gives no light. Choose another color.' },
  {
    error: new CloudScheduleUnsupportedError('cloud-schedule-repeat-unsupported'),
    text: /not supported by the cloud/,
  },
  { error: new CloudScheduleDeliveryError(new CorvaneError('internal_error', 'x')), text: cloudFailure },
  { error: new Error('cloud_binding_missing'), text: cloudFailure },
  { error: new Error('light_schedule_unsupported'), text: /firmware does not support/ },
  { error: new Error('schedule_local_save_failed'), text: /local record/ },
  {
    error: new Error('schedule_local_save_failed', { cause: new Error('database or disk is full') }),
    text: /no storage left/,
  },
  { error: 'anything else', text: /Keep it nearby/ },
])('$error is told in words that help', ({ error, text }) => {
  // A string must match in full, a pattern in part; stringMatching lets both go through the same
  // toEqual.
  expect(deviceScheduleSaveError(error)).toEqual(
    typeof text === 'string' ? text : expect.stringMatching(text),
  )
})
