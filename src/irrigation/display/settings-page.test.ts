/*
 * Checks the settings rows of three models and the conversions between stored values and wheel
 * places. Most conversions are tried in both directions, with inputs beyond the ends of the wheel
 * to show where they stop.
 */
import { expect, test } from 'vitest'
import { DEVICE_CAPABILITIES } from '../model/controller-model'
import {
  batteryCycleFromPickerIndex,
  batteryCyclePickerIndex,
  batteryDateFromPickerIndices,
  batteryDatePickerModel,
  deviceSettingRows,
  formatSeasonValue,
  seasonValueFromPickerIndex,
  seasonValuePickerIndex,
} from './settings-page'

test.each([
  ['RQ161TN', 'nickname rainSensor soilThreshold standby seasonAdjustment ecTiming'],
  ['RQ164TN', 'nickname site1Mode rainSensor soilThreshold standby seasonAdjustment ecTiming'],
  ['RQ168TN', 'nickname seasonAdjustment ecTiming'],
] as const)('%s has the rows %s', (model, rows) => {
  expect(deviceSettingRows(DEVICE_CAPABILITIES[model]).join(' ')).toBe(rows)
})

test('the battery wheels turn a date into places and back', () => {
  // No replacement date is given, so the wheels stand at today: 2024 is place 24, March place 2
  // and the 15th place 14.
  const picker = batteryDatePickerModel(null, '2024-03-15')
  expect(picker.years).toEqual(Array.from({ length: 25 }, (_, index) => String(2000 + index)))
  expect([picker.months.at(0), picker.months.at(-1), picker.days.at(-1)]).toEqual(['01', '12', '31'])
  expect(picker.selectedIndices).toEqual([24, 2, 14])
  expect(batteryDateFromPickerIndices(picker.selectedIndices, picker.years)).toBe('2024-03-15')

  // 1998 lies before the first year, so the wheel stops at 2000 while month and day stay as they
  // were.
  expect(batteryDatePickerModel('1998-05-01', '2024-03-15').selectedIndices).toEqual([0, 4, 0])
  expect(batteryDateFromPickerIndices([23, 1, 30], picker.years)).toBe('2023-02-28')
  // Place 99 stops at the last year, and the absent month and day count as place 0.
  expect(batteryDateFromPickerIndices([99], picker.years)).toBe('2024-01-01')
  expect(() => batteryDateFromPickerIndices([0, 0, 0], [])).toThrow('battery_date_years_empty')
  expect(() => batteryDatePickerModel(null, 'today')).toThrow('calendar_date_invalid')
})

test('the wheels of battery life and season', () => {
  // 61 is out of range and 1.5 is no whole month, so both show as no battery life.
  expect([null, 12, 61, 1.5].map(batteryCyclePickerIndex)).toEqual([0, 12, 0, 0])
  expect([0, 12, 75].map(batteryCycleFromPickerIndex)).toEqual([null, 12, 60])
  // Zero percent stands at place 99, because the wheel starts at -99.
  expect([-120, 0, 100].map(seasonValuePickerIndex)).toEqual([0, 99, 199])
  expect([0, 99, 250].map(seasonValueFromPickerIndex)).toEqual([-99, 0, 100])
  expect([20, 0, -15].map(formatSeasonValue)).toEqual(['+20%', '0%', '-15%'])
})
