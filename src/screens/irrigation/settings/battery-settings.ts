// When the controller's battery was replaced, and for how long one lasts. Only the phone knows.

import { formatDate, tx } from '../../../i18n'
import {
  batteryCycleFromPickerIndex,
  batteryCyclePickerIndex,
  batteryDateFromPickerIndices,
  batteryDatePickerModel,
  batteryReplacementReminder,
  localCalendarDate,
  type TidroBatteryReminder,
} from '../../../irrigation'
import type { TidroWheelColumn } from '../kit/wheel-columns'

export type BatterySetting = {
  title: string
  text: string
  /** Below the title. */
  note?: ReturnType<typeof batteryReminderNote>
  columns: TidroWheelColumn[]
  /** What to keep for the places on the wheels, or what is wrong with them. */
  change(indices: readonly number[]): TidroBatteryReminder | string
}

/**
 * Keyed by the reminder's status, so a further status needs its text here.
 */
const reminderTexts = {
  normal: 'tidro.settings.batteryDue',
  warning: 'tidro.settings.batterySoon',
  expired: 'tidro.settings.batteryOverdue',
} as const

/** What the reminder says that day; null while it isn't set. */
export function batteryReminderNote(reminder: TidroBatteryReminder, today = localCalendarDate()) {
  // The status and the date come from the same result, so the colour and the words can't disagree
  // about the day they were worked out for.
  const due = batteryReplacementReminder(reminder, today)
  if (!due) return null
  return {
    status: due.status,
    text: tx(reminderTexts[due.status], { date: formatDate(due.replacementDate) }),
  }
}

/**
 * Gives two rows, the cycle and then the date. Each change returns the whole reminder, so the
 * value that its own wheels don't show is carried along from the one passed in.
 */
export function batterySettings(
  { lifeMonths, replacedOn }: TidroBatteryReminder,
  today = localCalendarDate(),
): BatterySetting[] {
  const monthsText = (count: number) => tx('tidro.picker.months', { count })
  const notSet = tx('tidro.picker.notSet')
  const cycle = tx('tidro.settings.batteryMonths')
  // The years are used twice: as the wheel's values, and again below to turn the chosen place back
  // into a year. Both must be the same list.
  const { years, months, days, selectedIndices } = batteryDatePickerModel(replacedOn, today)

  return [
    {
      title: cycle,
      text: lifeMonths === null ? notSet : monthsText(lifeMonths),
      columns: [
        {
          key: cycle,
          values: [notSet, ...Array.from({ length: 60 }, (_, index) => monthsText(index + 1))],
          selectedIndex: batteryCyclePickerIndex(lifeMonths),
        },
      ],
      // Place 0 is "not set", so place 12 is the one that reads 12 months. Choosing "not set"
      // drops the replacement date too; another cycle keeps it.
      change([index = 0]) {
        const chosen = batteryCycleFromPickerIndex(index)
        return { lifeMonths: chosen, replacedOn: chosen === null ? null : replacedOn }
      },
    },
    {
      title: tx('tidro.settings.batteryDate'),
      text: replacedOn ? formatDate(replacedOn) : notSet,
      note: batteryReminderNote({ lifeMonths, replacedOn }, today),
      columns: [
        { key: 'year', label: tx('tidro.picker.year'), values: years, selectedIndex: selectedIndices[0] },
        { key: 'month', label: tx('tidro.picker.month'), values: months, selectedIndex: selectedIndices[1] },
        { key: 'day', label: tx('tidro.picker.day'), values: days, selectedIndex: selectedIndices[2] },
      ],
      // The places come in the order of the columns: year, month, day. Today itself is accepted; a
      // later date gives back the message, and nothing is there to keep.
      change(indices) {
        const date = batteryDateFromPickerIndices(indices, years)
        return date > today ? tx('tidro.picker.futureDate') : { lifeMonths, replacedOn: date }
      },
    },
  ]
}
