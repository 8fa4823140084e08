// The colours of the reference presets. Each falls exactly on the strip's steps: hue 0 to 65535, saturation
// and brightness 0 to 254.

import { deepFreeze } from '../deep-freeze'
import { colorFromDeviceSteps as steps } from '../strip-color'

/**
 * The arguments are hue, saturation and brightness in device steps. The first colour is about 260
 * degrees, with saturation 229 / 254 = 90.2 % and brightness 159 / 254 = 62.6 %. Three presets
 * share this list, so an edit changes them all.
 */
const dream = [steps(47331, 229, 159), steps(49959, 222, 254), steps(61139, 158, 254), steps(38988, 222, 254)]
/**
 * The last colour is white at full brightness: with saturation 0, its hue of 0 has no effect.
 */
const starlight = [steps(43690, 254, 16), steps(41506, 254, 80), steps(40959, 169, 191), steps(0, 0, 254)]
const romance = [steps(61894, 254, 48), steps(61166, 254, 159), steps(62400, 222, 254), steps(0, 95, 254)]
/**
 * A sixth of the circle is 65535 / 6 = 10922.5 steps, so 60 degrees is written as the whole step
 * 10923, and 180 degrees, at 32767.5, as 32768.
 */
const rainbow = [
  steps(0, 254, 254),
  steps(10923, 254, 254),
  steps(21845, 254, 254),
  steps(32768, 254, 254),
  steps(43690, 254, 254),
  steps(49173, 254, 254),
  steps(54613, 254, 254),
]
const neon = [steps(61423, 254, 254), steps(32768, 254, 254), steps(48487, 254, 254), steps(5483, 254, 254)]
/**
 * The first two colours are the same red at different brightness: 32 / 254 is 12.6 %, and 254 is
 * full.
 */
const newYear = [steps(0, 254, 32), steps(0, 254, 254), steps(10923, 190, 254), steps(0, 0, 254)]

/**
 * Keys are spelled as in the theme table; its four `music_` presets have no entry here. The order
 * and number of colours are part of a preset, so repeated colours, as at the end of `snowfall`,
 * and black, as at the start of `fire`, must stay. Rainbow lists have seven colours,
 * `celebration_confetti` has five and the others four. Presets are recognised by a fingerprint
 * made from reference colours in device steps, so a difference of a single step counts.
 */
export const referencePresetColors = deepFreeze({
  aurora: [steps(38229, 203, 40), steps(28399, 221, 183), steps(41157, 206, 254), steps(49959, 222, 254)],
  ocean_waves: [steps(40959, 254, 32), steps(39594, 254, 127), steps(34588, 254, 191), steps(32768, 63, 254)],
  sunrise: [steps(0, 254, 8), steps(2731, 254, 127), steps(4797, 254, 254), steps(0, 0, 254)],
  sunset: [steps(2731, 254, 64), steps(3427, 254, 254), steps(61617, 222, 254), steps(47786, 203, 159)],
  fire: [steps(0, 0, 0), steps(0, 254, 127), steps(2056, 254, 254), steps(10923, 47, 254)],
  candle: [steps(0, 254, 16), steps(3656, 238, 254), steps(10923, 111, 254), steps(0, 0, 254)],
  snowfall: [steps(40959, 254, 64), steps(39594, 169, 191), steps(0, 0, 254), steps(0, 0, 254)],
  spring_flow: [steps(25486, 254, 48), steps(26214, 231, 175), steps(15887, 215, 207), steps(10923, 95, 254)],
  dream_breathe: dream,
  dream_crossfade: dream,
  starlight_twinkle: starlight,
  firefly: [steps(21845, 254, 16), steps(18204, 218, 112), steps(13856, 174, 254), steps(10923, 63, 254)],
  warm_white_breathe: [steps(0, 0, 16), steps(0, 0, 80), steps(0, 0, 159), steps(0, 0, 254)],
  moonlight_wave: [steps(40959, 254, 64), steps(40049, 152, 159), steps(0, 0, 254), steps(0, 0, 254)],
  romance_pulse: romance,
  pastel_cloud: [
    steps(64159, 127, 254),
    steps(45888, 158, 254),
    steps(37095, 158, 254),
    steps(10923, 111, 254),
  ],
  rainbow_cycle: rainbow,
  rainbow_chase: rainbow,
  starlight_comet: starlight,
  neon_dual_comet: neon,
  neon_scanner: neon,
  dream_wipe: dream,
  rainbow_marquee: rainbow,
  new_year_fireworks: newYear,
  christmas_marquee: [steps(0, 0, 0), steps(0, 254, 254), steps(21845, 254, 254), steps(0, 0, 175)],
  halloween_twinkle: [
    steps(60074, 254, 16),
    steps(4112, 254, 254),
    steps(49173, 254, 254),
    steps(19661, 254, 159),
  ],
  new_year_fireworks_plus: newYear,
  romance_breathe: romance,
  celebration_confetti: [
    steps(0, 254, 254),
    steps(10188, 222, 254),
    steps(35466, 254, 254),
    steps(51914, 254, 254),
    steps(0, 0, 254),
  ],
  ice_snowfall: [steps(40959, 254, 64), steps(38207, 254, 254), steps(32768, 31, 254), steps(0, 0, 254)],
  autumn_flow: [steps(3641, 254, 48), steps(3972, 254, 175), steps(7053, 222, 254), steps(10923, 63, 254)],
  neon_multi_chase: neon,
})
