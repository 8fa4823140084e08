// The list of watering records: its days, and what each run's numbers mean.

import { type MessageKey, tx } from '../../../i18n'
import {
  buildRecordSections,
  type RecordResultKey,
  recordResultKey,
  runModes,
  type TidroRecord,
  type TidroRunMode,
} from '../../../irrigation'

/** The records of one local day, newest first. */
export type RecordDay = { dateKey: string; records: TidroRecord[] }

/** The newest day first; site 0 stands for all sites. */
export const groupRecordsByDate = (records: readonly TidroRecord[], siteNumber: number): RecordDay[] =>
  buildRecordSections(records, siteNumber).map(({ title, data }) => ({ dateKey: title, records: data }))

/** The modes that occur. */
export const recordModes = (records: readonly TidroRecord[]): number[] =>
  [...new Set(records.map(({ mode }) => String(mode)))].sort().map(Number)

/** What started the run. The same number means other things to a controller with eight valves. */
export function modeDescription(channelCount: number, mode: number): string {
  const known = runModes(channelCount).get(mode)
  return known ? tx(modeTexts[known.mode]) : tx('tidro.records.modeUnknown', { mode })
}

export const resultDescription = (resultCode: number): string =>
  tx(resultTexts[recordResultKey(resultCode)], { code: resultCode })

const modeTexts: Record<TidroRunMode['mode'], MessageKey> = {
  'app-manual': 'tidro.records.modeAppManual',
  timer: 'tidro.records.modeDeviceTimer',
  'key-manual': 'tidro.records.modeManualKey',
  remote: 'tidro.records.modeRemote',
}

const resultTexts: Record<RecordResultKey, MessageKey> = {
  recordResultOk: 'tidro.records.done',
  recordResultManualCancelled: 'tidro.records.resultManualCancelled',
  recordResultCancelledBeforeStart: 'tidro.records.resultCancelledBeforeStart',
  recordResultStandby: 'tidro.records.resultStandby',
  recordResultZoneDisabled: 'tidro.records.resultZoneDisabled',
  recordResultRain: 'tidro.records.resultRain',
  recordResultNoValve: 'tidro.records.resultNoValve',
  recordResultConflict: 'tidro.records.resultConflict',
  recordResultUnknown: 'tidro.records.resultUnknown',
}
