// A failing phone spoils what it stores, if only by a letter. What isn't whole any more counts as lost.

import { isPlainRecord } from '../../domain'
import type { SqlValue } from '../../platform/sqlite'
import { parseStored } from '../../storage/stored-json'
import { parseSettingsChanges, parseWateringProgram } from '../control/command-parameters'
import type { TidroProgram } from '../model/programs/program'
import { MAX_PROGRAM_STARTS } from '../model/programs/program-editing'
import { type TidroSettingsSnapshot, WRITABLE_SETTINGS } from '../model/settings'

export const readProgram = (json: SqlValue | undefined) => usableProgram(parseStored(json))

/** Null for anything but a list. */
export function readPrograms(json: SqlValue | undefined): TidroProgram[] | null {
  const programs = parseStored(json)
  // An unusable program is dropped by itself and the others stay.
  return Array.isArray(programs) ? programs.flatMap((program) => usableProgram(program) ?? []) : null
}

function usableProgram(value: unknown): TidroProgram | null {
  if (!isPlainRecord(value)) return null
  try {
    // Parsing starts from the tag, so comparing the slots also catches a program whose tag and
    // slot don't belong together.
    const { slot, startTimesSeconds } = parseWateringProgram(value.tag, value)
    // Phones once stored whatever they were told.
    const isUsable = slot === value.slot && startTimesSeconds.length <= MAX_PROGRAM_STARTS
    // The parsed result serves only as a check. What is returned is the stored object itself, with
    // everything else it holds.
    return isUsable ? (value as TidroProgram) : null
  } catch {
    // The parser throws on values it refuses, and here that means the program is lost.
    return null
  }
}

export function readSettings(json: SqlValue | undefined): TidroSettingsSnapshot | null {
  const settings = parseStored(json)
  if (!isPlainRecord(settings)) return null
  const { deviceTimeSeconds, timezoneOffsetSeconds } = settings
  const writable = WRITABLE_SETTINGS.map((name) => [name, settings[name]] as const)
  try {
    parseSettingsChanges(Object.fromEntries(writable))
    // One missing writable setting makes the whole snapshot count as lost. Number.isFinite
    // converts nothing, so a time stored as text fails as well.
    const isWhole =
      writable.every(([, value]) => value !== undefined) &&
      [deviceTimeSeconds, timezoneOffsetSeconds].every(Number.isFinite)
    return isWhole ? (settings as TidroSettingsSnapshot) : null
  } catch {
    return null
  }
}
