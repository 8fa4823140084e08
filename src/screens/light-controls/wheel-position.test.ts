/*
 * Checks the way from a point on the wheel to a colour, and back again.
 */
import { expect, test } from 'vitest'
import { wheelColorAt, wheelPlaceOf } from './wheel-position'

// Halfway down lies 105.5 - 73 = 32.5 from the middle at saturation 0.5.
test.each([
  ['the top', { x: 73, y: 0 }, 0, 1],
  ['the right', { x: 146, y: 73 }, 90, 1],
  ['far beyond the right', { x: 273, y: 73 }, 90, 1],
  ['halfway down', { x: 73, y: 105.5 }, 180, 0.5],
])('%s of the wheel', (_, point, hue, saturation) => {
  const color = wheelColorAt(point, 146)
  expect(color.hue).toBeCloseTo(hue)
  expect(color.saturation).toBeCloseTo(saturation)
})

test('the middle of the wheel is white, and the cursor sits where it was picked', () => {
  expect(wheelColorAt({ x: 73, y: 73 }, 146).saturation).toBe(0)
  // The changed `value` shows that brightness doesn't move the cursor.
  const place = wheelPlaceOf({ ...wheelColorAt({ x: 50, y: 90 }, 146), value: 0.4 }, 146)
  expect(place.x).toBeCloseTo(50)
  expect(place.y).toBeCloseTo(90)
})
