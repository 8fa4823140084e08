/*
 * Checks when a light's report counts as proof of a command, and how effects and colours are put
 * into comparable form. `reports` builds a full set of reports from one time, one version and one
 * fingerprint. The table then runs the same three tests on seven kinds of intent, changing only
 * how fresh the report is. Separate tests cover effects on another strip, music from the phone,
 * the exact fingerprint texts and the reading of a single colour.
 */
import { describe, expect, test } from 'vitest'
import type { LightCommandStatus, LightControlState, PresetReport, ReportedLight } from '../../cloud'
import { defaultStripMusicConfig, defaultStripRecipe, stripRecipeFingerprint } from '../../domain'
import type { LightIntent } from '../light-command'
import {
  configuredMusicFingerprint,
  presetIntentFingerprint,
  provesIntent,
  reportedGlobalColor,
} from './light-evidence'

const before = '2026-05-01T10:00:00Z'
const after = '2026-05-01T10:00:01Z'

type Reports = Pick<
  LightCommandStatus,
  'reportedPower' | 'colorShow' | 'reportedLight' | 'presetReport' | 'recipeReport'
>

const fire = {
  operation: 'applyPreset',
  key: 'fire',
  speed: 55,
  intensity: 70,
  direction: 'forward',
} as const
const music = { operation: 'configureMusic', configuration: defaultStripMusicConfig() } as const
const recipe = defaultStripRecipe()
const compatibility = { profileRevision: 'strip.1', activeSegmentCount: 60 }

/**
 * The values fit the intents below: level 127 is 50 % of 254, saturation 254 is 100 %, and hue 169
 * stands for 240 degrees (240 / 360 × 254 = 169.3). The preset and the recipe report share the
 * fingerprint.
 */
function reports(time: string, stateVersion: number | null, fingerprint: string | null = null): Reports {
  const attribute = <Value>(value: Value) => ({ value, observedAt: time })
  const shown = { stateVersion, endpointId: '1', profileRevision: 'strip.1', fingerprint }
  return {
    reportedPower: { on: true, stateVersion, observedAt: time },
    colorShow: { stopAvailable: true, endpointId: '1', active: false, stateVersion, observedAt: time },
    reportedLight: {
      stateVersion,
      level: attribute(127),
      hue: attribute(169),
      saturation: attribute(254),
      colorTemperatureMireds: attribute(370),
      colorMode: attribute('hueSaturation'),
    },
    presetReport: {
      ...shown,
      active: true,
      inputSource: 'device',
      observedAt: { active: time, loop: time, sequence: time, target: time },
    },
    recipeReport: { ...shown, active: true, observedAt: time },
  }
}

/**
 * The casts hide that other fields are absent. Without `presetControl` the catalog revision is
 * undefined, so presets are judged by the default catalog, as in the fingerprint that the table
 * computes.
 */
const proves = (intent: LightIntent, baseline: Reports, report: Reports) =>
  provesIntent(intent, baseline as LightControlState, report as LightCommandStatus)

const blue = {
  mode: 'hueSaturation',
  hueDegrees: 240,
  saturationPercent: 100,
  brightnessPercent: 50,
} as const

// `intent` is what the reports show, `other` what they must not prove. Stopping a show has no
// parameter to vary, so its row takes `paintSegments`, for which `provesIntent` returns false.
describe.each<{ what: string; intent: LightIntent; fingerprint?: string | null; other: LightIntent }>([
  {
    what: 'power',
    intent: { operation: 'setPower', on: true },
    other: { operation: 'setPower', on: false },
  },
  {
    what: 'brightness',
    intent: { operation: 'setBrightness', brightness: 50 },
    other: { operation: 'setBrightness', brightness: 51 },
  },
  {
    what: 'a colour',
    intent: { operation: 'setGlobalColor', color: blue },
    other: { operation: 'setGlobalColor', color: { ...blue, hueDegrees: 120 } },
  },
  {
    what: 'a preset',
    intent: fire,
    fingerprint: presetIntentFingerprint(fire),
    other: { ...fire, speed: 56 },
  },
  {
    what: 'music',
    intent: music,
    fingerprint: configuredMusicFingerprint(music.configuration),
    other: { ...music, configuration: { ...music.configuration, sensitivity: 1 } },
  },
  {
    what: 'a recipe',
    intent: { operation: 'applyRecipe', recipe, compatibility },
    fingerprint: stripRecipeFingerprint(recipe),
    other: { operation: 'applyRecipe', recipe: defaultStripRecipe('flow-0'), compatibility },
  },
  {
    what: 'the end of a show',
    intent: { operation: 'stopColorShow' },
    other: { operation: 'paintSegments', ranges: [] },
  },
])('$what', ({ what, intent, fingerprint, other }) => {
  // The baseline already shows the wanted state. A matching value is therefore not enough; only a
  // newer report can make the difference.
  const baseline = reports(before, 4, fingerprint)

  test('is proven by a newer report that shows it', () => {
    expect(proves(intent, baseline, reports(after, 5, fingerprint))).toBe(true)
    // Where the baseline has no version either, the later time alone decides.
    expect(proves(intent, reports(before, null, fingerprint), reports(after, null, fingerprint))).toBe(true)
    expect(proves(other, baseline, reports(after, 5, fingerprint))).toBe(false)
  })

  test('is not proven by an old report', () => {
    // The three reports fail for one reason each: the time is the same, the time can't be parsed
    // and so compares as not later, or version 4 does not exceed 4.
    expect(proves(intent, baseline, reports(before, 5, fingerprint))).toBe(false)
    expect(proves(intent, baseline, reports('soon', 5, fingerprint))).toBe(false)
    expect(proves(intent, baseline, reports(after, 4, fingerprint))).toBe(false)
  })

  test('only power needs no version where there was one', () => {
    expect(proves(intent, baseline, reports(after, null, fingerprint))).toBe(what === 'power')
  })
})

test('an effect counts only on the same strip, while it plays', () => {
  const baseline = reports(before, 4)
  // Each change spoils one condition of a report that would otherwise prove the effect.
  const changes: Partial<PresetReport>[] = [
    { active: false },
    { endpointId: '2' },
    { profileRevision: 'strip.2' },
  ]
  for (const change of changes) {
    const report = reports(after, 5, presetIntentFingerprint(fire))
    const presetReport = { ...(report.presetReport as PresetReport), ...change }
    expect(proves(fire, baseline, { ...report, presetReport })).toBe(false)
  }
  // This preset has no built-in effect, so its fingerprint is null. The report's is null too, and
  // two nulls must not pass for a match.
  const sunrise = { ...fire, key: 'sunrise' }
  expect(presetIntentFingerprint(sunrise)).toBeNull()
  expect(proves(sunrise, baseline, reports(after, 5, null))).toBe(false)
})

test('music heard by the phone is not what was configured', () => {
  const report = reports(after, 5, configuredMusicFingerprint(music.configuration))
  // Fingerprint, time and version would do; the input source alone makes the proof fail.
  const presetReport = { ...(report.presetReport as PresetReport), inputSource: 'phone' as const }
  expect(proves(music, reports(before, 4), { ...report, presetReport })).toBe(false)
})

// Fingerprints are compared as whole strings, so a change in the order of keys or the form of a
// number would stop them from matching. Hues run to 65535 here: 240 degrees give 240 / 360 × 65535
// = 43690, and 120 degrees give 21845. Without a sensitivity the key is left out.
test('fingerprints are texts of a fixed order', () => {
  expect(presetIntentFingerprint({ ...fire, key: 'dream_breathe', customColor: '#0000ff' })).toBe(
    '{"payloadVersion":1,"effect":"Breath","speed":55,"intensity":70,"direction":"forward","variant":0,' +
      '"paletteId":0,"colors":[{"source":1,"hue":43690,"saturation":254,"brightness":254}]}',
  )
  expect(configuredMusicFingerprint({ ...music.configuration, colors: [[0, 255, 0]] })).toBe(
    '{"payloadVersion":1,"effect":"Music","speed":50,"intensity":85,"direction":"from-center","variant":0,' +
      '"paletteId":0,"colors":[{"source":1,"hue":21845,"saturation":254,"brightness":254}],"sensitivity":70}',
  )
})

test('what a light shows as one colour', () => {
  const light = reports(after, 5).reportedLight as ReportedLight
  // Hue and saturation are still there, but the mode decides what is read. 370 mireds are
  // 1,000,000 / 370 = 2702.7, rounded to 2703 kelvin.
  const white = { ...light, colorMode: { value: 'colorTemperature' as const, observedAt: after } }
  expect(reportedGlobalColor(white)).toEqual({
    mode: 'colorTemperature',
    kelvin: 2703,
    brightnessPercent: 50,
  })
  // The hue is not compared: a whole level such as 169 need not convert back to exactly 240
  // degrees.
  expect(reportedGlobalColor(light)).toMatchObject({ saturationPercent: 100, brightnessPercent: 50 })
  const unknown = { value: null, observedAt: null }
  expect(reportedGlobalColor({ ...light, hue: unknown })).toBeNull()
  expect(reportedGlobalColor({ ...white, level: unknown })).toBeNull()
})
