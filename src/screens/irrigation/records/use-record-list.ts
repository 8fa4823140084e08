/*
 * Keeps the filters and the folded days of the record list, and derives the listed days from them
 * at each render. Since days is computed and not stored, it can't fall behind the records.
 */
import { useState } from 'react'
import type { TidroRecord } from '../../../irrigation'
import { useCollapsedDays } from '../kit'
import { groupRecordsByDate, type RecordDay } from '../rules'

export type RecordFilters = {
  /** 0 for all. */
  siteNumber: number
  /** null for all. */
  mode: number | null
}

export type RecordList = {
  filters: RecordFilters
  setFilters(filters: RecordFilters): void
  days: RecordDay[]
  collapsedDays: ReadonlySet<string>
  toggleDay(dateKey: string): void
}

/** Which of the records are listed. */
export function useRecordList(records: readonly TidroRecord[]): RecordList {
  // useOlderMatches compares this object by identity, so setting a new one, even with equal
  // contents, allows another search.
  const [filters, setFilters] = useState<RecordFilters>({ siteNumber: 0, mode: null })
  const { collapsedDays, toggleDay } = useCollapsedDays()

  const { siteNumber, mode } = filters
  // Only the mode is filtered here; the site number goes on to groupRecordsByDate.
  const ofMode = mode === null ? records : records.filter((record) => record.mode === mode)

  return { filters, setFilters, days: groupRecordsByDate(ofMode, siteNumber), collapsedDays, toggleDay }
}
