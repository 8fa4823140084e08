// Dates and numbers as the app's language writes them. The time of day is "06:30" in each.

import { i18n } from './translator'

const date = { year: 'numeric', month: 'short', day: 'numeric' } as const
const time = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const

/** "Jan 4, 2027" · "4 ene 2027" · "2027年1月4日", of a moment on this phone or of a day such as "2027-01-04" */
export const formatDate = (day: number | string): string =>
  inWords(typeof day === 'string' ? middayOf(day) : day, date)

/** "Jan 4, 2027, 06:30" */
export const formatDateTime = (moment: number): string => inWords(moment, { ...date, ...time })

/** "Jan 4, 06:30", where the year is plain */
export const formatDayAndTime = (moment: number): string =>
  inWords(moment, { month: date.month, day: date.day, ...time })

/** "06:30" */
export const formatTime = (moment: number): string => inWords(moment, time)

/** "January" · "Enero" · "一月", of 1 to 12, as it begins a line */
export function formatMonth(month: number): string {
  const name = inWords(new Date(2027, month - 1).getTime(), { month: 'long' })
  return name.charAt(0).toUpperCase() + name.slice(1)
}

const inWords = (moment: number, form: Intl.DateTimeFormatOptions) =>
  new Date(moment).toLocaleString(i18n.language, form)

// At midday, so that no change of the clocks moves it into the day before.
function middayOf(day: string): number {
  const [year = 0, month = 1, date = 1] = day.split(/\D/).map(Number)
  return new Date(year, month - 1, date, 12).getTime()
}

/** "Mon", in Spanish "lun": a weekday's short name that doesn't begin its line */
export const weekdayWithin = (name: string): string => (i18n.language === 'es' ? name.toLowerCase() : name)

/** "8.5" · "8,5", rounded by the caller */
export const formatNumber = (rounded: number | string): string =>
  String(rounded).replace('.', i18n.language === 'es' ? ',' : '.')

/** "1023 B", "1.5 KB", "1.0 MB" */
export function formatSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  const [size, unit] = bytes < 1024 ** 2 ? [bytes / 1024, 'KB'] : [bytes / 1024 ** 2, 'MB']
  return `${formatNumber(size.toFixed(1))} ${unit}`
}
