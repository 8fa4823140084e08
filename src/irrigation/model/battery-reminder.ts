// The controllers run on batteries, and the phone reminds of replacing them.

import { isWholeNumberWithin } from '../../domain'
import {
  addCalendarMonths,
  compareCalendarDates,
  localCalendarDate,
  normalizeCalendarDate,
} from './calendar-date'

/** Null: not set. */
export type TidroBatteryReminder = {
  /** 1 to 60. */
  lifeMonths: number | null
  /** A calendar date such as "2024-02-29". */
  replacedOn: string | null
}

type BatteryReplacement = {
  /** The calendar date on which the battery is due. */
  replacementDate: string
  /** "warning" in the month before that date. */
  status: 'normal' | 'warning' | 'expired'
}

export function normalizeBatteryLifeMonths(value: unknown): number | null {
  const months = Number(value)
  return isWholeNumberWithin(months, 1, 60) ? months : null
}

export function validateBatteryReminderSettings(
  { lifeMonths, replacedOn }: TidroBatteryReminder,
  today = localCalendarDate(),
) {
  if (lifeMonths !== null && normalizeBatteryLifeMonths(lifeMonths) !== lifeMonths) {
    throw new Error('battery_life_months_invalid')
  }
  if (replacedOn === null) return
  if (normalizeCalendarDate(replacedOn) !== replacedOn) throw new Error('battery_replacement_date_invalid')
  if (compareCalendarDates(replacedOn, today) > 0) throw new Error('battery_replacement_date_future')
}

/** Null without a battery life or a day of replacement. */
export function batteryReplacementReminder(
  reminder: TidroBatteryReminder,
  today = localCalendarDate(),
): BatteryReplacement | null {
  const lifeMonths = normalizeBatteryLifeMonths(reminder.lifeMonths)
  const replacedOn = normalizeCalendarDate(reminder.replacedOn)
  if (lifeMonths === null || replacedOn === null || !normalizeCalendarDate(today)) return null

  const replacementDate = addCalendarMonths(replacedOn, lifeMonths)
  const warningStart = replacementDate && addCalendarMonths(replacementDate, -1)
  if (!replacementDate || !warningStart) return null
  if (today >= replacementDate) return { replacementDate, status: 'expired' }
  return { replacementDate, status: today >= warningStart ? 'warning' : 'normal' }
}
