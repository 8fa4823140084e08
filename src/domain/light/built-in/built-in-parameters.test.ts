/*
 * Checks the code that each of the two validators returns, where null means that the value is
 * accepted. The rows start from a valid Fade, Music or doodle and change a few members, so the
 * code can be traced to the change.
 */
import { expect, test } from 'vitest'
import { validateLightStripBuiltIn, validateStripAbiUnit } from './built-in-parameters'

/**
 * Hue 360 and saturation 100 are accepted, and brightness may be a fraction.
 */
const red = { mode: 'hueSaturation', hueDegrees: 360, saturationPercent: 100, brightnessPercent: 50.5 }
const fade = {
  payloadVersion: 1,
  effect: 'Fade',
  variant: 0,
  speed: 50,
  intensity: 70,
  direction: 'forward',
  paletteId: 0,
  colors: [red],
}
const music = { ...fade, effect: 'Music', sensitivity: 50 }
const doodle = { ...fade, effect: 'Doodle', role: 'fill' }

// A doodle fails by its shape here, because `role` is no member of a built-in effect. For Fade, a
// sensitivity of null counts as given and is refused. The last row breaks variant, speed and
// colours at once: the variant is checked first, so its code is the one returned.
test.each([
  [fade, null],
  [music, null],
  [null, 'builtin_shape'],
  [[], 'builtin_shape'],
  [doodle, 'builtin_shape'],
  [{ ...fade, payloadVersion: '1' }, 'builtin_version'],
  [{ ...fade, effect: 'Doodle' }, 'builtin_effect'],
  [{ ...fade, effect: 'constructor' }, 'builtin_effect'],
  [{ ...fade, variant: 4 }, 'builtin_variant'],
  [{ ...music, sensitivity: 101 }, 'builtin_sensitivity'],
  [{ ...fade, sensitivity: null }, 'builtin_sensitivity'],
  [{ ...fade, speed: 0.5 }, 'builtin_parameters'],
  [{ ...fade, direction: 'up' }, 'builtin_direction'],
  [{ ...fade, paletteId: 1 }, 'builtin_palette'],
  [{ ...fade, colors: [] }, 'builtin_colors'],
  [{ ...fade, colors: Array(9).fill(red) }, 'builtin_colors'],
  [{ ...fade, variant: 9, speed: 900, colors: [] }, 'builtin_variant'],
])('effect %j gives %s', (value, code) => {
  expect(validateLightStripBuiltIn(value)).toBe(code)
})

// The tested colour stands second, after a valid one, so checking only the first would not pass.
// The rows pin the limits: kelvin ends between 15.25 and 15.26, and x is a whole number up to
// 65,279.
test.each([
  [{ mode: 'colorTemperature', kelvin: 15.26, brightnessPercent: 0 }, null],
  [{ mode: 'colorTemperature', kelvin: 15.25, brightnessPercent: 0 }, 'builtin_color'],
  [{ mode: 'xy', x: 65_279, y: 0, brightnessPercent: 100 }, null],
  [{ mode: 'xy', x: 65_280, y: 0, brightnessPercent: 100 }, 'builtin_color'],
  [{ mode: 'xy', x: 0.5, y: 0, brightnessPercent: 100 }, 'builtin_color'],
  [{ ...red, brightnessPercent: 100.1 }, 'builtin_color'],
  [{ ...red, kelvin: 2700 }, 'builtin_color'],
  [{ ...red, mode: 'rgb' }, 'builtin_color'],
])('colour %j gives %s', (color, code) => {
  expect(validateLightStripBuiltIn({ ...fade, colors: [red, color] })).toBe(code)
})

// Doodle variant 4 passes as Breath, which goes up to 4, and fails on the doodle's own limit of 3.
// Flow variant 3 runs only from the centre, so the "forward" inherited from `fade` is refused.
test.each([
  [doodle, null],
  [{ ...doodle, role: 'edge' }, 'doodle_role'],
  [{ ...doodle, inputSource: 'device' }, 'doodle_role'],
  [{ ...doodle, variant: 4 }, 'builtin_variant'],
  [{ ...doodle, variant: 0, direction: 'ping-pong' }, null],
  [{ ...doodle, variant: 1, direction: 'reverse' }, 'builtin_direction'],
  [{ ...fade, role: 'fill' }, 'doodle_role'],
  [{ ...music, inputSource: 'device' }, null],
  [{ ...music, inputSource: 'phone' }, 'music_input_unsupported'],
  [{ ...fade, inputSource: 'device' }, 'music_input_unsupported'],
  [{ ...fade, effect: 'Flow', variant: 3 }, 'builtin_direction'],
  [{ ...fade, effect: 'Flow', variant: 3, direction: 'from-center' }, null],
  [{ ...fade, effect: 'Flow', variant: 2 }, null],
  [{ ...fade, effect: 'Flow', variant: 2, colors: [red, red] }, 'builtin_single_color'],
])('recipe unit %j gives %s', (value, code) => {
  expect(validateStripAbiUnit(value)).toBe(code)
})
