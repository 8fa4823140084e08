/*
 * Checks which lighting a new group starts with and which lighting may be saved, for light strips
 * and for controller lamps. Strip cases describe each strip by how it differs from a fully capable
 * one; these become control states, then the capabilities that all of them share, and the default
 * and validity functions are asked about the result. Lamp cases skip that step and hand the lamps
 * straight to their own pair of functions. The fixtures fill in only part of the real types and
 * are cast, so code that begins to read a further field finds undefined there until the builders
 * supply it.
 */
import { describe, expect, test } from 'vitest'
import type { LightControlState } from '../../cloud'
import {
  lightStripAbiRevision,
  lightStripReferenceRevision,
  type StripEffectRecord,
  stripEffectCompilerRevision,
} from '../../domain'
import type { GroupDeviceOption } from '../../state/unified-groups'
import { controllerGroupLightingDefault, controllerGroupLightingIsValid } from './lamp-group-lighting'
import {
  colorIntent,
  commonStripGroupLightingCapabilities,
  type StripLightingIntent,
  stripGroupLightingDefault,
  stripGroupLightingIsValid,
  stripGroupSavedEffectIsValid,
  stripSceneLightingIntent,
  whiteIntent,
} from './strip-group-lighting'

const range = (minimumKelvin: number, maximumKelvin: number) => ({ minimumKelvin, maximumKelvin })
const all = { brightness: true, hueSaturation: true, colorTemperature: range(2700, 6500) }
const none = { brightness: false, hueSaturation: false, colorTemperature: null }

/**
 * Partial of either shape, so that a case may set colorTemperature to a range or to null.
 */
type Strip = Partial<typeof all | typeof none> & { keys?: string[]; revision?: string }

/**
 * Whatever a case names replaces the value from all: {} is a strip that can do everything but has
 * no scenes, and { colorTemperature: null } loses only white.
 */
const stateOf = ({ keys = [], revision = lightStripReferenceRevision, ...control }: Strip) =>
  ({
    standardControl: { ...all, ...control },
    presetControl: { catalogRevision: revision, availableKeys: keys },
  }) as unknown as LightControlState

/**
 * Strips and states are matched by position, and the index serves as id. A null strip stays null
 * among the states, which stands for a strip whose state is unknown.
 */
const commonOf = (...strips: (Strip | null)[]) =>
  commonStripGroupLightingCapabilities(
    strips.map((_, index) => ({ id: String(index) })),
    strips.map((strip) => strip && stateOf(strip)),
  )

describe('light strips', () => {
  // Ranges are intersected: 2000 to 5000 and 3000 to 7000 share 3000 to 5000, and white starts at
  // the low end, 3000. In the scene case both strips list fire first, yet ocean_waves is expected,
  // so the order of availableKeys doesn't decide which common scene is first.
  test.each<{ name: string; strips: (Strip | null)[]; expected: unknown }>([
    { name: 'a strip that is unknown leaves nothing', strips: [{}, null], expected: null },
    {
      name: 'white wins over colour, in the common range',
      strips: [{ colorTemperature: range(2000, 5000) }, { colorTemperature: range(3000, 7000) }],
      expected: [{ operation: 'setBrightness', brightness: 50 }, whiteIntent(3000, 50)],
    },
    {
      name: 'a strip without white leaves colour',
      strips: [{}, { colorTemperature: null }],
      expected: [
        { operation: 'setBrightness', brightness: 50 },
        colorIntent({ hueDegrees: 0, saturationPercent: 100 }, 50),
      ],
    },
    {
      name: 'a range that the controls never show is none',
      strips: [{ ...none, colorTemperature: range(6800, 7000) }],
      expected: null,
    },
    {
      name: 'scenes alone give the first common one',
      strips: [
        { ...none, keys: ['fire', 'ocean_waves', 'aurora'] },
        { ...none, keys: ['fire', 'ocean_waves'] },
      ],
      expected: [stripSceneLightingIntent({ key: 'ocean_waves' })],
    },
    {
      name: 'scenes of another catalog are no common ones',
      strips: [
        { ...none, keys: ['fire'] },
        { ...none, keys: ['fire'], revision: 'other' },
      ],
      expected: null,
    },
  ])('$name', ({ strips, expected }) => {
    const capabilities = commonOf(...strips)
    const lighting = stripGroupLightingDefault(capabilities)
    expect(lighting).toEqual(expected)
    // Ties the two functions together: a default must itself pass as valid, and null, where there
    // is no default, must not.
    expect(stripGroupLightingIsValid(capabilities, lighting)).toBe(expected !== null)
  })

  const fire = stripSceneLightingIntent({ key: 'fire' })
  const dim: StripLightingIntent = { operation: 'setBrightness', brightness: 1 }

  // Brightness may stand alone or go before a scene, but an empty list, a repeated operation or a
  // scene together with white is refused. Most other rows spoil a single value of an otherwise
  // acceptable intent, such as brightness 0, hue 361 or a custom colour without its '#'.
  test.each<[isValid: boolean, lighting: unknown[]]>([
    [true, [dim]],
    [true, [dim, { ...fire, customColor: '#aBcDeF' }]],
    [true, [whiteIntent(6500, 100)]],
    [false, []],
    [false, [dim, dim]],
    [false, [fire, whiteIntent(3000, 50)]],
    [false, [whiteIntent(3000, 0)]],
    [false, [whiteIntent(2600, 50)]],
    [false, [colorIntent({ hueDegrees: 361, saturationPercent: 100 }, 50)]],
    [false, [{ operation: 'setGlobalColor', color: { mode: 'xy', x: 0.3, y: 0.3, brightnessPercent: 50 } }]],
    [false, [{ ...fire, customColor: 'aBcDeF' }]],
    [false, [{ ...fire, direction: 'sideways' }]],
    [false, [{ ...fire, catalogRevision: 'other' }]],
    [false, [{ ...fire, key: 'aurora' }]],
    [false, [{ operation: 'dance' }]],
  ])('may be saved: %s for %j', (isValid, lighting) => {
    // One strip with the full range and only the fire scene: 2600 K fails because the range begins
    // at 2700, and aurora because the strip doesn't offer it.
    const capabilities = commonOf({ keys: ['fire'] })
    expect(stripGroupLightingIsValid(capabilities, lighting as StripLightingIntent[])).toBe(isValid)
  })

  test('a saved effect suits only strips of the shape that it was made for', () => {
    const strip = { id: 'fence' }
    const withSegments = (activeSegmentCount: number) =>
      ({ segmentCompatibility: { profileRevision: 'p1', activeSegmentCount } }) as LightControlState
    // The revisions come from the same constants as the app's own, so the cases below differ only
    // in the strips' segment counts and in whether a state is known.
    const effect = {
      id: 'e1',
      revision: 1,
      schemaVersion: 1,
      abiRevision: lightStripAbiRevision,
      compilerRevision: stripEffectCompilerRevision,
      catalogRevision: lightStripReferenceRevision,
      profileRevision: null,
      content: {
        schemaVersion: 1,
        kind: 'segment',
        segmentCount: 2,
        assignments: [{ index: 0, rgb: [255, 0, 0], relativeBrightness: 255 }],
      },
    } as unknown as StripEffectRecord
    // The same strip stands in for every member; only the states vary, one for each argument.
    const suits = (...states: (LightControlState | null)[]) =>
      stripGroupSavedEffectIsValid(
        states.map(() => strip),
        states,
        effect,
      )
    expect(suits(withSegments(2))).toBe(true)
    // One strip that doesn't fit is enough to refuse the effect for the whole group: it is made
    // for 2 segments, and the second strip has 3.
    expect(suits(withSegments(2), withSegments(3))).toBe(false)
    expect(suits(withSegments(2), null)).toBe(false)
    // A group without strips is refused too, although a plain check of every member would pass on
    // an empty list.
    expect(suits()).toBe(false)
  })
})

describe('controller lamps', () => {
  // Colour and effects follow from the type unless a case overrides them through control, which is
  // spread last.
  const lamp = (type: 'tw' | 'rgbtw', control: object) =>
    ({
      type,
      endpoint: {
        cloud: {
          control: {
            power: true,
            preview: true,
            brightness: true,
            color: type === 'rgbtw',
            effect: type === 'rgbtw',
            temperature: range(2700, 6500),
            ...control,
          },
        },
      },
    }) as unknown as GroupDeviceOption

  // The two white lamps share 3000 to 5700 K, hence 3000. A colour lamp starts with a colour
  // although it has a white range as well.
  test.each([
    {
      name: 'white lamps begin at the warm end of what they share',
      lamps: [lamp('tw', {}), lamp('tw', { temperature: range(3000, 5700) })],
      expected: { mode: 'cct', kelvin: 3000, brightness: 50, speed: 60 },
    },
    { name: 'white lamps that share none', lamps: [lamp('tw', { temperature: null })], expected: null },
    {
      name: 'colour lamps begin red',
      lamps: [lamp('rgbtw', {})],
      expected: { mode: 'single', colors: [{ hue: 0, saturation: 100 }], brightness: 50, speed: 60 },
    },
    { name: 'lamps without a preview', lamps: [lamp('rgbtw', { preview: false })], expected: null },
  ])('$name', ({ lamps, expected }) => {
    expect(controllerGroupLightingDefault(lamps)).toEqual(expected)
  })

  test('a look needs what it is made of from every lamp', () => {
    const red = { hue: 0, saturation: 100 }
    const single = { mode: 'single' as const, colors: [red], brightness: 50, speed: 60 }
    const cycle = { ...single, mode: 'cycle' as const, colors: [red, red] }
    // Both lamps can show colour, but the second has no effects. So single suits the pair, while
    // cycle passes only once slice leaves the first lamp alone.
    const lamps = [lamp('rgbtw', {}), lamp('rgbtw', { effect: false })]
    expect(controllerGroupLightingIsValid(lamps, single)).toBe(true)
    expect(controllerGroupLightingIsValid(lamps, cycle)).toBe(false)
    expect(controllerGroupLightingIsValid(lamps.slice(0, 1), cycle)).toBe(true)
    // Single takes exactly one colour here, and the next check shows that a field unknown to the
    // settings is refused rather than ignored.
    expect(controllerGroupLightingIsValid(lamps, { ...single, colors: [red, red] })).toBe(false)
    expect(controllerGroupLightingIsValid(lamps, { ...single, note: 1 } as typeof single)).toBe(false)
    expect(controllerGroupLightingIsValid([lamp('tw', {})], single)).toBe(false)
    expect(controllerGroupLightingIsValid(lamps, null)).toBe(false)
  })
})
