/*
 * Runs commands through an app against a strip from the fixture, then compares the receipt with
 * what the strip and the journal hold. One table has commands that must change the strip, the
 * other has commands that must be refused before anything is sent. Two smaller tests look at the
 * parameters handed to `applyPreset` and at a command whose signal is aborted while the app waits.
 * Each test starts a strip of its own and alters only that one.
 */
import { expect, test } from 'vitest'
import type { LightControlState } from '../../../cloud'
import { defaultStripRecipe } from '../../../domain'
import { BUILTIN_LIGHT_SCENE_IDS } from '../../../light-protocol'
import { startStrip } from '../strip.fixture'

/**
 * Its hue is 60 × 128 / 255, about 30 degrees, at full saturation. On the strip's scale, where 254
 * stands for the whole circle, that is the 21 expected below.
 */
const orange = { red: 255, green: 128, blue: 0 }
const { aurora } = BUILTIN_LIGHT_SCENE_IDS
/**
 * Names neither a direction nor a colour mode, so `cloudMusicConfiguration` falls back to outward
 * and to the default colours unless a row adds its own.
 */
const music = { enabled: true, source: 'controller-microphone', sensitivity: 60, intensity: 40 }
/**
 * Covers segments 0 to 59, the whole of the 60 active ones. Moving the start to 1 without
 * shortening the range therefore runs past the end.
 */
const segments = { startIndex: 0, segmentCount: 60 }
const color = { mode: 'hueSaturation', hueDegrees: 240, saturationPercent: 100, brightnessPercent: 100 }
/**
 * An intent carries the profile and segment count it was made for. The refusal row that reports
 * another profile shows that a mismatch stops the command.
 */
const compatibility = { profileRevision: 'rgbw-pixel-100mm.1', activeSegmentCount: 60 }
const paint = { operation: 'paintSegments', compatibility, ranges: [{ ...segments, color }] }

// `shows` and `result` name only the fields that matter to a row, since both are matched
// partially. Percentages are rounded before they become levels up to 254: 49.6 becomes 50 and then
// 127, 40.4 becomes 40 and then 102. 4,000 kelvin is 1,000,000 / 4,000 = 250 mireds.
test.each([
  { action: 'light.brightness.set', parameters: { brightness: 49.6 }, shows: { level: 127 } },
  {
    action: 'light.color.setGlobal',
    parameters: { color: orange, brightnessPercent: 40.4 },
    shows: { colorMode: 'rgb', hue: 21, saturation: 254, level: 102 },
  },
  {
    action: 'light.color.setTemperature',
    parameters: { kelvin: 4_000, brightnessPercent: 100 },
    shows: { colorMode: 'cct', mireds: 250, level: 254 },
  },
  {
    action: 'light.color.paintSegments',
    parameters: { assignments: [{ start: 0, end: 59, color: orange }] },
    shows: { on: true },
    result: { segmentRangeCount: 1, segmentReportedReadback: 'unavailable' },
  },
  {
    action: 'light.scene.apply',
    parameters: { sceneId: aurora },
    shows: { recipe: { units: [{ parameters: { effect: 'Cloud', speed: 35 } }] } },
    result: { presetKey: 'aurora' },
  },
  {
    action: 'light.scene.parameters.set',
    parameters: { sceneId: aurora, speed: 90, colors: [orange] },
    shows: {
      recipe: { units: [{ parameters: { effect: 'Cloud', speed: 90, intensity: 65, colors: [{}] } }] },
    },
    result: { stateReadback: 'execution-only' },
  },
  {
    action: 'light.music.configure',
    parameters: { ...music, direction: 'left' },
    shows: {
      recipe: { units: [{ parameters: { effect: 'Music', direction: 'reverse', sensitivity: 60 } }] },
    },
    result: { musicConfigured: true, stateReadback: 'execution-only' },
  },
  { action: 'light.music.configure', parameters: { enabled: false }, shows: { recipe: null } },
  { action: 'light.effect.stop', parameters: {}, shows: { recipe: null } },
  {
    action: 'light.strip.execute',
    parameters: { intent: paint },
    shows: { on: true },
    result: { stateReadback: 'execution-only' },
  },
])('$action changes the strip', async ({ action, parameters, shows, result = {} }) => {
  const strip = await startStrip()
  // Gives the strip a recipe to lose. The rows that expect `recipe: null` would otherwise prove
  // little about stopping.
  strip.state.recipe = defaultStripRecipe()
  const receipt = await strip.startApp().execute(action, parameters)
  // The second argument puts the refusal's code into the test output when the status is wrong. No
  // row switches the power, hence the shared `not-applicable`.
  expect(receipt, receipt.errorMessage).toMatchObject({
    status: 'confirmed',
    result: { powerReportedReadback: 'not-applicable', ...result },
  })
  expect(strip.state).toMatchObject(shows)
})

/**
 * A complete recipe, so that the rows below can break one thing at a time: one empties `units`,
 * the other leaves it whole and reports that doodles aren't available.
 */
const doodle = {
  schemaVersion: 1,
  abiRevision: 'qel-strip-builtin-9a732a0.1',
  loopType: 'Loop',
  units: [
    {
      kind: 'builtIn',
      parameters: {
        payloadVersion: 1,
        effect: 'Doodle',
        variant: 0,
        speed: 50,
        intensity: 100,
        direction: 'forward',
        paletteId: 0,
        colors: [color],
        role: 'fill',
      },
    },
  ],
  target: { scope: 'wholeEndpoint' },
}
const recipeIntent = (recipe: object) => ({ intent: { operation: 'applyRecipe', compatibility, recipe } })
/**
 * `range` is spread last and so overrides the valid defaults, as `{ startIndex: 1 }` does.
 */
const paintIntent = (range: object) => ({ intent: { ...paint, ranges: [{ ...segments, color, ...range }] } })

type Refusal = {
  action: string
  parameters: object
  /**
   * Laid over the strip's own report one level deep: a nested object such as `standardControl`
   * must be given whole, and an explicit undefined takes a field away.
   */
  report?: Partial<LightControlState>
  code: string
}

// Each row spoils either the parameters or the report and names the code that must come back.
// 2,600 kelvin lies within the reported 2,000 to 7,000, so that row shows that the reported limits
// alone don't decide. In the last row the code is the very reason that the strip reported.
test.each<Refusal>([
  {
    action: 'light.brightness.set',
    parameters: { brightness: 50 },
    report: { standardControl: { brightness: false, hueSaturation: true, colorTemperature: null } },
    code: 'light_cloud_brightness_unsupported',
  },
  {
    action: 'light.color.setGlobal',
    parameters: { color: { ...orange, warmWhite: 10 } },
    code: 'light_cloud_color_temperature_requires_kelvin',
  },
  {
    action: 'light.color.setGlobal',
    parameters: { color: orange },
    report: { supportedColorModes: ['colorTemperature'] },
    code: 'light_cloud_color_mode_unsupported',
  },
  {
    action: 'light.color.setTemperature',
    parameters: { kelvin: 2_600, brightnessPercent: 100 },
    report: {
      standardControl: {
        brightness: true,
        hueSaturation: true,
        colorTemperature: { minimumKelvin: 2_000, maximumKelvin: 7_000 },
      },
    },
    code: 'light_cloud_color_temperature_unsupported',
  },
  {
    action: 'light.scene.apply',
    parameters: { sceneId: aurora },
    report: { presetControl: { catalogRevision: 'older', availableKeys: ['aurora'] } },
    code: 'light_cloud_preset_unsupported',
  },
  {
    action: 'light.scene.parameters.set',
    parameters: { sceneId: aurora, colors: [orange] },
    report: { recipeControl: undefined },
    code: 'light_cloud_recipe_unavailable',
  },
  {
    action: 'light.effect.stop',
    parameters: {},
    report: { colorShow: undefined },
    code: 'light_cloud_stop_unsupported',
  },
  {
    action: 'light.music.configure',
    parameters: music,
    report: { musicControl: { available: true, abiRevision: 'older' } },
    code: 'light_cloud_music_preset_unsupported',
  },
  {
    action: 'light.music.configure',
    parameters: { ...music, colorMode: 'manual' },
    code: 'music_configuration_invalid',
  },
  {
    action: 'light.music.configure',
    parameters: { ...music, colorMode: 'manual', color: { ...orange, white: 1 } },
    code: 'light_cloud_music_white_unsupported',
  },
  {
    action: 'light.strip.execute',
    parameters: { intent: paint },
    report: { segmentCompatibility: { profileRevision: 'other', activeSegmentCount: 60 } },
    code: 'recipe_topology_or_profile_changed',
  },
  {
    action: 'light.strip.execute',
    parameters: { intent: paint },
    report: { supportedColorModes: [] },
    code: 'light_segment_range_invalid',
  },
  {
    action: 'light.strip.execute',
    parameters: paintIntent({ startIndex: 1 }),
    code: 'light_segment_range_invalid',
  },
  {
    action: 'light.strip.execute',
    parameters: recipeIntent({ ...doodle, units: [] }),
    code: 'light_recipe_invalid',
  },
  {
    action: 'light.strip.execute',
    parameters: recipeIntent(doodle),
    report: {
      recipeControl: {
        compatibility,
        canExecute: true,
        canReadRecipe: true,
        doodleAvailable: false,
        abiRevision: doodle.abiRevision,
      },
    },
    code: 'light_doodle_unavailable',
  },
  {
    action: 'light.strip.execute',
    parameters: { intent: { operation: 'selfDestruct' } },
    code: 'light_cloud_action_unsupported',
  },
  {
    action: 'light.color.paintSegments',
    parameters: { assignments: [{ start: 0, end: 1, color: orange }] },
    report: {
      segmentControl: {
        available: false,
        activeSegmentCount: null,
        unavailableReason: 'reported_state_unavailable',
      },
    },
    code: 'reported_state_unavailable',
  },
])('$action is refused before anything is written: $code', async ({ action, parameters, report, code }) => {
  const strip = await startStrip()
  // Set before the app starts, so the first state that the app reads is already the altered one.
  strip.report = (state) => ({ ...state, ...report })
  const receipt = await strip.startApp().execute(action, { ...parameters })
  expect(receipt).toMatchObject({ status: 'failed', errorMessage: code })
  expect(strip.commandCount()).toBe(0)
  // An entry left in the journal would hold up the next command, though this one was never sent.
  expect(strip.journal.size).toBe(0)
})

// Null is a value here, not a gap to be filled from the preset, whose own speed is 35 in the table
// above. The direction isn't in the command and does get filled in.
test('without colours, even a setting of null replaces that of the preset', async () => {
  const strip = await startStrip()
  const sent: unknown[] = []
  // Stands in for the real call, so the parameters can be caught just as the sender hands them
  // over.
  strip.light.applyPreset = async ({ parameters }) => {
    sent.push(parameters)
    return { commandExecutionId: 'never-sent', status: 'accepted' }
  }
  await strip
    .startApp()
    .execute('light.scene.parameters.set', { sceneId: aurora, speed: null, intensity: 10 })
  // `toEqual` tells null from a missing value, and the one-element list also proves that there was
  // a single call.
  expect(sent).toEqual([{ speed: null, intensity: 10, direction: 'forward', customColor: null }])
})

// Aborting the signal must not end the wait for the outcome: the receipt has to tell success from
// failure all the same.
test.each([
  { outcome: 'succeeded', status: 'confirmed' },
  { outcome: 'failed', status: 'failed' },
] as const)('an effect that has left is followed without its screen: it has $outcome', async (end) => {
  const strip = await startStrip()
  Object.assign(strip.switches, { outcome: end.outcome, delayMs: 3_000 })
  const screen = new AbortController()
  // Aborts from within the wait, thus after the command has gone out. An abort before sending
  // would test something else.
  strip.onWait = () => screen.abort()
  const parameters = { intent: paint, producerSignal: screen.signal }
  const receipt = await strip.startApp().execute('light.strip.execute', parameters)
  expect(receipt).toMatchObject({ status: end.status })
  // Either outcome settles the command, so the strip is free for the next one.
  expect(strip.journal.size).toBe(0)
})
