/*
 * Checks how a lamp's lighting, power and editor values are worked out from its command history
 * and its last report. Most cases build operations with the shared fixture, vary the target, time
 * or outcome, and compare the result with values written out by hand. Histories are often handed
 * over newest first, so that a result can only be right if the code sorts them itself. The small
 * actions defined at the top are combined in the tables, and their numbers differ so that each
 * expected value can be traced to one command.
 */
import { expect, test } from 'vitest'
import type {
  ControllerAction,
  ControllerLightReport,
  ControllerOperation,
  ControllerPreviewSettings,
} from '../../../domain'
import { group, id, lamp, lampIds, lampItem, operation, output } from '../controller.fixture'
import {
  controllerLampPower,
  controllerLastExecutedAction,
  controllerLightValues,
  controllerPreviewSelection,
  controllerStaticPreview,
  restoreControllerLighting,
} from './lighting-memory'

const red = { hue: 0, saturation: 100 }
const blue = { hue: 240, saturation: 100 }
/**
 * Speed and colour differ from those of the cycle below, which shows whether a value was
 * remembered or is a default.
 */
const defaults: ControllerPreviewSettings = { mode: 'single', brightness: 50, speed: 60, colors: [red] }
const cycle: ControllerPreviewSettings = { mode: 'cycle', brightness: 80, speed: 10, colors: [blue, red] }

const preview: ControllerAction = { kind: 'preview', settings: cycle }
const effect: ControllerAction = {
  kind: 'effect',
  recipe: { mode: 'pulse', brightness: 70, speed: 5, colors: [blue] },
}
const dim: ControllerAction = { kind: 'brightness', percent: 30 }
const warm: ControllerAction = { kind: 'temperature', kelvin: 3000 }
const paint: ControllerAction = { kind: 'color', ...blue }
const stop: ControllerAction = { kind: 'stop-effect' }
const off: ControllerAction = { kind: 'power', on: false }

/** One second apart, each with a number of its own. */
const history = (...actions: ControllerAction[]) =>
  actions.map((action, index) => {
    // The index fills a single digit, so a history can hold at most ten actions. The same index
    // makes the operation id, by which the expected source and stop are found.
    const time = `2026-05-01T10:00:0${index}Z`
    return operation({ target: lamp, action, operationId: id(index), createdAt: time, claimedAt: time })
  })

// Here source and stopped are indexes into actions. A row that leaves out complete expects true,
// which takes a preview or an effect somewhere in the history; brightness, temperature or colour
// alone leave it false.
test.each<{
  actions: ControllerAction[]
  settings: object
  source?: number
  stopped?: number
  complete?: boolean
}>([
  { actions: [], settings: defaults, complete: false },
  { actions: [off, stop], settings: defaults, stopped: 1, complete: false },
  { actions: [dim], settings: { ...defaults, brightness: 30 }, source: 0, complete: false },
  {
    actions: [preview, dim, warm, off],
    settings: { mode: 'cct', brightness: 30, speed: 10, kelvin: 3000 },
    source: 2,
  },
  {
    actions: [effect, stop],
    settings: { mode: 'pulse', brightness: 70, speed: 5, colors: [blue] },
    source: 0,
    stopped: 1,
  },
  {
    actions: [stop, preview, paint],
    settings: { mode: 'single', brightness: 80, speed: 10, colors: [blue] },
    source: 2,
  },
])('after $actions.length commands the lamp shows $settings', (expected) => {
  const { actions, settings, source, stopped, complete = true } = expected
  const moment = (index: number) => ({ operationId: id(index), createdAt: `2026-05-01T10:00:0${index}Z` })
  // The history is reversed to prove that creation time decides. An undefined source or stop
  // matches a missing property, because toEqual treats the two alike.
  expect(restoreControllerLighting(history(...actions).reverse(), lamp, defaults)).toEqual({
    settings,
    complete,
    source: source === undefined ? undefined : moment(source),
    stopped: stopped === undefined ? undefined : moment(stopped),
  })
})

test('only what this target has carried out counts', () => {
  const elsewhere = operation({ target: { kind: 'child', childDeviceId: lampIds[1] }, action: preview })
  // The fixture marks it terminal, so it is the failed execution alone that rules it out.
  const failed = operation({ target: lamp, action: preview, executionStatus: 'failed' })
  const forGroup = operation({ target: group, action: dim })
  const operations = [elsewhere, failed, forGroup]
  expect(restoreControllerLighting(operations, lamp, defaults)).toEqual({
    settings: defaults,
    complete: false,
  })
  // The revision differs from the 4 in the operation, yet its brightness of 30 is found: a group
  // is the same target whatever its revision.
  const { settings } = restoreControllerLighting(operations, { ...group, expectedRevision: 9 }, defaults)
  expect(settings.brightness).toBe(30)
})

// Each pair tests another step of the comparison. In the first, both times cut to .123 and the
// longer fractions decide; in the second, cutting without rounding keeps .123999 before .124. The
// third is 10:00:00.5 in UTC, which a comparison of texts would put last. The fourth pair is the
// same instant, so the operation id decides.
test.each([
  ['2026-05-01T10:00:00.1234Z', '2026-05-01T10:00:00.12345Z'],
  ['2026-05-01T10:00:00.123999Z', '2026-05-01T10:00:00.124Z'],
  ['2026-05-01T12:00:00.5+02:00', '2026-05-01T10:00:01Z'],
  ['2026-05-01T10:00:00Z', '2026-05-01T10:00:00.000Z'],
])('%s comes before %s', (earlier, later) => {
  const [first, second] = history(dim, { kind: 'brightness', percent: 90 })
  if (!first || !second) throw new Error('no history')
  // The later one stands first, so 90 wins only if the list is sorted before the commands are
  // applied.
  const operations = [
    { ...second, createdAt: later },
    { ...first, createdAt: earlier },
  ]
  expect(restoreControllerLighting(operations, lamp, defaults).settings.brightness).toBe(90)
})

const reported = <Value>(value: Value | null) => ({ value, observedAt: null })
/**
 * The level 127 comes out as 50 percent and the hue 127 as 180 degrees; 250 mireds are 1,000,000 /
 * 250 = 4000 kelvin. The saturation has no value, to show that null is passed on rather than
 * converted.
 */
const light: ControllerLightReport = {
  on: reported(true),
  level: reported(127),
  hue: reported(127),
  saturation: reported<number>(null),
  temperatureMireds: reported(250),
  colorMode: reported('cct' as const),
  effect: null,
}

test('reported levels become percent, kelvin and degrees', () => {
  expect(controllerLightValues(light)).toEqual({ brightness: 50, kelvin: 4000, hue: 180, saturation: null })
  expect(controllerLightValues(null)).toEqual({ brightness: null, kelvin: null, hue: null, saturation: null })
})

test('an editor starts from the report and from what was claimed after it', () => {
  const select = (...actions: ControllerAction[]) =>
    controllerPreviewSelection(history(...actions).reverse(), lampIds[0], light)
  // Brightness, kelvin and hue come from the report. Saturation 100 and speed 60 are the
  // fallbacks, as the report has neither.
  const start = { brightness: 50, kelvin: 4000, hue: 180, saturation: 100, speed: 60 }
  expect(select(off, stop)).toEqual(start)
  // The cycle sets brightness 80, speed 10 and its first colour, blue; the later dimming then
  // replaces only the brightness. Kelvin stays as reported, since a coloured preview has none.
  expect(select(preview, dim)).toEqual({ brightness: 30, kelvin: 4000, ...blue, speed: 10 })
  expect(select(warm, effect, paint)).toEqual({ brightness: 70, kelvin: 3000, ...blue, speed: 5 })
  // Without operations and report only the fallbacks are left, and kelvin has none, so it stays
  // null.
  expect(controllerPreviewSelection(null, group, null)).toEqual({ ...start, kelvin: null, hue: 0 })
})

// The report says off at 2, so a command counts only when updated after that, carried out, and of
// a kind that switches the light; dimming doesn't. A group command counts only if this very lamp
// confirmed it.
test.each<[hour: number, ControllerAction, Partial<ControllerOperation>, isOn: boolean]>([
  [1, { kind: 'power', on: true }, { target: lamp }, false],
  [3, { kind: 'power', on: true }, { target: lamp }, true],
  [3, { kind: 'power', on: true }, { target: lamp, executionStatus: 'failed' }, false],
  [3, dim, { target: lamp }, false],
  [3, preview, { target: group, memberConfirmations: [{ deviceId: lampIds[0], confirmed: true }] }, true],
  [3, preview, { target: group, memberConfirmations: [{ deviceId: lampIds[0], confirmed: false }] }, false],
  [3, preview, { target: group, memberConfirmations: [{ deviceId: lampIds[1], confirmed: true }] }, false],
])('a lamp that was off at 2 and was told at %d %o with %o is on: %s', (hour, action, changes, isOn) => {
  const time = (at: number) => `2026-05-01T0${at}:00:00Z`
  const off = { ...light, on: { value: false, observedAt: time(2) } }
  const cloud = lampItem(lampIds[0], { reported: { stateVersion: 1, outputs: [], light: off } })
  // The hour goes into updatedAt, because that is what is compared with the time of the report;
  // the claim time only orders commands among themselves.
  const operations = [operation({ action, updatedAt: time(hour), ...changes })]
  expect(controllerLampPower({ id: lampIds[0], cloud }, operations)).toBe(isOn)
})

test('a steady light is previewed as a colour or a white', () => {
  expect(controllerStaticPreview({ mode: 'rgb', brightness: 5, ...blue })).toEqual({
    kind: 'preview',
    settings: { mode: 'single', brightness: 5, speed: 60, colors: [blue] },
  })
  const white = { mode: 'cct', brightness: 5, speed: 1 }
  expect(controllerStaticPreview({ ...white, kelvin: 2700 })).toMatchObject({ settings: { kelvin: 2700 } })
  // Without kelvin the value falls back to 0, which is refused when the action is parsed.
  expect(() => controllerStaticPreview(white)).toThrow('Invalid controller request')
})

test('the latest thing that a lamp did counts, not the latest that it was told', () => {
  const power = (on: boolean, hour: number, changes: Partial<ControllerOperation> = {}) =>
    operation({
      target: lamp,
      action: { kind: 'power', on },
      claimedAt: `2026-05-01T0${hour}:00:00Z`,
      ...changes,
    })
  // Power on at 4 failed and the one at 5 was for an output, so switching off at 3 is the latest
  // that the lamp did.
  const operations = [
    power(true, 2),
    power(false, 3),
    power(true, 4, { executionStatus: 'failed' }),
    power(true, 5, { target: output('1') }),
  ]
  expect(controllerLastExecutedAction(operations, lamp.childDeviceId, 'power')).toEqual({
    kind: 'power',
    on: false,
  })
  expect(controllerLastExecutedAction(operations, lamp.childDeviceId, 'color')).toBeNull()
  expect(controllerLastExecutedAction(undefined, lamp.childDeviceId, 'power')).toBeNull()
})
