/*
 * Checks the wire protocol largely by round trips: what the factory or an encoder writes is parsed
 * again and must equal the input. A write from the factory can serve as an answer because both
 * carry whole fields, while its requests hold only keys and are read with parseRequestHeaders. The
 * remaining cases probe the edges: values that a field can't hold, frames that are cut or damaged,
 * and numbers without a name.
 */
import { describe, expect, test } from 'vitest'
import { DEVICE_CAPABILITIES } from '../model/controller-model'
import { createDefaultPrograms, type TidroProgram } from '../model/programs/program'
import { createDefaultSettingsSnapshot } from '../model/settings'
import {
  DeviceCommandFactory,
  encodeFrame,
  encodeRecords,
  encodeRuntime,
  FrameStreamDecoder,
  fieldOf,
  fieldsOf,
  KLV,
  mergeRuntimeReport,
  PROGRAM_KLV,
  parseDevicePassword,
  parseFrame,
  parseProgramResponse,
  parseRecordPayload,
  parseRequestHeaders,
  parseRuntimeResponse,
  parseSettingsResponsePatch,
  recordModeLabel,
  recordResultKey,
  SETTINGS_KLV,
  splitForBle,
} from '.'

const fourSites = DEVICE_CAPABILITIES.RQ164TN
/**
 * A new factory for each call, so its first frame has message id 1. A test about consecutive ids
 * has to hold on to one instance.
 */
const factory = () => new DeviceCommandFactory(fourSites)

/**
 * Start times at both ends of the day, and a gap between sites 1 and 3, so that durations must be
 * matched by site number and not by position.
 */
const program: TidroProgram = {
  ...(createDefaultPrograms()[2] as TidroProgram),
  startTimesSeconds: [0, 21_600, 86_399],
  siteDurationsSeconds: { 1: 35_999, 3: 600 },
}

describe('frames', () => {
  test('every command has the next message id at byte 4', () => {
    const commands = factory()
    const frames = [commands.requestPassword(), commands.siteOnOff(2, true), commands.requestRuntime()]
    expect(frames.map((frame) => [...frame.subarray(0, 2), frame[4]])).toEqual([
      [0x7b, 0xcb, 1],
      [0x7b, 0xca, 2],
      [0x7b, 0xcb, 3],
    ])
    // Three ids are used up. These 252 calls take 4 to 255, so the next command wraps round to 1;
    // 0 is never given out.
    for (let count = 3; count < 255; count++) commands.requestPassword()
    expect(parseFrame(commands.siteOnOff(1, false)).messageId).toBe(1)
  })

  test('frames are found in pieces, together, and behind damaged bytes', () => {
    const first = encodeFrame('write', 1, [])
    // The message id and the battery value both equal the start byte, so the decoder meets false
    // beginnings inside a genuine frame.
    const second = encodeFrame('report', 0x7b, [fieldOf(KLV.battery, 0x7b)])
    // Byte 6 is the key id of the battery field. Changing it leaves the length right but the
    // checksum wrong, so the decoder must pass over these bytes and still find the frame behind
    // them.
    const damaged = second.with(6, 0)
    const decoder = new FrameStreamDecoder()

    // The frame has 12 bytes and comes in three pieces. Only the last piece may yield it.
    const pieces = splitForBle(second, 4).map((piece) => decoder.push(piece))
    expect(pieces.flat()).toEqual([second])
    expect(pieces.slice(0, -1).flat()).toEqual([])
    expect(decoder.push(Uint8Array.of(...first, ...second))).toEqual([first, second])
    expect(decoder.push(Uint8Array.of(9, ...damaged, ...first))).toEqual([first])

    decoder.push(second.subarray(0, 5))
    decoder.reset()
    expect(decoder.push(first)).toEqual([first])
  })

  test('a long answer that breaks off swallows none of the next ones', () => {
    // The frame is 711 bytes long: 7 around the body, 4 before the value, 700 of value. After 300
    // bytes the decoder still expects 411 more, yet it must hand out the short frame that comes
    // instead.
    const records = encodeFrame('request', 1, [{ ...KLV.records, value: new Uint8Array(700) }])
    const next = encodeFrame('write', 2, [fieldOf(KLV.result, 0)])
    const decoder = new FrameStreamDecoder()
    expect(decoder.push(records.subarray(0, 300))).toEqual([])
    const pieces = splitForBle(next, 4)
    expect(pieces.flatMap((piece) => decoder.push(piece))).toEqual([next])
    // The abandoned beginning is gone by now. Had it been kept, the bytes of this frame would have
    // been counted towards its end.
    expect(decoder.push(records)).toEqual([records])
  })

  test('a device that only ever begins frames keeps nobody busy', () => {
    // Five beginnings, each claiming a length of 65,535. The 2500 pushes bring 50,000 bytes, so
    // none of the claimed ends is ever reached. The decoder keeps just the last eight beginnings
    // open, which is 32 bytes here, and so the work for each push stays small.
    const beginnings = Uint8Array.from({ length: 20 }, (_, index) => [0x7b, 0xca, 0xff, 0xff][index % 4] ?? 0)
    const answer = encodeFrame('write', 1, [])
    const decoder = new FrameStreamDecoder()
    const startedAt = performance.now()
    for (let count = 0; count < 2500; count++) decoder.push(beginnings)
    expect(decoder.push(answer)).toEqual([answer])
    expect(performance.now() - startedAt).toBeLessThan(3000)
  })

  test('a frame that promises more than it holds is refused', () => {
    const tooLong = encodeFrame('write', 1, [{ ...KLV.battery, value: Uint8Array.of(1, 2, 3) }])
    // The header says 14 bytes and 13 are there.
    expect(() => parseFrame(tooLong.subarray(0, -1))).toThrow('tidro_frame_malformed')
    // This frame is whole and its checksum is right, but its body is only a key and a key id.
    // parseFrame finds no value length after them and refuses it.
    expect(() => parseFrame(factory().requestPassword())).toThrow('tidro_frame_malformed')
  })
})

describe('settings', () => {
  // Values at the edges of their codings: -99 and 100 are the limits of a percentage, -1 is the
  // lowest threshold, and 4,000,000,000 fits four bytes only when they are read as unsigned.
  const settings = {
    ...createDefaultSettingsSnapshot(4),
    disabledSiteMask: 5,
    manualDurationsSeconds: [5, 300, 35_999, 60],
    standby: true,
    soilSensorThreshold: -1,
    seasonAdjustmentAll: -99,
    seasonAdjustmentMonths: [-99, -1, 0, 1, 100, 0, 0, 0, 0, 0, 0, 7],
    deviceTimeSeconds: 4_000_000_000,
    timezoneOffsetSeconds: -12_600,
  }

  test('they arrive as they were sent', () => {
    // An answer repeats the kind of its command, so the answer to a request is itself of the kind
    // 'request', but with values.
    const answer = parseFrame(encodeFrame('request', 1, fieldsOf(SETTINGS_KLV, settings)))
    expect(parseSettingsResponsePatch(answer, 4)).toEqual(settings)
    expect(parseSettingsResponsePatch(answer, 2).manualDurationsSeconds).toEqual([5, 300])
  })

  test('a controller is asked only for the settings that its model has', () => {
    const small = parseRequestHeaders(new DeviceCommandFactory(DEVICE_CAPABILITIES.RQ168TN).requestSettings())
    const large = parseRequestHeaders(factory().requestSettings())
    // Thirteen is the number of members in SETTINGS_KLV.
    expect(large).toHaveLength(13)
    expect(small).toHaveLength(9)
    expect(large).toContainEqual({ key: SETTINGS_KLV.standby.key, keyId: SETTINGS_KLV.standby.keyId })
  })

  // Each case breaks one rule of its coding: above the maximum of 99, not a whole number, one more
  // than two bytes hold, two months in place of twelve, and below zero.
  test.each([
    { soilSensorThreshold: 100 },
    { seasonAdjustmentAll: 12.5 },
    { ecOpenSeconds: 65_536 },
    { seasonAdjustmentMonths: [1, 2] },
    { manualDurationsSeconds: [-1] },
  ])('%j has no place in a frame', (changes) => {
    expect(() => factory().saveSettings(changes)).toThrow(RangeError)
  })
})

describe('the running state', () => {
  // Mask 5 has bits 0 and 2 set, which stand for sites 1 and 3. These are also the sites with time
  // left.
  const runtime = {
    batteryDecivolts: 85,
    soilMoistureLevel: null,
    wiredRainWet: false,
    openSiteMask: 5,
    remainingSeconds: [100, 0, 200, 0],
    totalSeconds: [300, 0, 600, 0],
  }
  const answer = { fields: encodeRuntime(runtime) }

  test('it arrives as it was sent', () => {
    expect(parseRuntimeResponse(answer, 4, 1000)).toEqual({ ...runtime, capturedAt: 1000 })
  })

  test('a report changes only what it tells', () => {
    const before = { ...runtime, capturedAt: 1000 }
    const report = { fields: [fieldOf(KLV.siteOnOff, [3, 0]), fieldOf(KLV.battery, 70)] }
    // Thirty seconds passed between the two captures, so 100 becomes 70 and 200 becomes 170.
    // Closing site 3 clears bit 2, which turns mask 5 into 1, and the totals stay as they were.
    expect(mergeRuntimeReport(before, report, 4, 31_000)).toEqual({
      ...runtime,
      batteryDecivolts: 70,
      openSiteMask: 1,
      remainingSeconds: [70, 0, 170, 0],
      capturedAt: 31_000,
    })
  })
})

describe('programs', () => {
  test('they arrive as they were sent', () => {
    // Equality also covers the tag, which is looked up from the slot, and lastDownloadedAt, which
    // parsing sets to null.
    expect(parseProgramResponse(parseFrame(factory().downloadProgram(program, true)), 4)).toEqual(program)
  })

  test('an unusable program is null, an answer about something else gives nothing', () => {
    const written = parseFrame(factory().downloadProgram(program, false))
    // The program waters site 3, which a controller with two channels doesn't have.
    expect(parseProgramResponse(written, 2)).toBeNull()
    // The slot is the first field written, so these five are about a program, but an incomplete
    // one.
    expect(parseProgramResponse({ fields: written.fields.slice(0, 5) }, 4)).toBeNull()
    // An unreadable slot still counts as present, hence null and not undefined.
    expect(parseProgramResponse({ fields: [{ ...PROGRAM_KLV.slot, value: new Uint8Array() }] }, 4)).toBeNull()
    expect(parseProgramResponse({ fields: [] }, 4)).toBeUndefined()

    const withStarts = (count: number) => {
      const starts = {
        ...program,
        startTimesSeconds: Array.from({ length: count }, (_, minute) => 60 * minute),
      }
      return parseProgramResponse(parseFrame(factory().downloadProgram(starts, false)), 4)
    }
    // The limit on starts is applied when the answer is parsed: 30 pass and 31 make the program
    // null.
    expect(withStarts(30)?.startTimesSeconds).toHaveLength(30)
    expect(withStarts(31)).toBeNull()
  })

  test('what a controller can not hold is refused', () => {
    const everyMinusOneDays = { ...program, parameters: { ...program.parameters, intervalDays: -1 } }
    const fifthSite = { ...program, siteDurationsSeconds: { 5: 60 } }
    // The field's coding rejects the negative interval, while the factory itself compares the site
    // with the channel count of its model.
    expect(() => factory().downloadProgram(everyMinusOneDays, false)).toThrow(RangeError)
    expect(() => factory().downloadProgram(fifthSite, false)).toThrow('invalid_program_site:5')
  })
})

describe('records', () => {
  // Start and duration take 6 bytes. With four valves one more byte holds the rest: site 4, mode 2
  // and result 7 pack into 128 + 16 + 7 = 151. With eight valves each has its own byte, so a
  // result of 200 fits.
  test.each([
    { channelCount: 4, bytesEach: 7, record: { siteNumber: 4, mode: 2, resultCode: 7 } },
    { channelCount: 8, bytesEach: 9, record: { siteNumber: 8, mode: 4, resultCode: 200 } },
  ])('$channelCount valves: $bytesEach bytes each', ({ channelCount, bytesEach, record }) => {
    // The second record has no site. It is written as 0 and must come back as null.
    const records = [
      { ...record, startedAtSeconds: 1_800_000_000, durationSeconds: 35_999 },
      { siteNumber: null, mode: 1, resultCode: 0, startedAtSeconds: 1_800_000_060, durationSeconds: 0 },
    ]
    const payload = encodeRecords(records, channelCount)
    expect(payload).toHaveLength(2 * bytesEach)
    expect(parseRecordPayload(payload, channelCount)).toEqual(records)
    // A record that was cut off tells nothing.
    expect(parseRecordPayload(payload.subarray(0, -1), channelCount)).toEqual(records.slice(0, 1))
  })

  test('their badges and results have names', () => {
    // The same number means different things by channel count: 1 is the timer with four valves and
    // the key with eight.
    expect([0, 1, 2, 3].map((mode) => recordModeLabel(4, mode))).toEqual(['C', 'T', 'M', '?'])
    expect([0, 1, 2, 3, 4].map((mode) => recordModeLabel(8, mode))).toEqual(['?', 'M', 'T', 'C', 'R'])
    expect([0, 5, 99].map(recordResultKey)).toEqual([
      'recordResultOk',
      'recordResultRain',
      'recordResultUnknown',
    ])
  })
})

test('a PIN, no PIN, and an answer without one', () => {
  // The PIN travels as text, so its leading zero survives.
  expect(parseDevicePassword(parseFrame(factory().setPassword('0417')))).toBe('0417')
  expect(parseDevicePassword({ fields: [fieldOf(KLV.password, '')] })).toBeNull()
  // A missing field is an error, whereas an empty one means that no PIN is set.
  expect(() => parseDevicePassword({ fields: [] })).toThrow('device_password_read_failed')
  expect(() => parseDevicePassword({ fields: [fieldOf(KLV.password, '12')] })).toThrow(
    'device_password_read_failed',
  )
})
