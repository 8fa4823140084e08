/*
 * Checks the requests that set a light's clock and its offset from UTC, and how the answer to the
 * offset is read. The expected fields are spelled out tag by tag with `tlv` and compared with what
 * each function returns. Input out of range must throw instead of giving a request.
 */
import { expect, test } from 'vitest'
import { type QelInvokeResponse, tlv } from '../qel'
import { qelDstOffsetRequired, qelSetTimeZone, qelSetUtcTime } from './time-synchronization'

test.each([
  ['2000-01-01T00:00:00.000Z', 0],
  ['2026-01-01T00:00:00.000Z', 820_540_800_000_000],
])('%s is %i microseconds', (time, microseconds) => {
  expect(qelSetUtcTime(new Date(time)).fields).toEqual(
    tlv.struct([tlv.uint(microseconds, 0), tlv.uint(2, 1)]),
  )
})

// The first is one millisecond early and gives -1000, 2286 lies past the largest safe integer,
// which is reached in 2285, and an invalid date gives NaN.
test.each(['1999-12-31T23:59:59.999Z', '2286-01-01T00:00:00Z', 'never'])(
  '%s is no time for a light',
  (time) => {
    const message = 'matterUtcMicroseconds must be an integer between 0 and 9007199254740991'
    expect(() => qelSetUtcTime(new Date(time))).toThrow(new RangeError(message))
  },
)

test.each([-43_201, 50_401, 3600.5])('an offset of %d seconds is refused', (offset) => {
  const message = 'utcOffsetSeconds must be an integer between -43200 and 50400'
  expect(() => qelSetTimeZone(offset)).toThrow(new RangeError(message))
})

test('a zone name is sent when it is given, at most 64 bytes long', () => {
  const zone = (...name: string[]) =>
    tlv.struct([
      tlv.array(
        [tlv.struct([tlv.int(-43_200, 0), tlv.uint(0, 1), ...name.map((text) => tlv.utf8(text, 2))])],
        0,
      ),
    ])
  expect(qelSetTimeZone(-43_200).fields).toEqual(zone())
  // An empty name still goes out as field 2; only a missing one leaves the field out.
  expect(qelSetTimeZone(-43_200, '').fields).toEqual(zone(''))
  expect(qelSetTimeZone(-43_200, 'x'.repeat(64)).fields).toEqual(zone('x'.repeat(64)))
  // Only 22 characters, but three bytes each: 66 is over the limit of 64.
  expect(() => qelSetTimeZone(0, '园'.repeat(22))).toThrow('qel_timezone_name_too_long')
})

const answer = (item: number, ...values: boolean[]): QelInvokeResponse => ({
  path: { endpoint: 0, cluster: 0x38, item },
  fields: tlv.struct(values.map((value, tag) => tlv.bool(value, tag))),
})

test('the answer to a time zone is one boolean', () => {
  expect(qelDstOffsetRequired(answer(3, true))).toBe(true)
  // In turn: the answer to another command, one field too many, no fields at all.
  for (const wrong of [answer(2, true), answer(3, true, false), { ...answer(3), fields: null }]) {
    expect(() => qelDstOffsetRequired(wrong)).toThrow('qel_timezone_response_invalid')
  }
})
