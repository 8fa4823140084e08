// The list of watering records, under a heading for each local date.

import { groupBy, twoDigits } from '../../domain'
import { localCalendarDate } from '../model/calendar-date'
import { runModes, type TidroRecord, type TidroRunMode } from '../model/watering-record'
import { formatClockDuration } from './clock'

type RecordSection = { title: string; data: TidroRecord[] }

type RecordColumn = 'mode' | 'site' | 'time' | 'duration' | 'result'

/** Newest first; site 0 stands for all sites. */
export function buildRecordSections(records: readonly TidroRecord[], siteNumber: number): RecordSection[] {
  // The filter makes a new array, so sorting in place leaves the caller's records alone. Of two
  // records with the same start, the higher id comes first; one without an id counts as 0.
  const newestFirst = records
    .filter((record) => siteNumber === 0 || record.siteNumber === siteNumber)
    .sort((a, b) => b.startedAtSeconds - a.startedAtSeconds || (b.id ?? 0) - (a.id ?? 0))

  // Grouping comes after sorting, so that both the headings and the rows below them run from new
  // to old.
  const sections = groupBy(newestFirst, ({ startedAtSeconds }) => formatRecordDate(startedAtSeconds))
  return [...sections].map(([title, data]) => ({ title, data }))
}

/**
 * A collapsed section keeps its heading and loses its rows. Open sections, and those already
 * empty, are passed on as the same objects.
 */
export const collapseRecordSections = (
  sections: readonly RecordSection[],
  collapsedTitles: ReadonlySet<string>,
): RecordSection[] =>
  sections.map((section) =>
    collapsedTitles.has(section.title) && section.data.length > 0 ? { ...section, data: [] } : section,
  )

/** The local date, such as "2024/06/09". */
export const formatRecordDate = (epochSeconds: number) =>
  localCalendarDate(epochSeconds * 1000).replaceAll('-', '/')

/** The local time, such as "05:30". */
export function formatRecordTime(epochSeconds: number): string {
  // Records count seconds, while Date takes milliseconds.
  const local = new Date(epochSeconds * 1000)
  return `${twoDigits(local.getHours())}:${twoDigits(local.getMinutes())}`
}

export const formatRecordDuration = formatClockDuration

/**
 * With a single channel the site would be the same in each row, so that column is left out. The
 * result column appears for eight channels only.
 */
export function recordColumns(channelCount: number): RecordColumn[] {
  if (channelCount === 1) return ['mode', 'time', 'duration']
  if (channelCount === 8) return ['mode', 'site', 'time', 'duration', 'result']
  return ['mode', 'site', 'time', 'duration']
}

/** What the letters in the list mean. */
export const recordModeHelp = (channelCount: number): TidroRunMode[] => [...runModes(channelCount).values()]
