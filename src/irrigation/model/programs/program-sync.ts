// The controller runs one of the four programs: the one that it took last.

import type { TidroProgram, TidroProgramSlot } from './program'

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

/** The program that the controller runs, as far as the phone knows: the one that it has confirmed last. */
export function lastDownloadedProgram(programs: readonly TidroProgram[]): TidroProgram | null {
  let last: { program: TidroProgram; at: number } | null = null
  for (const program of programs) {
    const at = program.lastDownloadedAt
    if (at !== null && (!last || at > last.at)) last = { program, at }
  }
  return last?.program ?? null
}
