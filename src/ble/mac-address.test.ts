/*
 * Checks the three ways to obtain a MAC address: from text, from six bytes and from manufacturer
 * data. Whatever doesn't qualify reads as null.
 */
import { expect, test } from 'vitest'
import { bleMacAddressFromBytes, normalizeBleMacAddress, standardManufacturerMacAddress } from './mac-address'

const mac = 'D4:C1:38:F0:1B:2E'

test.each([
  ['d4c138f01b2e', mac],
  [' d4:c1:38:f0:1b:2e ', mac],
  ['D4：C1：38：F0：1B:2E', mac],
  ['00:00:00:00:00:00', '00:00:00:00:00:00'],
  ['D4-C1-38-F0-1B-2E', null],
  ['D4:C1:38:F0:1B', null],
  ['D4C1:38F0:1B2E', null],
  ['D4:C1:38:F0:1B:2G', null],
])('the text "%s" reads as %s', (text, expected) => {
  expect(normalizeBleMacAddress(text)).toBe(expected)
})

// Bytes may arrive signed, so -2 reads as FE. An odd first byte marks a group address, which no
// single device has.
test.each([
  [[0, 26, 125, 218, 113, 19], '00:1A:7D:DA:71:13'],
  [[-2, 0, 0, 0, 0, 1], 'FE:00:00:00:00:01'],
  [[1, 2, 3, 4, 5, 6], null],
  [[0, 0, 0, 0, 0, 0], null],
  [[-1, -1, -1, -1, -1, -1], null],
  [[2, 2, 3, 4, 5], null],
])('the bytes %j read as %s', (bytes, expected) => {
  expect(bleMacAddressFromBytes(bytes)).toBe(expected)
})

// The address follows the two leading bytes, and the surplus 153 is ignored. 213 is odd and
// therefore refused.
test.each([
  [[1, 1, 212, 193, 56, 240, 27, 46, 153], mac],
  [[1, 2, 212, 193, 56, 240, 27, 46], null],
  [[1, 1, 212, 193, 56, 240, 27], null],
  [[1, 1, 213, 193, 56, 240, 27, 46], null],
  [null, null],
])('the manufacturer data %j holds %s', (bytes, expected) => {
  expect(standardManufacturerMacAddress(bytes)).toBe(expected)
})
