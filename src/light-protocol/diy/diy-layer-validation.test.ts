/*
 * Runs whole programs through the validator and compares the complete list of error codes. Because
 * the list is compared in order, moving a rule in the validator changes the outcome of these
 * cases. Each program is the valid default with a few fields broken.
 */
import { expect, test } from 'vitest'
import { layer, programOf, rgbw } from './diy-layer.fixture'
import type { DiyLayerProgram } from './diy-layer-program'
import { validateDiyProgram } from './diy-layer-validation'

const { brightness, color, motion } = layer('a')

// One broken rule doesn't hide another: nine layers still report the bad palette of the ninth.
// With ten segments the last valid one is 9, so 10 is outside. A minimum of 101 breaks two rules,
// as a percentage and as more than the maximum of 100, while NaN as a hold breaks only the first.
test.each<[string, DiyLayerProgram, string[]]>([
  ['a default layer', programOf([layer('a')]), []],
  ['a fraction of a percent', programOf([layer('a', { motion: { ...motion, speed: 49.5 } })]), []],
  [
    'a program without anything',
    programOf([], { schemaVersion: 2, id: ' ', name: '', segmentCount: 0 }),
    [
      'diy_schema_version_unsupported',
      'diy_program_id_required',
      'diy_program_name_required',
      'diy_segment_count_invalid',
      'diy_layer_count_invalid',
    ],
  ],
  [
    'nine layers, one of them bad',
    programOf([...'abcdefgh'].map((id) => layer(id)).concat(layer('i', { palette: [] }))),
    ['diy_layer_count_invalid', 'diy_palette_count_invalid:i'],
  ],
  [
    'a repeated and a blank layer id',
    programOf([layer('a'), layer('a'), layer('  ')]),
    ['diy_layer_id_invalid', 'diy_layer_id_invalid'],
  ],
  [
    'nine colours',
    programOf([layer('a', { palette: Array(9).fill(rgbw(1, 2, 3)) })]),
    ['diy_palette_count_invalid:a'],
  ],
  [
    'two bad colours',
    programOf([layer('a', { palette: [rgbw(12.5, 0, 0), rgbw(0, 0, 0, 256)] })]),
    ['diy_color_invalid:a'],
  ],
  [
    'segments that repeat and lie outside',
    programOf([layer('a', { selectedSegments: [3, 3, 10] })]),
    ['diy_segments_duplicate:a', 'diy_segment_out_of_range:a'],
  ],
  [
    'percentages in their order',
    programOf([
      layer('a', {
        color: { ...color, hold: Number.NaN },
        brightness: { ...brightness, minimum: 101 },
        motion: { ...motion, interval: -1 },
      }),
    ]),
    [
      'diy_percent_invalid:a:colorHold',
      'diy_percent_invalid:a:brightnessMin',
      'diy_percent_invalid:a:motionInterval',
      'diy_brightness_range_invalid:a',
    ],
  ],
])('%s', (_, program, errors) => {
  // Ties both results together: a program is valid exactly when the list is empty.
  expect(validateDiyProgram(program)).toEqual({ valid: errors.length === 0, errors })
})
