/*
 * Checks how the answer about a strip's present abilities is read, from the least that is accepted
 * to an answer with every part filled in. Most tests go through `controlState`, which serves one
 * canned answer and returns what the client made of it. The refusal table starts from the full
 * answer and replaces one part per row, so a failure can be traced to that part. Several values in
 * the full answer sit exactly on a limit, and the table holds the value just past it.
 */
import { expect, test } from 'vitest'
import { lightStripReferenceRevision } from '../../domain'
import { cloudAnswering } from '../cloud-answering.fixture'

const strip = { yardId: 'yard-1', deviceId: 'strip-1', requestId: 'r' }
const unavailable = { available: false, unavailableReason: 'feature_unavailable' }
/**
 * The two parts that can't be left out. `reportedPower` may be empty, but an unavailable segment
 * control has to give a reason.
 */
const least = { reportedPower: {}, segmentControl: unavailable }

async function controlState(data: object) {
  const { light } = await cloudAnswering(data)
  return light.getControlState(strip)
}

// One client makes both calls, so the two bodies can be compared in order. The first must lack the
// member.
test('the contract revision is sent only where the caller names one', async () => {
  const { light, requests } = await cloudAnswering(least)
  await light.getControlState(strip)
  await light.getControlState({ ...strip, contractRevision: 'contract' })
  expect(requests.map(({ body }) => body)).toEqual([
    { ...strip, operation: 'getControlState' },
    { ...strip, operation: 'getControlState', contractRevision: 'contract' },
  ])
})

// Three forms of absence meet here. Members of a required part become null, the colour modes
// become an empty list, and optional parts such as `musicControl` don't appear at all. The unknown
// `extra` is dropped.
test('what a strip does not tell is null or left out', async () => {
  expect(await controlState({ ...least, extra: 1 })).toEqual({
    reportedPower: { on: null, stateVersion: null, observedAt: null },
    segmentControl: { ...unavailable, activeSegmentCount: null },
    supportedColorModes: [],
  })
})

const at = '2026-01-01T00:00:00.000Z'
const level = { value: 254, observedAt: at }
/**
 * The values lie on the limits: 254 is the highest level, since 255 is refused below, and 1 is the
 * lowest colour temperature in mireds, since 0 is refused. A reading may have a value without a
 * known time, as `saturation` does.
 */
const reportedLight = {
  stateVersion: 0,
  level,
  hue: level,
  saturation: { value: 0, observedAt: null },
  colorTemperatureMireds: { value: 1, observedAt: at },
  colorMode: { value: 'hueSaturation', observedAt: at },
}
const colorShow = { stopAvailable: true, endpointId: '1', active: true, observedAt: at, stateVersion: 1 }
/**
 * The fingerprint has the greatest length allowed, 4,096 characters; the table below refuses one
 * of 4,097. Each time in `observedAt` is null on its own when it isn't known.
 */
const presetReport = {
  endpointId: '1',
  profileRevision: 'profile',
  stateVersion: null,
  active: null,
  fingerprint: 'f'.repeat(4_096),
  inputSource: null,
  observedAt: { active: at, loop: null, sequence: null, target: null },
}
/**
 * `observedAt` is free text in this report, so `yesterday` passes. The readings in `reportedLight`
 * are stricter and refuse the same word.
 */
const recipeReport = {
  fingerprint: null,
  active: null,
  profileRevision: null,
  endpointId: null,
  observedAt: 'yesterday',
  stateVersion: null,
}
const compatibility = { profileRevision: 'profile', activeSegmentCount: 60 }
const recipeControl = {
  compatibility: null,
  canExecute: true,
  canReadRecipe: false,
  doodleAvailable: false,
  abiRevision: null,
}
/**
 * Equal limits describe a strip with one fixed colour temperature, and such a range must be
 * accepted.
 */
const standardControl = {
  brightness: true,
  hueSaturation: true,
  colorTemperature: { minimumKelvin: 2_700, maximumKelvin: 2_700 },
}
/**
 * Every optional part is present, and the members are already in the form that the reader returns,
 * so the answer can be compared with itself. The group 65,279 is the highest one allowed.
 */
const full = {
  reportedPower: { on: true, stateVersion: 0, observedAt: 'yesterday' },
  segmentControl: { available: true, activeSegmentCount: 60, unavailableReason: null },
  supportedColorModes: ['colorTemperature', 'hueSaturation'],
  deviceInformation: { firmwareVersion: '1.2', serialNumber: null, thingId: 'thing-1' },
  debugMode: false,
  segmentCompatibility: compatibility,
  recipeState: { status: 'unavailable', recipe: null, reason: null, snapshot: null },
  recipeControl,
  sceneQueryControl: { available: true, groups: [0, 65_279] },
  musicControl: { available: true, abiRevision: null },
  presetControl: { catalogRevision: lightStripReferenceRevision, availableKeys: ['fire', 'candle'] },
  standardControl,
  recipeReport,
  presetReport,
  colorShow,
  reportedLight,
}

test('everything that a strip tells is kept', async () => {
  expect(await controlState(full)).toEqual(full)
})

// Only the keys are emptied. The unknown revision is kept, and the rest of the state is read as
// usual instead of being refused.
test('a strip with an unknown preset catalog offers no presets', async () => {
  const presetControl = { catalogRevision: 'tomorrow', availableKeys: ['fire'] }
  expect(await controlState({ ...full, presetControl })).toEqual({
    ...full,
    presetControl: { catalogRevision: 'tomorrow', availableKeys: [] },
  })
})

// Each change replaces a whole part, because the spread is shallow: `{ available: true }` leaves a
// segment control without its count. The key `lava` is refused even under the unknown revision
// `tomorrow`, where the known key `fire` would only lead to an empty list. `compatibility:
// undefined` fails because that member may be null but not missing.
test.each([
  { reportedPower: { stateVersion: 1.5 } },
  { segmentControl: { available: true } },
  { segmentControl: { available: true, activeSegmentCount: 0 } },
  { segmentControl: { available: false, activeSegmentCount: 12 } },
  { supportedColorModes: null },
  { supportedColorModes: ['xy'] },
  { deviceInformation: null },
  { deviceInformation: { firmwareVersion: '1.2' } },
  { debugMode: null },
  { recipeControl: { ...recipeControl, compatibility: undefined } },
  { sceneQueryControl: { available: true, groups: [65_280] } },
  { sceneQueryControl: { available: true, groups: [1, 1] } },
  { presetControl: { catalogRevision: 'tomorrow', availableKeys: ['lava'] } },
  { presetControl: { catalogRevision: 'tomorrow', availableKeys: ['fire', 'fire'] } },
  { standardControl: { ...standardControl, colorTemperature: undefined } },
  { standardControl: { ...standardControl, colorTemperature: { minimumKelvin: 0, maximumKelvin: 1 } } },
  { standardControl: { ...standardControl, colorTemperature: { minimumKelvin: 2, maximumKelvin: 1 } } },
  { reportedLight: { ...reportedLight, level: { value: 255 } } },
  { reportedLight: { ...reportedLight, level: {} } },
  { reportedLight: { ...reportedLight, colorTemperatureMireds: { value: 0 } } },
  { reportedLight: { ...reportedLight, hue: { value: 1, observedAt: 'yesterday' } } },
  { colorShow: { ...colorShow, endpointId: null } },
  { presetReport: { ...presetReport, fingerprint: 'f'.repeat(4_097) } },
  { presetReport: { ...presetReport, inputSource: 'radio' } },
])('one bad part spoils the whole state: %j', async (change) => {
  await expect(controlState({ ...full, ...change })).rejects.toEqual(
    new Error('light-command-v1 returned an invalid response'),
  )
})
