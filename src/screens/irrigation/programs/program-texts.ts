// How a program reads on its card.

import { type MessageKey, tx, weekdayWithin } from '../../../i18n'
import {
  formatClock,
  type TidroProgram,
  type TidroProgramParameters,
  type TidroSite,
  wateringSites,
} from '../../../irrigation'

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

export function repeatText({ repeatMode, ...parameters }: TidroProgramParameters): string {
  if (repeatMode === 1) return weeklyText(parameters.weekdays)
  if (repeatMode === 2) return tx('tidro.programs.everyNDays', { count: parameters.intervalDays + 1 })
  return tx(parameters.evenOdd === 1 ? 'tidro.programs.evenCalendarDays' : 'tidro.programs.oddCalendarDays')
}

function weeklyText(mask: string) {
  const chosen = weekdayNames().filter((_, day) => mask[day] === '1')
  if (chosen.length === 7) return tx('tidro.programs.everyDay')
  return tx('tidro.programs.weekly', {
    days: chosen.map(weekdayWithin).join(tx('tidro.listSep')) || tx('tidro.programs.noneSelected'),
  })
}

export const startTimesText = ({ startTimesSeconds }: TidroProgram): string =>
  startTimesSeconds.map((seconds) => formatClock(seconds)).join('  ') || tx('tidro.programs.noStartTimes')

export const zonesText = (program: TidroProgram, sites: readonly TidroSite[], site1IsMaster: boolean) =>
  wateringSites(program, site1IsMaster)
    .map(({ siteNumber }) => siteName(siteNumber, sites.find(({ number }) => number === siteNumber)?.name))
    .join(tx('tidro.listSep')) || tx('tidro.programs.noZones')

export const siteName = (siteNumber: number, name: string | undefined): string =>
  name || tx('tidro.zoneN', { n: siteNumber })
