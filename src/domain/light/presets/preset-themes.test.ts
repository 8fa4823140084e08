/*
 * Pins down which colours a preset gives under each catalogue revision, and which error code a
 * refused request carries. Expected colours are mostly compared with `toEqual` on unrounded
 * numbers, so even a reordered calculation can fail here by its last digits. The last test guards
 * the shared theme table against callers who change what they received.
 */
import { expect, test } from 'vitest'
import {
  lightStripPresetCatalogRevision as appRevision,
  lightStripPaletteDraftRevision,
  lightStripReferenceRevision as referenceRevision,
} from '../revisions'
import { toDeviceColor } from '../strip-color'
import { lightStripPresetCatalog, presetDefinition, presetEditable } from './preset-catalog'
import {
  lightStripPresetThemes,
  presetColorsForRevision,
  resolveLightStripPresetColors,
} from './preset-themes'

test('every preset has a theme, and takes a custom colour where its settings say so', () => {
  // Both key lists are sorted because only membership matters, not the order of entries in either
  // map.
  expect([...lightStripPresetThemes.keys()].toSorted()).toEqual(
    [...lightStripPresetCatalog.keys()].toSorted(),
  )
  for (const [key, { customColorSlots }] of lightStripPresetThemes) {
    // `editable` is a set of bits, so the colour bit is masked out. The key is passed as the
    // message, to name the preset that disagrees.
    const editable = presetDefinition(key)?.editable ?? 0
    expect((editable & presetEditable.colors) !== 0, key).toBe(customColorSlots > 0)
  }
})

const hsb = (hueDegrees: number, saturationPercent: number, brightnessPercent: number) => ({
  mode: 'hueSaturation',
  hueDegrees,
  saturationPercent,
  brightnessPercent,
})

test('colours come from the theme or from the reference', () => {
  expect(presetColorsForRevision('aurora', null, appRevision)).toEqual([
    hsb(160, 85, 80),
    hsb(195, 90, 90),
    hsb(275, 80, 85),
  ])
  const reference = presetColorsForRevision('aurora', null, referenceRevision)
  // These are device steps turned back into units: 38229 of 65535 is 210.0014 degrees, 203 of 254
  // is 79.92 %, and 40 of 254 is 15.75 %.
  expect(reference[0]).toEqual(hsb(210.0013733119707, 79.92125984251969, 15.748031496062993))
  expect(reference.map(toDeviceColor)).toMatchObject([
    { hue: 38_229, saturation: 203, brightness: 40 },
    { hue: 28_399, saturation: 221, brightness: 183 },
    { hue: 41_157, saturation: 206, brightness: 254 },
    { hue: 49_959, saturation: 222, brightness: 254 },
  ])
})

test.each([
  ['romance_pulse', '#FF00FF', [hsb(300, 100, 100), hsb(300, 100, 100)]],
  ['romance_pulse', '#ff00ff', [hsb(300, 100, 100), hsb(300, 100, 100)]],
  ['dream_breathe', '#808080', [hsb(0, 0, 50.19607843137255)]],
  ['dream_breathe', '#ffff00', [hsb(60, 100, 100)]],
  ['dream_breathe', '#00ffff', [hsb(180, 100, 100)]],
  ['dream_breathe', '#ff0080', [hsb(329.88235294117646, 100, 100)]],
  ['dream_breathe', '#000000', [hsb(0, 0, 0)]],
])('%s in %s', (key, customColor, colors) => {
  expect(presetColorsForRevision(key, customColor, appRevision)).toEqual(colors)
  // A custom colour replaces the preset's own colours, so both revisions must give the same
  // result.
  expect(presetColorsForRevision(key, customColor, referenceRevision)).toEqual(colors)
})

// Keys are case-sensitive, and the same wrong key gets a different code under each revision. The
// text ending in a line break checks that the pattern covers the whole input.
test.each([
  ['aurora', '#ff0000', appRevision, 'preset_color'],
  ['sunset', '#ff0000', referenceRevision, 'preset_color'],
  ['dream_breathe', '#fff', appRevision, 'preset_color'],
  ['dream_breathe', 'ffa500', appRevision, 'preset_color'],
  ['dream_breathe', '#ffa5000', appRevision, 'preset_color'],
  ['dream_breathe', '#ggg000', appRevision, 'preset_color'],
  ['dream_breathe', '#ffa500\n', appRevision, 'preset_color'],
  ['Aurora', null, appRevision, 'preset_key'],
  ['Aurora', null, referenceRevision, 'preset_catalog_revision'],
  ['music_rhythm', null, referenceRevision, 'preset_catalog_revision'],
  ['aurora', null, lightStripPaletteDraftRevision, 'preset_catalog_revision'],
])('%s in %j of revision %s fails with %s', (key, customColor, revision, code) => {
  expect(() => presetColorsForRevision(key, customColor, revision)).toThrow(code)
})

test('colours that were handed out can be changed', () => {
  const [color] = resolveLightStripPresetColors('candle')
  // Without copies, this write would reach the shared table, or throw if the colour were frozen.
  if (color) color.brightnessPercent = 1
  expect(resolveLightStripPresetColors('candle')).toEqual([hsb(35, 65, 65)])
})
