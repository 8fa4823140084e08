/*
 * Checks both validators at their edges: limits count as inside, a missing or NaN coordinate is no
 * position, and a blank or invented zone name is unknown.
 */
import { expect, test } from 'vitest'
import { validYardCoordinates, validYardTimeZone } from './yard-place'

test.each([
  [{ longitude: 180, latitude: -90 }, true],
  [{ longitude: 0, latitude: 90.1 }, false],
  [{ longitude: Number.NaN, latitude: 0 }, false],
  [{ longitude: 0 }, false],
  [null, false],
])('%j is a position: %j', (position, isValid) => {
  expect(validYardCoordinates(position)).toBe(isValid)
})

test.each([
  ['Asia/Tokyo', true],
  [' ', false],
  ['Moon/Base', false],
])('the zone %j is known: %j', (timeZone, isKnown) => {
  expect(validYardTimeZone(timeZone)).toBe(isKnown)
})
