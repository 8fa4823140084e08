// What a controller remembers of each watering.

export type TidroRecord = {
  /** Given by the local database; a record just read from the controller has none. */
  id?: number
  deviceId: string
  /** Null when the record names no site. */
  siteNumber: number | null
  /** What started the run; `runModes` tells what the number means. */
  mode: number
  /** 0 when the run completed. */
  resultCode: number
  /** Epoch seconds. */
  startedAtSeconds: number
  durationSeconds: number
}

/** The next page continues after this record. */
export type TidroRecordCursor = { startedAtSeconds: number; id: number }

export type TidroRecordPage = {
  /** Newest first. */
  records: TidroRecord[]
  /** Null when no older record is left. */
  nextCursor: TidroRecordCursor | null
}

export type TidroRunMode = {
  /** Shown in the record's badge. */
  code: 'C' | 'T' | 'M' | 'R'
  mode: 'app-manual' | 'timer' | 'key-manual' | 'remote'
}

const appManual: TidroRunMode = { code: 'C', mode: 'app-manual' }
const timer: TidroRunMode = { code: 'T', mode: 'timer' }
const keyManual: TidroRunMode = { code: 'M', mode: 'key-manual' }
const remote: TidroRunMode = { code: 'R', mode: 'remote' }

const fewSitesRunModes: ReadonlyMap<number, TidroRunMode> = new Map([
  [0, appManual],
  [1, timer],
  [2, keyManual],
])
const eightSitesRunModes: ReadonlyMap<number, TidroRunMode> = new Map([
  [1, keyManual],
  [2, timer],
  [3, appManual],
  [4, remote],
])

/** By the record's `mode`. A number without an entry is unknown. */
export const runModes = (channelCount: number) => (channelCount === 8 ? eightSitesRunModes : fewSitesRunModes)

/** Keeps the first of several records of one run. The records must come from one controller. */
export function distinctRecords<Entry extends Omit<TidroRecord, 'deviceId'>>(
  records: readonly Entry[],
): Entry[] {
  const byRun = new Map<string, Entry>()
  for (const record of records) {
    const { siteNumber, mode, resultCode, startedAtSeconds, durationSeconds } = record
    const run = [siteNumber ?? -1, mode, resultCode, startedAtSeconds, durationSeconds].join()
    if (!byRun.has(run)) byRun.set(run, record)
  }
  return [...byRun.values()]
}
