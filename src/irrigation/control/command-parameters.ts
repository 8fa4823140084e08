// Reads what commands bring along. Nothing has been checked before.

import { isOneOf, isPlainRecord, type PlainRecord } from '../../domain'
import {
  isProgramSlot,
  isWeekdayMask,
  PROGRAM_TAGS,
  type TidroProgram,
  type TidroProgramParameters,
} from '../model/programs/program'
import { type TidroSettingsChanges, WRITABLE_SETTINGS } from '../model/settings'

/**
 * Derived from the list, so a writable setting added there must also get an entry in settingChecks
 * before the code compiles.
 */
type SettingsField = (typeof WRITABLE_SETTINGS)[number]

const isBoolean = (value: unknown) => typeof value === 'boolean'
/**
 * Number.isFinite converts nothing: "5" fails as well as NaN and Infinity.
 */
const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)
const isNumberList = (value: unknown): value is number[] =>
  Array.isArray(value) && value.every(isFiniteNumber)

/**
 * Without a problem of its own, a setting fails as "invalid_setting:" and its name.
 */
type SettingCheck = { isValid: (value: unknown) => boolean; problem?: string }

const needs = (isValid: SettingCheck['isValid']): SettingCheck => ({ isValid })

/** In the order in which they are checked. */
const settingChecks: Record<SettingsField, SettingCheck> = {
  standby: needs(isBoolean),
  wiredRainSensorEnabled: needs(isBoolean),
  soilSensorThreshold: needs(isFiniteNumber),
  seasonAdjustmentAll: needs(isFiniteNumber),
  ecOpenSeconds: needs(isFiniteNumber),
  ecCloseSeconds: needs(isFiniteNumber),
  disabledSiteMask: needs(isFiniteNumber),
  site1Mode: { isValid: (value) => value === 1 || value === 2, problem: 'invalid_site1_mode' },
  seasonAdjustmentMode: {
    isValid: (value) => value === 0 || value === 1,
    problem: 'invalid_season_adjustment_mode',
  },
  seasonAdjustmentMonths: needs(isNumberList),
  manualDurationsSeconds: needs(isNumberList),
}

/** Null means that a setting stays as it is. */
export function parseSettingsChanges(patch: unknown): TidroSettingsChanges {
  // A patch that is no record counts as empty and ends in no_settings_to_save.
  const wanted = isPlainRecord(patch) ? patch : {}
  // Names are checked before values, so { colour: null } is refused although null would otherwise
  // be skipped.
  const unknown = Object.keys(wanted).find((name) => !isOneOf(name, WRITABLE_SETTINGS))
  if (unknown !== undefined) throw new Error(`unsupported_tidro_setting:${unknown}`)

  const changes = Object.entries(settingChecks).flatMap(([field, { isValid, problem }]) => {
    const value = wanted[field]
    if (value === null || value === undefined) return []
    if (!isValid(value)) throw new Error(problem ?? `invalid_setting:${field}`)
    return [[field, value] as const]
  })
  // Reached by { standby: null } too: every setting stays as it is, so there is nothing to write.
  if (changes.length === 0) throw new Error('no_settings_to_save')
  return Object.fromEntries(changes)
}

/** The slot is named by its tag, "A" to "D". */
export function parseWateringProgram(slotTag: unknown, program: unknown): TidroProgram {
  const { parameters, startTimesSeconds, siteDurationsSeconds } = isPlainRecord(program) ? program : {}
  if (!isPlainRecord(parameters)) throw new Error('program_parameters_required')
  if (!isNumberList(startTimesSeconds)) throw new Error('program_start_times_invalid')
  const siteDurations = parseSiteDurations(siteDurationsSeconds)
  // Must come before the fields are taken out below, because this assertion gives them their
  // types.
  assertParameters(parameters)
  const { repeatMode, weekdays, intervalDays, evenOdd } = parameters
  const { skipDays, ecEnabled, seasonalAdjustmentEnabled } = parameters

  // The position of the tag gives the slot, counted from 1: "B" is at index 1 and becomes slot 2.
  // "E" is not found and is refused.
  const tag = PROGRAM_TAGS.find((known) => known === slotTag)
  const slot = tag && PROGRAM_TAGS.indexOf(tag) + 1
  if (!tag || !isProgramSlot(slot)) throw new Error('program_slot_invalid')
  // Built field by field, so extra fields of the command are not carried along, and
  // lastDownloadedAt starts as null whatever the command says.
  return {
    slot,
    tag,
    parameters: {
      repeatMode,
      weekdays,
      intervalDays,
      evenOdd,
      skipDays,
      ecEnabled,
      seasonalAdjustmentEnabled,
    },
    startTimesSeconds,
    siteDurationsSeconds: siteDurations,
    lastDownloadedAt: null,
  }
}

function parseSiteDurations(durations: unknown): Record<number, number> {
  if (!isPlainRecord(durations)) throw new Error('program_site_durations_invalid')
  const entries = Object.entries(durations).map(([site, seconds]) => {
    // Number('') is 0, so blank keys are ruled out first; "lawn" becomes NaN and fails. A site
    // that the model lacks, such as 5 of 4, passes here and is refused by a later check.
    const isSiteNumber = site.trim() !== '' && Number.isInteger(Number(site))
    if (!isSiteNumber || !isFiniteNumber(seconds)) throw new Error('program_site_durations_invalid')
    return [Number(site), seconds] as const
  })
  return Object.fromEntries(entries)
}

/**
 * Throws at the first wrong field. When it returns, the compiler treats the record as checked
 * program parameters.
 */
function assertParameters(
  parameters: PlainRecord,
): asserts parameters is PlainRecord & TidroProgramParameters {
  const { repeatMode, evenOdd, weekdays, skipDays, intervalDays } = parameters
  if (!isOneOf(repeatMode, [1, 2, 3])) throw new Error('program_repeat_mode_invalid')
  if (evenOdd !== 1 && evenOdd !== 2) throw new Error('program_even_odd_invalid')
  // Masks are text with a fixed form: "111111", one digit short, is refused.
  if (!isWeekdayMask(weekdays)) throw new Error('program_weekdays_invalid')
  if (!isWeekdayMask(skipDays)) throw new Error('program_skipDays_invalid')
  if (!Number.isInteger(intervalDays)) throw new Error('program_interval_days_invalid')
  if (!isBoolean(parameters.ecEnabled) || !isBoolean(parameters.seasonalAdjustmentEnabled)) {
    throw new Error('program_flags_invalid')
  }
}
