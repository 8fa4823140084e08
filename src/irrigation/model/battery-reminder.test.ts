/*
 * Checks when a battery is due, which lifetimes count as valid, and which settings are refused.
 * Reading is lenient and answers null where nothing can be worked out, while validating throws a
 * code. Each call gets its day as an argument, so the results don't depend on the clock.
 */
import { expect, test } from 'vitest'
import {
  batteryReplacementReminder,
  normalizeBatteryLifeMonths,
  type TidroBatteryReminder,
  validateBatteryReminderSettings,
} from './battery-reminder'

const today = '2024-03-15'

// Due on 15 March, the battery gives a warning from 15 February on, and on the due day itself it
// has expired.
test.each([
  ['2024-02-14', 'normal'],
  ['2024-02-15', 'warning'],
  ['2024-03-14', 'warning'],
  ['2024-03-15', 'expired'],
])('on %s a battery of 12 months from March 2023 is %s', (day, status) => {
  expect(batteryReplacementReminder({ lifeMonths: 12, replacedOn: '2023-03-15' }, day)).toEqual({
    replacementDate: '2024-03-15',
    status,
  })
})

test('reminds of nothing without a life, a day or today', () => {
  expect(batteryReplacementReminder({ lifeMonths: null, replacedOn: today }, today)).toBeNull()
  expect(batteryReplacementReminder({ lifeMonths: 12, replacedOn: null }, today)).toBeNull()
  expect(batteryReplacementReminder({ lifeMonths: 12, replacedOn: today }, 'today')).toBeNull()
})

test('reads months', () => {
  // Text is read as a number. Whole months from 1 to 60 pass, so 60 stays and 61 becomes null.
  expect(['12', 60, 0, 61, 1.5, null, undefined].map(normalizeBatteryLifeMonths)).toEqual([
    12,
    60,
    null,
    null,
    null,
    null,
    null,
  ])
})

// The text '12' is refused here although the reader above takes it. The last case shows that a
// future date is refused even without a battery life.
test.each([
  { reminder: { lifeMonths: '12', replacedOn: null }, code: 'battery_life_months_invalid' },
  { reminder: { lifeMonths: 61, replacedOn: null }, code: 'battery_life_months_invalid' },
  { reminder: { lifeMonths: 12, replacedOn: '2024-02-30' }, code: 'battery_replacement_date_invalid' },
  { reminder: { lifeMonths: null, replacedOn: '2024-03-16' }, code: 'battery_replacement_date_future' },
])('refuses $reminder', ({ reminder, code }) => {
  expect(() => validateBatteryReminderSettings(reminder as TidroBatteryReminder, today)).toThrow(code)
})

test('accepts a battery replaced today, and no reminder at all', () => {
  // These calls need no expect, as a refusal would throw and fail the test.
  validateBatteryReminderSettings({ lifeMonths: 12, replacedOn: today }, today)
  validateBatteryReminderSettings({ lifeMonths: null, replacedOn: null }, today)
})
