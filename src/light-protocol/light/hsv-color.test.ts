/*
 * Checks the conversions between hue, saturation and value, red, green and blue, and #RRGGBB text,
 * including input outside the usual ranges and the way there and back.
 */
import { expect, test } from 'vitest'
import { hsvToRgb, rgbToHex, rgbToHsv } from './hsv-color'

const hsv = (hue: number, saturation: number, value: number) => ({ hue, saturation, value })
const rgb = (red: number, green: number, blue: number) => ({ red, green, blue })

// A hue of -30 is the same as 330. In the third row, value 0.5 gives 127.5, which rounds to 128.
test.each([
  [hsv(-30, 1, 1), rgb(255, 0, 128)],
  [hsv(360, 1, 1), rgb(255, 0, 0)],
  [hsv(30, 0.5, 0.5), rgb(128, 96, 64)],
  [hsv(120, 1.5, 2), rgb(0, 255, 0)],
  [hsv(200, 0, 1), rgb(255, 255, 255)],
])('%o lights up as %o', (color, expected) => {
  expect(hsvToRgb(color)).toEqual(expected)
})

// The channels 300, -5, 10 are first clamped to 255, 0, 10, which puts the hue at 360 - 60 × 10 /
// 255 = 357.647.
test.each([
  [rgb(0, 0, 0), hsv(0, 0, 0)],
  [rgb(255, 255, 255), hsv(0, 0, 1)],
  [rgb(255, 0, 128), hsv(329.882, 1, 1)],
  [rgb(300, -5, 10), hsv(357.647, 1, 1)],
  [rgb(0, 200, 200), hsv(180, 1, 0.784)],
])('%o lies at %o', (color, expected) => {
  const place = rgbToHsv(color)
  expect(place.hue).toBeCloseTo(expected.hue, 2)
  expect(place.saturation).toBeCloseTo(expected.saturation, 3)
  expect(place.value).toBeCloseTo(expected.value, 3)
})

test('a colour comes back from the wheel as it went', () => {
  // Six levels for each of three channels make 216 colours, with black and the greys among them,
  // where the hue carries no information.
  const steps = [0, 1, 77, 128, 254, 255]
  const colors = steps.flatMap((red) => steps.flatMap((green) => steps.map((blue) => rgb(red, green, blue))))
  for (const color of colors) expect(hsvToRgb(rgbToHsv(color))).toEqual(color)
})

test('colours are written as #RRGGBB', () => {
  expect(rgbToHex(rgb(223, 96, 75))).toBe('#DF604B')
  expect(rgbToHex(rgb(255.4, -3, 16))).toBe('#FF0010')
  // 10.5 rounds up to 11, written 0B; the padding keeps two digits for each channel.
  expect(rgbToHex(rgb(10.5, 0, 171))).toBe('#0B00AB')
})
