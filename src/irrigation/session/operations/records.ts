/*
 * Fetches and clears the watering records that the controller keeps. Answers and unasked reports
 * are decoded by the same function, which puts the device's id on each record before the feed
 * hears of it.
 */
import { distinctRecords, type TidroRecord } from '../../model/watering-record'
import { type DecodedFrame, getKlvValues, KLV, parseRecordPayload } from '../../protocol'
import type { TidroCommandOptions } from '../command-queue'
import type { TidroConnection } from '../connection'

/** Takes long, so by default it gives way to whatever the user does. */
export async function readRecords(
  connection: TidroConnection,
  options: TidroCommandOptions = { priority: 'background', interruptible: true },
): Promise<TidroRecord[]> {
  const { commands, timing } = connection
  // Given options replace the default object as a whole: a caller that passes only a timeout loses
  // the background priority too.
  const answer = await connection.run(commands.requestRecords(), {
    timeoutMs: timing.recordsReadTimeoutMs,
    retryCount: 1,
    ...options,
  })
  return takeRecords(connection, answer)
}

export async function deleteRecords(connection: TidroConnection): Promise<void> {
  await connection.run(connection.commands.deleteRecords())
}

/** The records in an answer or a report. */
export function takeRecords({ target, model, feed }: TidroConnection, frame: DecodedFrame): TidroRecord[] {
  const reported = getKlvValues(frame, KLV.records).flatMap((payload) =>
    parseRecordPayload(payload, model.channelCount),
  )
  const records = distinctRecords(reported).map((record) => ({ ...record, deviceId: target.localDeviceId }))
  // Reports without records come through here as well; they give an empty list and no observation.
  if (records.length > 0) feed.observe({ category: 'records', quality: 'reported', records })
  return records
}
