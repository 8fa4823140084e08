// A light keeps its own clock for its schedules, in Matter's terms: microseconds since 2000 and a fixed
// offset from UTC.

import { assertIntegerInRange } from '../bytes'
import { boolean, children, field, Qel, type QelInvokeResponse, type QelRequest, tlv } from '../qel'
import { encodeUtf8 } from '../utf8'

export const MATTER_EPOCH_MS = Date.UTC(2000, 0, 1)
const granularitySeconds = 2
const timeZoneResponse = 3
const maxZoneNameBytes = 64

const clock = { endpoint: Qel.rootEndpoint, cluster: Qel.timeSynchronization }

export function qelSetUtcTime(time: Date): QelRequest {
  const microseconds = (time.getTime() - MATTER_EPOCH_MS) * 1000
  assertIntegerInRange('matterUtcMicroseconds', microseconds, 0, Number.MAX_SAFE_INTEGER)
  const fields = tlv.struct([tlv.uint(microseconds, 0), tlv.uint(granularitySeconds, 1)])
  return { ...clock, command: 0, fields }
}

/** The offset applies from now on, summer time included. */
export function qelSetTimeZone(utcOffsetSeconds: number, zoneName?: string): QelRequest {
  assertIntegerInRange('utcOffsetSeconds', utcOffsetSeconds, -43_200, 50_400)
  if (zoneName !== undefined && encodeUtf8(zoneName).length > maxZoneNameBytes) {
    throw new Error('qel_timezone_name_too_long')
  }
  const zone = tlv.struct([
    tlv.int(utcOffsetSeconds, 0),
    tlv.uint(0, 1),
    ...(zoneName === undefined ? [] : [tlv.utf8(zoneName, 2)]),
  ])
  return {
    ...clock,
    command: 2,
    responseCommand: timeZoneResponse,
    fields: tlv.struct([tlv.array([zone], 0)]),
  }
}

/** Whether the answer to a time zone asks for a daylight saving offset too. */
export function qelDstOffsetRequired({ path, fields }: QelInvokeResponse): boolean {
  const isTimeZoneAnswer =
    path.endpoint === clock.endpoint && path.cluster === clock.cluster && path.item === timeZoneResponse
  if (!isTimeZoneAnswer || fields?.kind !== 'struct' || children(fields, 'struct').length !== 1) {
    throw new Error('qel_timezone_response_invalid')
  }
  return boolean(field(fields, 0))
}

export function qelSetZeroDstOffset(): QelRequest {
  const noOffsetForEver = tlv.struct([tlv.int(0, 0), tlv.uint(0, 1), tlv.null(2)])
  return { ...clock, command: 4, fields: tlv.struct([tlv.array([noOffsetForEver], 0)]) }
}
