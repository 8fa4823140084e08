import { type DecodedFrame, getKlvValues, hasRuntimeFields, KLV, mergeRuntimeReport } from '../../protocol'
import type { TidroConnection } from '../connection'
import { takeRecords } from './records'
import { takeReportedRuntime } from './valves'

/** Takes what the controller tells without having been asked. */
export function handleReport(connection: TidroConnection, report: DecodedFrame) {
  const { feed, model } = connection
  try {
    if (hasRuntimeFields(report)) {
      const runtime = mergeRuntimeReport(feed.snapshot.runtime, report, model.channelCount)
      const tellsAllSites = getKlvValues(report, KLV.siteState).length > 0
      takeReportedRuntime(connection, runtime, tellsAllSites ? 0 : feed.snapshot.uncertainSiteMask)
    }
    takeRecords(connection, report)
    for (const [code] of getKlvValues(report, KLV.alert)) {
      if (code === 1) feed.emit({ type: 'battery-alert', code, level: 'low' })
      if (code === 2) feed.emit({ type: 'battery-alert', code, level: 'critical' })
    }
  } catch (error) {
    feed.emit({ type: 'protocol-error', error })
  }
}
