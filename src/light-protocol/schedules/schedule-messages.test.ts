/*
 * Checks schedules on their way to the wire and back. Sample schedules are encoded, turned into
 * bytes, decoded and compared, and one is also compared node by node with a tree built by hand.
 * Damaged bytes must never yield a schedule that breaks the rules. Further tests cover run
 * statuses, the answers that don't count as success, and the dimming of a recipe.
 */
import { expect, test } from 'vitest'
import { Qel, type QelInvokeResponse, QelStatusError, type TlvNode, tlv } from '../qel'
import { decodeTlv, encodeTlv } from '../qel/tlv-bytes'
import { readDamaged } from '../random-bytes.fixture'
import { recipeTemplateForBuiltinSceneId } from '../recipes'
import { type QelSchedule, scaleQelScheduleRecipeBrightness, validateQelSchedule } from './schedule'
import {
  decodeQelScheduleRunStatus,
  decodeQelScheduleTable,
  encodeQelSchedule,
  qelAddSchedule,
  qelRemoveAllSchedules,
  qelRemoveSchedule,
  qelUpdateSchedule,
  requireQelScheduleSuccess,
} from './schedule-messages'

const recall = { groupId: 7, sceneId: 1 }
/**
 * The last minute of the day and a name beyond ASCII, so that both the split into hour and minute
 * and the UTF-8 text are put to the test.
 */
const weekly: QelSchedule = {
  id: 7,
  name: 'Evening 园',
  enabled: true,
  type: 'weekly',
  weekdayMask: 0x7f,
  transitions: [{ timeReference: 'fixedTime', minuteOfDay: 1439, offsetMinutes: 0, ...recall }],
}
/**
 * The lowest offset allowed, which shows that negative numbers survive the trip.
 */
const solar: QelSchedule = {
  ...weekly,
  id: 8,
  enabled: false,
  transitions: [{ timeReference: 'sunset', minuteOfDay: 0, offsetMinutes: -240, ...recall }],
}
/**
 * `repeatYearly` is spelled out because decoding always sets it for a date range, and the result
 * is compared with this object. The end is the highest 32-bit number.
 */
const dates: QelSchedule = {
  ...weekly,
  id: 9,
  type: 'dateRange',
  weekdayMask: 0,
  startEpochSeconds: 1,
  endEpochSeconds: 4294967295,
  repeatYearly: false,
}
const table = tlv.array([weekly, solar, dates].map((schedule) => encodeQelSchedule(schedule)))

test('a table reads back as it was written', () => {
  expect(decodeQelScheduleTable(decodeTlv(encodeTlv(table)))).toEqual([weekly, solar, dates])
})

test('half an emoji at the end of a name spoils neither the schedule nor its table', () => {
  // Half a surrogate pair becomes U+FFFD, which takes three bytes. With 29 letters that makes 32,
  // just the limit, so the decoded name passes validation again.
  const schedule = { ...weekly, name: `${'x'.repeat(29)}\ud83c` }
  const bytes = encodeTlv(tlv.array([encodeQelSchedule(schedule)]))
  expect(decodeQelScheduleTable(decodeTlv(bytes))).toEqual([{ ...schedule, name: `${'x'.repeat(29)}\ufffd` }])
})

// An update also sends the id as a field of its own, yet the error must still be the validator's.
test.each([qelAddSchedule, qelUpdateSchedule])('%o checks the schedule first', (build) => {
  const message = 'scheduleId must be an integer between 1 and 65535'
  expect(() => build({ ...weekly, id: -1 })).toThrow(new RangeError(message))
})

test('a schedule on the wire', () => {
  // Minute 1439 is sent as hour 23 and minute 59. The offset is sent even though it is 0.
  const time = tlv.struct(
    [tlv.uint(0, 0), tlv.int(0, 1), tlv.struct([tlv.uint(23, 0), tlv.uint(59, 1)], 2)],
    0,
  )
  const action = tlv.struct(
    [
      tlv.uint(0, 0),
      tlv.struct([tlv.uint(Qel.endpoint, 1), tlv.uint(7, 2), tlv.uint(1, 3), tlv.uint(0, 4)], 1),
    ],
    1,
  )
  const week = tlv.struct([tlv.uint(0x7f, 0), tlv.array([tlv.struct([time, action])], 1)], 5)
  // Tag 0 is how the schedule sits in an add request; in a table it has no tag.
  expect(encodeQelSchedule(weekly, 0)).toEqual(
    tlv.struct([tlv.uint(7, 0), tlv.bool(true, 2), tlv.utf8('Evening 园', 3), tlv.uint(0, 4), week], 0),
  )
})

test('a damaged table fails or holds valid schedules only', () => {
  const read = readDamaged(encodeTlv(table), (copy) => decodeQelScheduleTable(decodeTlv(copy)))
  // Makes sure that some copies could be read at all, or the loop below would check nothing.
  expect(read).not.toEqual([])
  for (const schedule of read.flat()) validateQelSchedule(schedule)
})

/**
 * Without an argument the field with tag 3 is left out entirely.
 */
const run = (errorCode?: TlvNode) =>
  tlv.struct([tlv.uint(7, 0), tlv.uint(100, 1), tlv.uint(1, 2), ...(errorCode ? [errorCode] : [])])

test('an error code may be missing or null', () => {
  const runs = decodeQelScheduleRunStatus(tlv.array([run(), run(tlv.null(3)), run(tlv.uint(5, 3))]))
  expect(runs.map(({ errorCode }) => errorCode)).toEqual([null, null, 5])
  // Nine entries are one more than allowed.
  expect(() => decodeQelScheduleRunStatus(tlv.array(Array(9).fill(run())))).toThrow(
    'qel_schedule_run_status_limit',
  )
})

/**
 * The values get the tags 0, 1 and so on by position. Without values `fields` is null, as in an
 * answer that only confirms.
 */
const answer = (item: number, ...fields: number[]): QelInvokeResponse => ({
  path: { endpoint: Qel.endpoint, cluster: Qel.universalSchedule, item },
  fields: fields.length > 0 ? tlv.struct(fields.map((value, tag) => tlv.uint(value, tag))) : null,
})

// The first number of an answer is its command. An add is answered with id and status, so 7, 5 is
// the right id with status 5, while the answer to removing all holds the status alone.
test.each([
  ['another command', qelAddSchedule(weekly), answer(1), 'qel_schedule_response_path'],
  ['no fields', qelAddSchedule(weekly), answer(0), 'qel_schedule_business_response_missing'],
  ['another id', qelAddSchedule(weekly), answer(0, 8, 0), 'qel_schedule_response_id'],
  ['a status', qelAddSchedule(weekly), answer(0, 7, 5), new QelStatusError(5)],
  ['a status for all', qelRemoveAllSchedules(), answer(4, 5), new QelStatusError(5)],
  ['needless fields', qelRemoveSchedule(7), answer(2, 0), 'qel_schedule_status_response_fields'],
])('%s is no success', (_, request, response, error) => {
  expect(() => requireQelScheduleSuccess(request, response)).toThrow(error)
})

test('brightness scales with rounding, all else stays', () => {
  const recipe = recipeTemplateForBuiltinSceneId(216)?.recipe
  if (!recipe) throw new Error('template missing')
  const [unit] = recipe.units
  const scaled = scaleQelScheduleRecipeBrightness(recipe, 50)
  // Brightness 254 gives (254 * 50 + 50) / 100 = 127.5, cut to 127; 253 gives exactly 127.
  expect(scaled.units[0]?.colors.map(({ brightness }) => brightness)).toEqual(Array(7).fill(127))
  expect(scaled.units[0]).toMatchObject({ effect: unit?.effect, speed: unit?.speed })
  // At 100 percent the rounding must not shift a brightness.
  expect(scaleQelScheduleRecipeBrightness(recipe, 100)).toEqual(recipe)
})
