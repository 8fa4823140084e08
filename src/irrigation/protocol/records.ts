// Watering records as a controller stores them: the start (4 bytes), the duration (2 bytes), then the site, the
// mode and the result. Controllers with few valves pack these three into one byte.

import { runModes, type TidroRecord } from '../model/watering-record'
import { joinBytes, piecesOf, wholeNumber } from './value-codings'

/** A record that doesn't know its controller yet. */
export type ReportedRecord = Omit<TidroRecord, 'id' | 'deviceId'>

const uint32 = wholeNumber(4)
const uint16 = wholeNumber(2)

export const parseRecordPayload = (payload: Uint8Array, channelCount: number): ReportedRecord[] =>
  piecesOf(payload, recordLength(channelCount))
    .filter((bytes) => bytes.length === recordLength(channelCount))
    .map((bytes) => {
      const [packed = 0, mode = 0, resultCode = 0] = bytes.subarray(6)
      const run =
        channelCount === 8
          ? { siteNumber: packed || null, mode, resultCode }
          : { siteNumber: packed >> 5 || null, mode: (packed >> 3) & 3, resultCode: packed & 7 }
      return {
        ...run,
        startedAtSeconds: uint32.decode(bytes.subarray(0, 4)) ?? 0,
        durationSeconds: uint16.decode(bytes.subarray(4, 6)) ?? 0,
      }
    })

export const encodeRecords = (records: readonly ReportedRecord[], channelCount: number): Uint8Array =>
  joinBytes(
    records.flatMap(({ siteNumber, mode, resultCode, startedAtSeconds, durationSeconds }) => [
      uint32.encode(startedAtSeconds),
      uint16.encode(durationSeconds),
      channelCount === 8
        ? [siteNumber ?? 0, mode, resultCode]
        : [((siteNumber ?? 0) << 5) | (mode << 3) | resultCode],
    ]),
  )

const recordLength = (channelCount: number) => (channelCount === 8 ? 9 : 7)

/** The letter in a record's badge. */
export const recordModeLabel = (channelCount: number, mode: number): string =>
  runModes(channelCount).get(mode)?.code ?? '?'

const resultKeys = [
  'recordResultOk',
  'recordResultManualCancelled',
  'recordResultCancelledBeforeStart',
  'recordResultStandby',
  'recordResultZoneDisabled',
  'recordResultRain',
  'recordResultNoValve',
  'recordResultConflict',
] as const

export type RecordResultKey = (typeof resultKeys)[number] | 'recordResultUnknown'

export const recordResultKey = (resultCode: number): RecordResultKey =>
  resultKeys[resultCode] ?? 'recordResultUnknown'
