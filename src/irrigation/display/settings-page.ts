// The settings page: which rows it has, and where its wheels stand.

import { roundWithin, twoDigits } from '../../domain'
import { normalizeBatteryLifeMonths } from '../model/battery-reminder'
import { clampCalendarDate, localCalendarDate, parseCalendarDate } from '../model/calendar-date'
import type { TidroModelCapabilities } from '../model/controller-model'

export type DeviceSettingRow =
  'nickname' | 'site1Mode' | 'rainSensor' | 'soilThreshold' | 'standby' | 'seasonAdjustment' | 'ecTiming'

/**
 * Pairs each row with whether the model supports it. Filtering keeps the order of the pairs, so
 * that is also the order of the rows in the result.
 */
export function deviceSettingRows(capabilities: TidroModelCapabilities): DeviceSettingRow[] {
  const rows: [DeviceSettingRow, boolean][] = [
    ['nickname', true],
    ['site1Mode', capabilities.supportsSite1Mode],
    ['rainSensor', capabilities.supportsRainSensor],
    ['soilThreshold', capabilities.supportsSoilSensorSetting],
    ['standby', capabilities.supportsStandby],
    ['seasonAdjustment', true],
    ['ecTiming', true],
  ]
  return rows.filter(([, isSupported]) => isSupported).map(([row]) => row)
}

/**
 * An address or a firmware version of nothing but spaces becomes null, so a caller has one case to
 * test for.
 */
export const deviceTechnicalInformation = (device: {
  model: string
  displayAddress: string
  firmwareVersion: string
}) => ({
  model: device.model,
  address: device.displayAddress.trim() || null,
  firmwareVersion: device.firmwareVersion.trim() || null,
})

/** The first entry stands for no battery life, entry 12 for 12 months. */
export const batteryCyclePickerIndex = (lifeMonths: number | null) =>
  normalizeBatteryLifeMonths(lifeMonths) ?? 0

/**
 * Undoes batteryCyclePickerIndex. Place 0 becomes null, and higher places stop at 60, the longest
 * life that normalizeBatteryLifeMonths accepts.
 */
export const batteryCycleFromPickerIndex = (index: number) => (index <= 0 ? null : roundWithin(index, 1, 60))

/**
 * Both the list of years and the selected place count from this year, so they move together when
 * it changes.
 */
const firstBatteryYear = 2000

type BatteryDatePicker = {
  years: string[]
  months: string[]
  days: string[]
  /** Of the year, the month and the day. */
  selectedIndices: [number, number, number]
}

/** Stands at today while no date is set. */
export function batteryDatePickerModel(
  replacedOn: string | null,
  today = localCalendarDate(),
): BatteryDatePicker {
  // Today is needed even when a replacement date is set, because the current year ends the list of
  // years.
  const currentDate = parseCalendarDate(today)
  if (!currentDate) throw new Error('calendar_date_invalid')
  // A date that can't be parsed is treated like a missing one.
  const shown = parseCalendarDate(replacedOn) ?? currentDate
  return {
    years: numbersAsText(firstBatteryYear, currentDate.year),
    months: numbersAsText(1, 12),
    days: numbersAsText(1, 31),
    selectedIndices: [Math.max(0, shown.year - firstBatteryYear), shown.month - 1, shown.day - 1],
  }
}

/** 31 February becomes the last day of February. */
export function batteryDateFromPickerIndices(indices: readonly number[], years: readonly string[]): string {
  // Places that are left out count as 0, so [99] alone means 1 January of the last year.
  const [yearIndex = 0, monthIndex = 0, dayIndex = 0] = indices
  // An empty list has no entry to find, which leads to the error below.
  const year = years[roundWithin(yearIndex, 0, years.length - 1)]
  if (year === undefined) throw new Error('battery_date_years_empty')
  // Places count from 0, months and days from 1: place 1 with place 30 asks for 31 February, which
  // in 2023 gives the 28th.
  return clampCalendarDate(Number(year), monthIndex + 1, dayIndex + 1)
}

/** The first entry is -99 %. */
export const seasonValuePickerIndex = (percent: number) => roundWithin(percent + 99, 0, 199)

/**
 * Undoes seasonValuePickerIndex: place 0 is -99, place 99 is 0 and place 199 is 100.
 */
export const seasonValueFromPickerIndex = (index: number) => roundWithin(index - 99, -99, 100)

/**
 * Only the plus has to be added, as a negative number brings its own sign.
 */
export const formatSeasonValue = (percent: number) => `${percent > 0 ? '+' : ''}${percent}%`

/**
 * Both ends are included, hence the + 1: 1 to 12 gives twelve entries, "01" to "12".
 */
const numbersAsText = (first: number, last: number) =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => twoDigits(first + index))
