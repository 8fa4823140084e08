// The app doesn't use this yet.

import { type MessageKey, tx, weekdayWithin } from '../../i18n'
import type { ChannelSchedule } from '../lamps'

/** "Mon, Tue · 18:00 – 23:00" */
export function formatSchedule({ onTime, offTime, weekdays }: ChannelSchedule): string {
  const range = `${onTime} – ${offTime}`
  if (weekdays.every((isSet) => isSet)) return tx('mcl.scheduleDaily', { range })
  // Filtering comes first, so `place` counts chosen days only: with days 2 and 4 set, day 2 has
  // place 0 and keeps its plain name, while day 4 goes through `weekdayWithin`.
  const days = weekdayNames
    .filter((_, day) => weekdays[day])
    .map((name, place) => (place === 0 ? tx(name) : weekdayWithin(tx(name))))
  return tx('mcl.scheduleDays', { days: days.join(tx('schedule.listJoin')), range })
}

const weekdayNames: readonly MessageKey[] = [
  'mcl.weekday.0',
  'mcl.weekday.1',
  'mcl.weekday.2',
  'mcl.weekday.3',
  'mcl.weekday.4',
  'mcl.weekday.5',
  'mcl.weekday.6',
]
