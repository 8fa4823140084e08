// The controller runs one of the four programs: the one that it took last.

import { localCalendarDate } from '../calendar-date'
import { createDefaultPrograms, isSameProgram, type TidroProgram, type TidroProgramSlot } from './program'

export type ProgramSyncState = {
  selectedProgram: TidroProgram | null
  downloadedSlot: TidroProgramSlot | null
  hasUnsyncedChanges: boolean
  canOpenPreview: boolean
}

export function deriveProgramSyncState(
  programs: readonly TidroProgram[],
  selectedSlot: TidroProgramSlot | null,
  isPreviewAllowed: boolean,
): ProgramSyncState {
  const selectedProgram = programs.find((program) => program.slot === selectedSlot) ?? null
  const downloadedSlot = lastDownloadedProgram(programs)?.slot ?? null
  const hasUnsyncedChanges =
    selectedProgram !== null &&
    (selectedProgram.lastDownloadedAt === null ||
      selectedProgram.hasPendingChanges === true ||
      downloadedSlot !== selectedSlot)
  return {
    selectedProgram,
    downloadedSlot,
    hasUnsyncedChanges,
    canOpenPreview: isPreviewAllowed && hasUnsyncedChanges,
  }
}

/** The controller told just what the phone knows: the same program, with its intervals counted from the same day. */
export function isKnownToRun(told: TidroProgram | null, known: TidroProgram | null): boolean {
  if (!told || !known) return told === known
  const { intervalsFrom = localCalendarDate(known.lastDownloadedAt ?? undefined) } = known
  return isSameProgram(told, known) && (told.intervalsFrom ?? intervalsFrom) === intervalsFrom
}

/** Somebody has made something of it, perhaps only begun to. */
export const isTouched = (program: TidroProgram): boolean =>
  !createDefaultPrograms().some((untouched) => isSameProgram(untouched, program))

/** The program that the controller runs, as far as the phone knows: the one that it has confirmed last. */
export function lastDownloadedProgram(programs: readonly TidroProgram[]): TidroProgram | null {
  let last: { program: TidroProgram; at: number } | null = null
  for (const program of programs) {
    const at = program.lastDownloadedAt
    if (at !== null && (!last || at > last.at)) last = { program, at }
  }
  return last?.program ?? null
}
