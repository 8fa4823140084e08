/*
 * Tries the shared readers for product keys, ids, serial numbers, times and decimal texts, and
 * then the candidate parsers built on them. Accepted values must come back unchanged, or trimmed
 * in the case of serial numbers. The refused ones are mostly near misses that break a single rule,
 * and they must throw the contract error rather than return something.
 */
import { expect, test } from 'vitest'
import { parseControllerCandidate, parseControllerSerialCandidate } from './candidates'
import {
  asDateTime,
  asUuid,
  ControllerContractError,
  canonicalControllerSerialNumber,
  decimalInteger,
} from './fields'
import { controllerProductKind, lightStripProductKey } from './products'

/**
 * Holds upper-case letters, so a reader that lowered the case would fail the comparison.
 */
const upperCaseId = '0A1B2C3D-4E5F-6071-8293-A4B5C6D7E8F9'

test('only the three controller products have a kind', () => {
  expect(controllerProductKind('K7QH6VY3JRC')).toBe('tw-light')
  // A bare property lookup would find 'constructor' on the prototype and would turn the
  // one-element array into the valid key; both must give null.
  for (const key of [lightStripProductKey, '', 'k7qh6vy3jrc', 'constructor', ['K7QH6VY3JRC'], null]) {
    expect(controllerProductKind(key)).toBeNull()
  }
})

test('ids keep their letter case and need their exact form', () => {
  expect(asUuid(upperCaseId)).toBe(upperCaseId)
  for (const id of [
    upperCaseId.replace('F9', 'G9'),
    upperCaseId.replaceAll('-', ''),
    `{${upperCaseId}}`,
    null,
  ]) {
    expect(() => asUuid(id)).toThrow(ControllerContractError)
  }
})

test('serial numbers lose surrounding space before they are measured', () => {
  // The text is 131 characters long with its no-break space, space and tab, and 128 without them,
  // so it passes only if trimming comes before measuring.
  expect(canonicalControllerSerialNumber(`\u00a0 ${'S'.repeat(128)}\t`)).toBe('S'.repeat(128))
  // The tab in 'S\t1' stands inside the text, where trimming leaves it, so the control character
  // check has to catch it.
  for (const serialNumber of ['S'.repeat(129), '  ', 'S\t1', 'S\x7f1', 12]) {
    expect(() => canonicalControllerSerialNumber(serialNumber)).toThrow('Invalid controller request')
  }
})

// The third and fourth rows have the right shape but name a day and a time that do not exist, so a
// pattern alone would not do.
test.each([
  ['2026-03-01T08:00:00Z', true],
  ['2026-03-01T08:00:00.123456+00:00', true],
  ['2026-02-30T08:00:00Z', false],
  ['2026-03-01T24:01:00Z', false],
  ['2026-03-01', false],
  ['yesterday', false],
  [1_772_352_000_000, false],
])('%s is a date and time: %s', (value, isAccepted) => {
  if (isAccepted) expect(asDateTime(value)).toBe(value)
  else expect(() => asDateTime(value)).toThrow(ControllerContractError)
})

test('decimal texts are compared as whole numbers of any size', () => {
  const limit = 1n << 62n
  // Both limits are inclusive: -2^62 passes here, and 2^62 + 1 is refused below. As doubles, 2^62
  // and 2^62 + 1 would be equal.
  expect(decimalInteger(-limit, limit)(`-${limit}`)).toBe('-4611686018427387904')
  // Signs, leading zeros and exponents are refused, which leaves each number exactly one text.
  for (const text of ['4611686018427387905', '-0', '007', '+7', '1e3', '', '0'.repeat(22), 7]) {
    expect(() => decimalInteger(-limit, limit)(text)).toThrow(ControllerContractError)
  }
})

const candidate = { thingId: 'thing-1', kind: 'tw-light', name: ' Patio ' }

test('a candidate keeps its name as given and loses keys that nobody reads', () => {
  expect(parseControllerCandidate({ ...candidate, firmware: 3 })).toEqual(candidate)
  // 200 characters is the longest thing id; 201 is refused below.
  expect(parseControllerCandidate({ ...candidate, thingId: 't'.repeat(200) }).thingId).toHaveLength(200)
})

test.each([
  { thingId: 'thing-1 ' },
  { thingId: 't'.repeat(201) },
  { thingId: 'thing\n1' },
  { thingId: '' },
  { name: '\u00a0' },
  { kind: 'light-strip' },
])('a candidate with %o is refused', (change) => {
  expect(() => parseControllerCandidate({ ...candidate, ...change })).toThrow(ControllerContractError)
})

test('only a controller is found by its serial number, given in canonical form', () => {
  const controller = { ...candidate, kind: 'multi-channel-controller', serialNumber: 'SN-1' }
  expect(parseControllerSerialCandidate(controller)).toEqual(controller)
  // ' SN-1' trims to 'SN-1', which differs from what was given, so it is refused instead of being
  // tidied.
  for (const change of [{ kind: 'tw-light' }, { serialNumber: ' SN-1' }, { serialNumber: null }]) {
    expect(() => parseControllerSerialCandidate({ ...controller, ...change })).toThrow(
      ControllerContractError,
    )
  }
})
