/*
 * Sorts a frame that nobody asked for into running state, records and battery alerts, and turns a
 * failure on the way into an event.
 */
import { type DecodedFrame, getKlvValues, hasRuntimeFields, KLV } from '../../protocol'
import type { TidroConnection } from '../connection'
import { takeRecords } from './records'
import { takeRuntime } from './valves'

/** Takes what the controller tells without having been asked. */
export function handleReport(connection: TidroConnection, report: DecodedFrame) {
  const { feed } = connection
  try {
    if (hasRuntimeFields(report)) takeRuntime(connection, report)
    takeRecords(connection, report)
    // A failure above skips the alerts too. Codes other than 1 and 2 pass without an event.
    for (const [code] of getKlvValues(report, KLV.alert)) {
      if (code === 1) feed.emit({ type: 'battery-alert', code, level: 'low' })
      if (code === 2) feed.emit({ type: 'battery-alert', code, level: 'critical' })
    }
  } catch (error) {
    feed.emit({ type: 'protocol-error', error })
  }
}
