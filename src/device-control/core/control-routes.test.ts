/*
 * Checks that "auto" takes the first available route in the order of priority, and that a named
 * route gives null when unavailable, even if another one is in reach.
 */
import { expect, test } from 'vitest'
import { selectControlRoute } from './control-routes'

test.each([
  { preference: 'auto', availability: { cloud: true, ble: true }, route: 'ble' },
  { preference: 'auto', availability: { lan: false, ble: false }, route: null },
  { preference: 'cloud', availability: { cloud: true, ble: true }, route: 'cloud' },
  { preference: 'lan', availability: { ble: true }, route: null },
] as const)('$preference with $availability takes $route', ({ preference, availability, route }) => {
  expect(selectControlRoute(preference, availability)).toBe(route)
})
