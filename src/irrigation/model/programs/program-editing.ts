// Every step gives a new program, or the code of what forbids it.

import { isWholeNumberWithin } from '../../../domain'
import type { MessageKey } from '../../../i18n'
import { isWeekdayMask, type TidroProgram } from './program'

/**
 * Checked both when a start is added and before a download.
 */
export const MAX_PROGRAM_STARTS = 30
/** One site at one start: 9 h 59 min 59 s. */
export const MAX_PROGRAM_DURATION_SECONDS = 35_999
export const MAX_INTERVAL_DAYS = 60

export type ProgramProblem =
  'invalid_start' | 'too_many_starts' | 'duplicate_start' | 'last_start' | 'invalid_duration' | 'last_site'

/**
 * The record type demands a text for every code, so a new problem without one doesn't compile.
 */
export const PROGRAM_PROBLEM_TEXTS: Readonly<Record<ProgramProblem, MessageKey>> = {
  invalid_start: 'tidro.editor.invalidStart',
  too_many_starts: 'tidro.editor.tooManyStarts',
  duplicate_start: 'tidro.editor.duplicateStart',
  last_start: 'tidro.editor.lastStart',
  invalid_duration: 'tidro.editor.invalidDuration',
  last_site: 'tidro.editor.lastSite',
}

/**
 * The value is checked first, then the number of starts, then duplicates; the first problem found
 * is returned.
 */
export function addProgramStart(program: TidroProgram, startSeconds: number): TidroProgram | ProgramProblem {
  const starts = program.startTimesSeconds
  if (!isStartTime(startSeconds)) return 'invalid_start'
  if (starts.length >= MAX_PROGRAM_STARTS) return 'too_many_starts'
  if (starts.includes(startSeconds)) return 'duplicate_start'
  // Sorting works in place, so it is done on a new array. Without the comparison, numbers would be
  // sorted as text, with 80000 before 9000.
  return { ...program, startTimesSeconds: [...starts, startSeconds].sort((a, b) => a - b) }
}

export function replaceProgramStart(
  program: TidroProgram,
  oldStart: number,
  newStart: number,
): TidroProgram | ProgramProblem {
  // With the old start gone first, a full list of 30 can still be changed, and a start may keep
  // its own time. If the old start isn't in the list, this simply adds the new one.
  const otherStarts = program.startTimesSeconds.filter((start) => start !== oldStart)
  return addProgramStart({ ...program, startTimesSeconds: otherStarts }, newStart)
}

export function removeProgramStart(
  program: TidroProgram,
  startSeconds: number,
): TidroProgram | ProgramProblem {
  const starts = program.startTimesSeconds
  // Guards the rule that a program keeps at least one start.
  if (starts.length <= 1) return 'last_start'
  return { ...program, startTimesSeconds: starts.filter((start) => start !== startSeconds) }
}

/** Without a duration the site no longer takes part. */
export function setProgramSiteDuration(
  program: TidroProgram,
  siteNumber: number,
  durationSeconds: number | null,
): TidroProgram | ProgramProblem {
  // Takes the site out of a copy; "current" is undefined if it had no duration.
  const { [siteNumber]: current, ...otherSites } = program.siteDurationsSeconds
  if (durationSeconds === null) {
    // Only taking out a site that is there can be refused. For any other site the durations stay
    // the same.
    if (current !== undefined && Object.keys(otherSites).length === 0) return 'last_site'
    return { ...program, siteDurationsSeconds: otherSites }
  }
  if (!isSiteDuration(durationSeconds)) return 'invalid_duration'
  return { ...program, siteDurationsSeconds: { ...otherSites, [siteNumber]: durationSeconds } }
}

/** Day 0 is Monday. */
export function toggleWeekday(weekdays: string, day: number): string {
  const flags = [...weekdays]
  // A day outside 0 to 6, or a fraction such as 1.5, finds no flag. This throws, unlike the steps
  // above, which return a code.
  if (!isWeekdayMask(weekdays) || flags[day] === undefined) throw new Error('invalid_weekday_mask')
  flags[day] = flags[day] === '1' ? '0' : '1'
  return flags.join('')
}

/** What forbids writing the program to the controller. A master valve has no watering time of its own. */
export function validateProgramForDownload(
  program: TidroProgram,
  site1IsMaster = false,
): ProgramProblem | null {
  // Counts come before values here, because "every" is true for an empty list and would let a
  // program without starts pass.
  const starts = program.startTimesSeconds
  if (starts.length === 0) return 'last_start'
  if (starts.length > MAX_PROGRAM_STARTS) return 'too_many_starts'
  if (!starts.every(isStartTime)) return 'invalid_start'

  // With a master valve, site 1 is gone by now, so it neither counts as a site nor has its
  // duration checked.
  const durations = wateringSites(program, site1IsMaster).map((site) => site.durationSeconds)
  if (durations.length === 0) return 'last_site'
  return durations.every(isSiteDuration) ? null : 'invalid_duration'
}

/** The sites that the program waters, by number. */
export function wateringSites(program: TidroProgram, site1IsMaster: boolean) {
  // Object keys are texts, so they become numbers before they are compared and sorted.
  return Object.entries(program.siteDurationsSeconds)
    .map(([siteNumber, durationSeconds]) => ({ siteNumber: Number(siteNumber), durationSeconds }))
    .filter(({ siteNumber }) => !(site1IsMaster && siteNumber === 1))
    .sort((a, b) => a.siteNumber - b.siteNumber)
}

/**
 * Seconds since midnight; 86,399 is 23:59:59.
 */
const isStartTime = (seconds: number) => isWholeNumberWithin(seconds, 0, 86_399)

/**
 * Zero is refused: a site is taken out with null instead.
 */
const isSiteDuration = (seconds: number) => isWholeNumberWithin(seconds, 1, MAX_PROGRAM_DURATION_SECONDS)
