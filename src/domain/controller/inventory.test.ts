/*
 * Checks how a page of controllers and lamps is read and how the abilities of a device are read.
 * One valid controller and one valid lamp serve as the base, with several values placed at the
 * very end of their range. Small helpers change a single nested field, so that a refusal can be
 * traced to that field. A page is accepted or refused as a whole, and its items must belong to the
 * yard that was asked for.
 */
import { expect, test } from 'vitest'
import { refusalsOfSpoiled } from '../spoiled.fixture'
import { ControllerContractError } from './fields'
import { parseControllerControlAvailability, parseControllerInventoryPage } from './inventory'

const id = (digit: string) => `${digit.repeat(8)}-0000-4000-8000-000000000000`
const yardId = id('1')
const observedAt = '2026-03-01T08:00:00+00:00'
/**
 * A reading is a value with the time it was observed. Both are null when nothing has been seen.
 */
const seen = <Value>(value: Value) => ({ value, observedAt })
const unseen = { value: null, observedAt: null }

/**
 * Both ends of the temperature range are 2700, since a range of a single value is allowed.
 */
const control = {
  preview: true,
  master: false,
  effect: true,
  stopEffect: false,
  outputs: { '1': true },
  power: true,
  brightness: true,
  color: false,
  temperature: { minimumKelvin: 2700, maximumKelvin: 2700 },
}
/**
 * The start values are the largest that fit: 4294967295 is 2^32 - 1, and 18446744073709551615 is
 * 2^64 - 1, which a double cannot hold exactly and which therefore travels as text.
 */
const energy = {
  energyMWh: '0',
  startTimestamp: 4_294_967_295,
  endTimestamp: null,
  startSystime: '18446744073709551615',
  endSystime: null,
}
/**
 * The apparent power is exactly 2^62, the upper limit for a meter, and has no time. A value
 * without a time is accepted, but a time without a value is refused below.
 */
const root = {
  softwareVersionString: seen('1.4.0'),
  rssiDbm: seen(-120),
  carrierDetect: seen(true),
  rmsVoltageMv: seen('230000'),
  rmsCurrentMa: unseen,
  activePowerMw: seen('-15'),
  apparentPowerMva: { value: '4611686018427387904', observedAt: null },
  powerFactor: seen(-10_000),
  frequencyMilliHz: seen(50_000),
  cumulativeEnergyImported: seen(energy),
}
/**
 * The report must list all three outputs in this order; a reversed or shortened list is refused
 * below.
 */
const outputs = ['1', '2', '3'].map((outputId) => ({ outputId, on: seen(outputId === '2') }))
const controllerState = { stateVersion: 7, outputs, light: null, root }
const controller = {
  deviceId: id('2'),
  yardId,
  name: '',
  areaId: null,
  homeVisible: true,
  kind: 'multi-channel-controller',
  parentDeviceId: null,
  online: 'online',
  control,
  topology: 'root',
  warning: null,
  reported: controllerState,
}
/**
 * 254 is the highest level. Hue and saturation stay unseen because this lamp is white, and even a
 * hue of 0 would be refused for it.
 */
const light = {
  on: seen(true),
  level: seen(254),
  hue: unseen,
  saturation: unseen,
  temperatureMireds: seen(65_279),
  colorMode: seen('cct'),
  effect: null,
}
const lampState = { stateVersion: null, outputs: [], light }
/**
 * The empty name and the null parent come from the controller fixture. Only a controller has to
 * have a null parent; a lamp may have one.
 */
const lamp = {
  ...controller,
  deviceId: id('3'),
  kind: 'tw-light',
  topology: 'missing',
  warning: 'binding_unavailable',
  reported: lampState,
}
/**
 * Wraps items in an otherwise valid page for the same yard, so that a refusal can only come from
 * the items.
 */
const pageOf = (...items: unknown[]) => parseControllerInventoryPage({ items, nextCursor: null }, yardId)

test('a page gives its controllers and lamps as listed', () => {
  const page = { items: [controller, lamp], nextCursor: id('9') }
  expect(parseControllerInventoryPage(page, yardId)).toEqual(page)
  // A missing control is read as null and the extra key is dropped. A missing report is refused
  // instead, as a case below shows.
  expect(pageOf({ ...lamp, control: undefined, reported: null, extra: 1 }).items).toEqual([
    { ...lamp, control: null, reported: null },
  ])
  // The same colour readings are refused for 'tw-light'; the kind decides whether they fit.
  const coloured = {
    ...lampState,
    light: { ...light, hue: seen(0), saturation: seen(9), colorMode: seen('rgb') },
  }
  expect(pageOf({ ...lamp, kind: 'rgbtw-light', reported: coloured }).items[0]?.reported).toEqual(coloured)
})

test('a page is refused whole for one faulty entry', () => {
  // The key nextCursor is required even when there is no further page to name.
  expect(() => parseControllerInventoryPage({ items: [] }, yardId)).toThrow(ControllerContractError)
  expect(() => pageOf(lamp, lamp)).toThrow(ControllerContractError)
  // The first item is valid, but one item from another yard is enough to refuse the page.
  expect(() => pageOf(controller, { ...lamp, yardId: id('2') })).toThrow(ControllerContractError)
})

/**
 * These helpers spread the valid record at every level and put the change innermost, so everything
 * around it stays correct.
 */
const withLight = (change: object) => ({
  ...lamp,
  reported: { ...lampState, light: { ...light, ...change } },
})
const withRoot = (change: object) => ({
  ...controller,
  reported: { ...controllerState, root: { ...root, ...change } },
})
const withEnergy = (change: object) => withRoot({ cumulativeEnergyImported: seen({ ...energy, ...change }) })

// 'A bound controller' and 'a lamp as root' test the two directions of one rule: a controller is
// the root, and nothing else is. Several numbers lie one step beyond a limit, such as level 255 or
// a meter reading of 2^62 + 1.
test.each([
  ['a controller below another', { ...controller, parentDeviceId: id('4') }],
  ['a bound controller', { ...controller, topology: 'bound' }],
  ['a lamp as root', { ...lamp, topology: 'root' }],
  ['no warning', { ...lamp, warning: undefined }],
  ['no report', { ...lamp, reported: undefined }],
  [
    'outputs out of order',
    { ...controller, reported: { ...controllerState, outputs: outputs.toReversed() } },
  ],
  ['two outputs', { ...controller, reported: { ...controllerState, outputs: outputs.slice(0, 2) } }],
  ['a controller with a light', { ...controller, reported: { ...controllerState, light } }],
  ['a null telemetry', { ...controller, reported: { ...controllerState, root: null } }],
  ['a lamp with an output', { ...lamp, reported: { ...lampState, outputs: outputs.slice(0, 1) } }],
  ['a light without effect key', withLight({ effect: undefined })],
  ['a time without a value', withLight({ hue: { value: null, observedAt } })],
  ['level 255', withLight({ level: seen(255) })],
  ['level 12.5', withLight({ level: seen(12.5) })],
  ['0 mireds', withLight({ temperatureMireds: seen(0) })],
  ['a hue of a white lamp', withLight({ hue: seen(0) })],
  ['a colour mode of a white lamp', withLight({ colorMode: seen('rgb') })],
  ['a positive signal strength', withRoot({ rssiDbm: seen(1) })],
  ['a meter beyond 2^62', withRoot({ rmsVoltageMv: seen('4611686018427387905') })],
  ['a blank version', withRoot({ softwareVersionString: seen(' ') })],
  ['negative energy', withEnergy({ energyMWh: '-1' })],
  ['a timestamp beyond 32 bits', withEnergy({ startTimestamp: 4_294_967_296 })],
])('refuses %s', (_fault, item) => {
  expect(() => pageOf(item)).toThrow(ControllerContractError)
})

test('what a device can do is true only when the cloud says exactly so', () => {
  // A 'yes' and a missing key are both read as false here, without refusing the record.
  expect(parseControllerControlAvailability({ ...control, preview: 'yes', master: undefined })).toEqual({
    ...control,
    preview: false,
  })
  // These fields are read strictly: a missing range, a range upside down, an unknown output or a
  // value that is no boolean refuses the whole record.
  for (const change of [
    { temperature: undefined },
    { temperature: { minimumKelvin: 3000, maximumKelvin: 2700 } },
    { outputs: { '4': true } },
    { outputs: { '1': 'on' } },
    { power: 1 },
  ]) {
    expect(() => parseControllerControlAvailability({ ...control, ...change })).toThrow(
      ControllerContractError,
    )
  }
})

test('whatever an answer holds, it is refused in one way', () => {
  const readPage = (page: unknown) => parseControllerInventoryPage(page, yardId)
  const page = { items: [controller, lamp], nextCursor: null }
  expect(refusalsOfSpoiled(readPage, page)).toEqual(['Invalid controller request'])
})
