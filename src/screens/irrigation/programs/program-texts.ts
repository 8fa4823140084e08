// How a program reads on its card.

import { type MessageKey, tx, weekdayWithin } from '../../../i18n'
import {
  formatClock,
  formatClockDuration,
  type TidroProgram,
  type TidroProgramParameters,
  type TidroSite,
  wateringSites,
} from '../../../irrigation'

/**
 * The order is a rule: position 0 here belongs to the first character of a weekday mask.
 */
const weekdays: readonly MessageKey[] = [
  'tidro.weekday.mon',
  'tidro.weekday.tue',
  'tidro.weekday.wed',
  'tidro.weekday.thu',
  'tidro.weekday.fri',
  'tidro.weekday.sat',
  'tidro.weekday.sun',
]

/** Short names, Monday first. */
export const weekdayNames = (): string[] => weekdays.map((key) => tx(key))

/**
 * An interval of 2 days in between reads as every 3 days, hence the 1 added. Any mode besides 1
 * and 2 is read as even or odd days.
 */
export function repeatText({ repeatMode, ...parameters }: TidroProgramParameters): string {
  if (repeatMode === 1) return weeklyText(parameters.weekdays)
  if (repeatMode === 2) return tx('tidro.programs.everyNDays', { count: parameters.intervalDays + 1 })
  return tx(parameters.evenOdd === 1 ? 'tidro.programs.evenCalendarDays' : 'tidro.programs.oddCalendarDays')
}

/**
 * A mask without any day gives an empty list, which is replaced by a word for none.
 */
const weeklyText = (mask: string) =>
  mask === '1111111'
    ? tx('tidro.programs.everyDay')
    : tx('tidro.programs.weekly', { days: daysText(mask) || tx('tidro.programs.noneSelected') })

/**
 * Keeps the names whose place in the mask holds '1': '1010100' leaves Monday, Wednesday and
 * Friday. Without any such day the result is an empty string, which callers rely on.
 */
const daysText = (mask: string) =>
  weekdayNames()
    .filter((_, day) => mask[day] === '1')
    .map(weekdayWithin)
    .join(tx('tidro.listSep'))

export const startTimesText = ({ startTimesSeconds }: TidroProgram): string =>
  startTimesSeconds.map((seconds) => formatClock(seconds)).join('  ') || tx('tidro.programs.noStartTimes')

export const zonesText = (program: TidroProgram, sites: readonly TidroSite[], site1IsMaster: boolean) =>
  zonesOf(program, sites, site1IsMaster)
    .map(({ name }) => name)
    .join(tx('tidro.listSep')) || tx('tidro.programs.noZones')

/**
 * A master valve isn't listed when `site1IsMaster` is set, so a program with just zone 1 then has
 * no zones.
 */
const zonesOf = (program: TidroProgram, sites: readonly TidroSite[], site1IsMaster: boolean) =>
  wateringSites(program, site1IsMaster).map(({ siteNumber, durationSeconds }) => ({
    name: siteName(siteNumber, sites.find(({ number }) => number === siteNumber)?.name),
    durationSeconds,
  }))

/** Everything that tells it from another one. */
export function programText(program: TidroProgram, sites: readonly TidroSite[], site1IsMaster: boolean) {
  const { repeatMode, skipDays, ecEnabled, seasonalAdjustmentEnabled } = program.parameters
  // Skip days have no say in a weekly program, so they are left out even if some are still stored.
  const skipped = repeatMode === 1 ? '' : daysText(skipDays)
  const zones = zonesOf(program, sites, site1IsMaster).map(
    ({ name, durationSeconds }) => `${name} ${formatClockDuration(durationSeconds)}`,
  )
  // Facts that don't apply are false or empty and get dropped before joining, so no separator is
  // left dangling.
  const facts = [
    repeatText(program.parameters),
    skipped && `${tx('tidro.editor.skipDays')} ${skipped}`,
    startTimesText(program),
    zones.join(tx('tidro.listSep')),
    ecEnabled && tx('tidro.editor.ecDuration'),
    seasonalAdjustmentEnabled && tx('tidro.editor.seasonAdj'),
  ]
  return facts.filter(Boolean).join(' · ')
}

/**
 * An empty name also falls back to the zone's number, which `??` would not do.
 */
export const siteName = (siteNumber: number, name: string | undefined): string =>
  name || tx('tidro.zoneN', { n: siteNumber })
