/*
 * One table runs the parser over plain text, labelled text, web addresses and JSON, down to the
 * length limit of 128.
 */
import { expect, test } from 'vitest'
import { parseScannedDeviceSerialNumber } from './serial-number'

// An empty sn in an address is skipped, but in JSON it ends the search.
test.each([
  ['  STRIP-0002 ', 'STRIP-0002'],
  ['SN  =  AB 12', 'AB 12'],
  ['sn:', 'sn:'],
  ['https://x.example/q?sn=&Serial_Number=AB%2012&sn=later', 'AB 12'],
  ['https://x.example/AB12', null],
  ['https://[', null],
  ['{"id":"1","SerialNumber":"AB12","sn":"later"}', 'AB12'],
  ['{"SERIALNUMBER":12}', null],
  ['{"sn":"","serialnumber":"AB12"}', null],
  ['["sn"]', '["sn"]'],
  ['{"sn"', null],
  ['AB\t12', null],
  ['A'.repeat(128), 'A'.repeat(128)],
  ['A'.repeat(129), null],
  [' ', null],
])('%j holds the serial number %j', (text, serialNumber) => {
  expect(parseScannedDeviceSerialNumber(text)).toBe(serialNumber)
})
