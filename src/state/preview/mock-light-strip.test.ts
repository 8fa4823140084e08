/*
 * Runs commands against a fresh simulated strip and checks both the receipts and the state left
 * behind. Each test gets its own store with a clock that moves only when told to, so the expiry of
 * a previewed length can be tested to the millisecond. The first tests cover single commands and
 * painting, the next ones the path of a length from preview to commit, cancel or expiry. The last
 * ones cover refusals, reset and the device record built from the runtime.
 */
import { describe, expect, test } from 'vitest'
import type { CommandAction } from '../../device-control'
import type { PlainRecord } from '../../domain'
import { createMockLocalLightDevice } from './mock-light-strip'
import { createMockLightStripStore } from './mock-light-strip-provider'

function newStrip() {
  // The starting time is arbitrary, as only differences count. The store reads the variable
  // through the closure, so pass takes effect at once.
  let time = 1_000_000
  const store = createMockLightStripStore(() => time)
  // These methods can be taken out of the state once because they read it through get and don't
  // use this.
  const { execute, readLengthConfiguration, reset } = store.getState()
  return {
    // The casts let tests send wrong or missing parameters, which the types would refuse.
    execute: (action: string, parameters: PlainRecord = {}) =>
      execute(`light.${action}` as CommandAction, parameters as never),
    length: () => readLengthConfiguration().topology,
    reset,
    // Asks the store anew each time, since a command replaces the runtime and an earlier reference
    // would show the old one.
    runtime: () => store.getState().runtime,
    lamp: () => store.getState().runtime.lamp,
    pass: (ms: number) => {
      time += ms
    },
  }
}

const blue = { red: 0, green: 0, blue: 255 }
const blueHex = { hex: '#0000FF', preset: 'color' }

// The last column names only the fields that matter to the case. Where brightness stays 72 or the
// colour #E56B53, the value sent was unusable or absent and the strip kept what it started with.
test.each<[action: string, parameters: PlainRecord, lamp: PlainRecord]>([
  ['power.set', { on: 'yes' }, { on: false }],
  ['brightness.set', { brightness: 150 }, { brightness: 100 }],
  ['brightness.set', { brightness: -5 }, { brightness: 0 }],
  ['brightness.set', { brightness: '50' }, { brightness: 72 }],
  ['color.setGlobal', { color: blue }, { colors: [blueHex], color: blueHex, stripFeature: 'color' }],
  [
    'color.setTemperature',
    { kelvin: 9000, brightnessPercent: 20 },
    { color: { hex: '#FFFFFF' }, brightness: 20 },
  ],
  ['color.setTemperature', { kelvin: 2000 }, { color: { hex: '#FFBE78' }, brightness: 72 }],
  ['scene.apply', { sceneId: 7 }, { stripFeature: 'scene', stripSceneId: 7 }],
  [
    'scene.parameters.set',
    { sceneId: 7, speed: 0, direction: 'sideways', colors: [5] },
    { speed: 1, sceneDirection: 'forward', colors: [{ hex: '#E56B53' }] },
  ],
  ['effect.stop', {}, { on: true, stripSceneId: null, effect: 'static' }],
  ['music.configure', { enabled: false }, { on: true, musicActive: false, stripFeature: 'color' }],
  [
    'music.configure',
    { enabled: true, color: blue, colorMode: 'manual' },
    { musicActive: true, stripFeature: 'music', color: blueHex },
  ],
  ['effect.applyDesign', {}, { stripFeature: 'color', brightness: 72 }],
])('%s with %j', async (action, parameters, lamp) => {
  const strip = newStrip()
  // The expected brightness and power are read after the command has run, so this checks that the
  // receipt reports the new state and not the one before.
  expect(await strip.execute(action, parameters)).toMatchObject({
    operationId: 'mock-light-strip-1',
    route: 'ble',
    status: 'confirmed',
    observation: { state: { brightness: strip.lamp().brightness, power: strip.lamp().on } },
  })
  expect(strip.lamp()).toMatchObject(lamp)
})

test('segments are painted one over the other, within the strip', async () => {
  const strip = newStrip()
  // The strip has 10 segments. The first assignment is cut off at segment 9, the second paints 9
  // again with red limited from 300 to 255, and the third ends before it starts and paints
  // nothing.
  const assignments = [
    { start: 3, end: 20, color: blue },
    { start: 9, end: 9, color: { red: 300 } },
    { start: 5, end: 2, color: {} },
  ]
  await strip.execute('color.paintSegments', { assignments })
  // Segments 0 to 2 keep the starting colour, 3 to 8 are blue and 9 is red.
  const colors = [...Array(3).fill('#E56B53'), ...Array(6).fill('#0000FF'), '#FF0000']
  expect(strip.lamp().colors.map(({ hex }) => hex)).toEqual(colors)
  expect(strip.lamp().stripFeature).toBe('segments')
})

describe('its length', () => {
  // 0 and 100 are brought to the nearest allowed length, and a missing number falls back to the
  // present 10.
  test.each([
    { totalSegments: 0, previewed: 1 },
    { totalSegments: 100, previewed: 64 },
    { totalSegments: undefined, previewed: 10 },
  ])('$totalSegments is tried as $previewed, and then committed', async ({ totalSegments, previewed }) => {
    const strip = newStrip()
    const { transactionId, result } = await strip.execute('topology.preview', { totalSegments })
    expect(result).toEqual({ previewRemainingSeconds: 120, effectiveCutUnits: previewed })
    // While on trial, only the effective length differs from the committed one. The flags go from
    // 12 to 13 as the preview's flag is added.
    const tried = { committedCutUnits: 10, effectiveCutUnits: previewed, flags: 13 }
    expect(strip.length()).toMatchObject({ ...tried, previewRemainingSeconds: 120, topologyRevision: 1 })

    expect(await strip.execute('topology.commit', { transactionId })).toMatchObject({ status: 'confirmed' })
    // The commit makes both lengths equal, takes the preview's flag away and raises the revision
    // from 1 to 2.
    const committed = { committedCutUnits: previewed, effectiveCutUnits: previewed, flags: 12 }
    expect(strip.length()).toMatchObject({ ...committed, previewRemainingSeconds: 0, topologyRevision: 2 })
  })

  test('is what it was after a cancel, in two minutes, and for an older token', async () => {
    const strip = newStrip()
    const expired = { status: 'failed', errorCode: 'preview_expired' }
    const { transactionId: first } = await strip.execute('topology.preview', { totalSegments: 20 })
    // A second preview replaces the first, so the first token is refused and the trial of 30 goes
    // on.
    const { transactionId: second } = await strip.execute('topology.preview', { totalSegments: 30 })
    expect(await strip.execute('topology.commit', { transactionId: first })).toMatchObject(expired)
    expect(strip.length().effectiveCutUnits).toBe(30)
    await strip.execute('topology.cancel', { transactionId: second })
    // A cancel doesn't raise the revision, as the committed length never changed.
    expect(strip.length()).toMatchObject({ effectiveCutUnits: 10, topologyRevision: 1 })

    const { transactionId } = await strip.execute('topology.preview', { totalSegments: 30 })
    // Leaves 999 ms of the 120 seconds, shown as 1. The next 999 ms reach the limit exactly, which
    // already counts as expired.
    strip.pass(119_001)
    expect(strip.length().previewRemainingSeconds).toBe(1)
    strip.pass(999)
    expect(await strip.execute('topology.commit', { transactionId })).toMatchObject(expired)
    expect(strip.length()).toMatchObject({ effectiveCutUnits: 10, flags: 12 })
  })
})

test('it has no Wi-Fi, remembers its last program, and starts anew when it’s reset', async () => {
  const strip = newStrip()
  const failure = { status: 'failed', errorCode: 'unsupported' }
  expect(await strip.execute('wifi.provisioning.read')).toMatchObject(failure)
  // The id is sent as a number and is expected back as text.
  await strip.execute('diy.start', { programId: 5, contentHash: 'abc' })
  expect(strip.runtime()).toMatchObject({
    diyProgramId: '5',
    diyContentHash: 'abc',
    lamp: { stripFeature: 'diy' },
  })
  strip.reset()
  expect(strip.runtime()).not.toHaveProperty('diyProgramId')
  // The third number shows that the refused Wi-Fi command was counted and that the reset didn't
  // start the count again.
  expect(await strip.execute('power.set')).toMatchObject({ operationId: 'mock-light-strip-3' })
})

test('it has the records of a real strip', () => {
  const metadata = { displayName: 'Hedge', areaId: null, homeVisible: false }
  const ids = { accountId: 'account', yardId: 'yard' }
  // The ids and the metadata are expected to come through unchanged, beside the fixed id and
  // driver of the simulated strip.
  expect(createMockLocalLightDevice({ ...ids, metadata, runtime: newStrip().runtime() })).toMatchObject({
    ...ids,
    ...metadata,
    id: 'mock-real-light-strip',
    driverId: 'orvo-ble-light-strip-v2',
    // Bits 11, 12, 15 to 18, 20, 23, 25 and 27.
    capabilities: { featureBits: 0x0a97_9800, sceneParameterFeatures: 15, colorModel: 'rgbw' },
  })
})
