/*
 * Compares chosen bands of several gradients with exact colour strings, and checks that each
 * gradient has 28 bands. The rows cover a single colour, both hex lengths, opacity, a colour name
 * that isn't read, and explicit locations.
 */
import { expect, test } from 'vitest'
import { gradientBands } from './gradient-bands'

// Band 9 stands at 9 / 27, a third of the way, so black to white gives 255 / 3 = 85.
test.each([
  { colors: ['#D4A65D'], bands: { 0: 'rgba(212, 166, 93, 1)', 27: 'rgba(212, 166, 93, 1)' } },
  {
    colors: ['#000', '#ffffff'],
    bands: { 0: 'rgba(0, 0, 0, 1)', 9: 'rgba(85, 85, 85, 1)', 27: 'rgba(255, 255, 255, 1)' },
  },
  {
    colors: ['rgba(10,20,30,0.5)', 'rgb(10, 20, 30)'],
    bands: { 0: 'rgba(10, 20, 30, 0.5)', 13: 'rgba(10, 20, 30, 0.741)' },
  },
  { colors: ['tomato', '#fa0'], bands: { 0: 'rgba(0, 0, 0, 0)', 27: 'rgba(255, 170, 0, 1)' } },
  {
    colors: ['#000', '#900', '#fff'],
    locations: [0.2, 0.5, 0.8],
    bands: {
      0: 'rgba(0, 0, 0, 1)',
      5: 'rgba(0, 0, 0, 1)',
      22: 'rgba(255, 255, 255, 1)',
      27: 'rgba(255, 255, 255, 1)',
    },
  },
])('$colors at $locations', ({ colors, locations, bands }) => {
  const drawn = gradientBands(colors, locations)
  expect(drawn).toHaveLength(28)
  for (const [band, color] of Object.entries(bands)) expect(drawn[Number(band)]).toBe(color)
})
