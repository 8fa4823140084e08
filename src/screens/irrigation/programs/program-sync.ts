// Writing a program to its controller. Only a complete program without conflicts goes out, and what the controller hasn't
// confirmed counts as not written.

import { recordErrorDiagnostic } from '../../../cloud'
import type { CommandReceipt } from '../../../device-control'
import type { DeviceHub } from '../../../device-hub'
import { type MessageKey, tx } from '../../../i18n'
import {
  buildProgramSyncPreview,
  lastDownloadedProgram,
  type ProgramProblem,
  type ProgramSyncPreview,
  type TidroModelCapabilities,
  type TidroProgram,
  type TidroRepository,
  type TidroSettingsSnapshot,
  type TidroSite,
  validateProgramForDownload,
} from '../../../irrigation'
import { trueNow } from '../../../platform/clock'
import type { Readable } from '../../../state/active-workspace'
import { receiptSucceeded, type TidroSources, viewTidro } from '../tidro'

/**
 * All that syncing needs from outside, so a test can swap a single method. The getters answer at
 * once, for the moment of the call; what needs the database or the controller returns a promise.
 */
export type ProgramSyncPort = {
  listPrograms(deviceId: string): Promise<TidroProgram[]>
  listConfirmedPrograms(deviceId: string): Promise<TidroProgram[]>
  listSites(deviceId: string): Promise<TidroSite[]>
  getSettings(deviceId: string): Promise<TidroSettingsSnapshot | null>
  getReady(deviceId: string): boolean
  getCanEdit(deviceId: string): boolean
  getCapabilities(deviceId: string): TidroModelCapabilities
  /**
   * A refused or unclear write may come back as a receipt, so a resolved promise doesn't mean that
   * the program was written.
   */
  execute(deviceId: string, program: TidroProgram): Promise<CommandReceipt>
  saveProgramConfirmed(deviceId: string, program: TidroProgram): Promise<void>
  now(): number
}

export type ProgramSyncState = {
  program: TidroProgram
  /** What the controller runs, as far as the phone knows: syncing replaces it. */
  running: TidroProgram | null
  sites: TidroSite[]
  settings: TidroSettingsSnapshot | null
  preview: ProgramSyncPreview
  /** Why the program isn't complete. */
  validation: ProgramProblem | null
  ready: boolean
  canEdit: boolean
}

/**
 * Derived from the table of texts below, so a new reason can't be added without a text for it.
 */
export type ProgramSyncBlock = keyof typeof blockTexts

/**
 * The code doubles as the error message, so callers can match either; blockedMessage turns it into
 * words for the user.
 */
export class ProgramSyncBlockedError extends Error {
  override readonly name = 'ProgramSyncBlockedError'
  readonly code: ProgramSyncBlock

  constructor(code: ProgramSyncBlock) {
    super(code)
    this.code = code
  }
}

export async function loadProgramSyncState(
  port: ProgramSyncPort,
  deviceId: string,
  slot: number,
  seen?: TidroProgram,
): Promise<ProgramSyncState> {
  // The four reads run side by side, and if one fails the whole load fails. Nothing is shown from
  // a partial answer.
  const [programs, confirmedPrograms, sites, settings] = await Promise.all([
    port.listPrograms(deviceId),
    port.listConfirmedPrograms(deviceId),
    port.listSites(deviceId),
    port.getSettings(deviceId),
  ])
  // A program passed as `seen` wins over the stored one, even if its draft has changed or is gone.
  // Without it, the slot decides.
  const program = seen ?? programs.find((candidate) => candidate.slot === slot)
  // Thrown here because nothing below can be worked out without a program. That is why blockOf
  // never returns this reason.
  if (!program) throw new ProgramSyncBlockedError('program_missing')
  // Readiness and the right to edit are asked after the reads, so they fit the moment of the
  // result rather than its start.
  return {
    program,
    running: lastDownloadedProgram(confirmedPrograms),
    sites,
    settings,
    preview: previewProgram(program, settings, port.getCapabilities(deviceId), port.now()),
    validation: validateProgramForDownload(program, settings?.site1Mode === 2),
    ready: port.getReady(deviceId),
    canEdit: port.getCanEdit(deviceId),
  }
}

/** What the program will do once it is written: the controller then counts its intervals from today. */
export const previewProgram = (
  program: TidroProgram,
  settings: TidroSettingsSnapshot | null,
  { usesRotationProgram }: TidroModelCapabilities,
  now = trueNow(),
): ProgramSyncPreview =>
  buildProgramSyncPreview({
    program: { ...program, lastDownloadedAt: null, intervalsFrom: undefined },
    settings,
    site1IsMaster: settings?.site1Mode === 2,
    usesRotationProgram,
    now,
    dateLimit: 30,
  })

/**
 * Everything is read anew: what was shown may no longer be true. Only the program is the one that was `seen`, whoever has
 * gone on with its draft since.
 */
export async function syncLatestProgram(
  port: ProgramSyncPort,
  deviceId: string,
  slot: number,
  seen?: TidroProgram,
): Promise<CommandReceipt> {
  const state = await loadProgramSyncState(port, deviceId, slot, seen)
  const block = blockOf(state)
  if (block) throw new ProgramSyncBlockedError(block)
  // The state's own program goes out and is later saved as confirmed. Taking the stored draft for
  // the second step would confirm edits that the controller never got.
  const receipt = await port.execute(deviceId, state.program)
  // Must follow the receipt. After a failed one nothing is saved, so the draft keeps its pending
  // mark, and the receipt goes back to the caller instead of being thrown.
  if (receiptSucceeded(receipt)) await port.saveProgramConfirmed(deviceId, state.program)
  return receipt
}

/**
 * The first reason that applies wins: what is wrong with the program itself comes before the
 * connection, and the right to edit comes last. A program without start times on a disconnected
 * controller gives 'validation', not 'not_ready'.
 */
export function blockOf({ validation, preview, ready, canEdit }: ProgramSyncState): ProgramSyncBlock | null {
  if (validation) return 'validation'
  if (!preview.hasRuns) return 'no_runs'
  if (preview.hasConflict) return 'conflict'
  if (!ready) return 'not_ready'
  return canEdit ? null : 'read_only'
}

export const blockText = (block: ProgramSyncBlock): string => tx(blockTexts[block])

/**
 * A known block gets its own text. Any other error is recorded for diagnosis, and the user reads a
 * general sentence.
 */
export function blockedMessage(error: unknown): string {
  if (error instanceof ProgramSyncBlockedError) return blockText(error.code)
  recordErrorDiagnostic(error)
  return tx('tidro.preview.blockedUnknown')
}

/**
 * `satisfies` checks each text key yet keeps the exact names, from which ProgramSyncBlock is made.
 */
const blockTexts = {
  program_missing: 'tidro.preview.blockedProgramMissing',
  validation: 'tidro.preview.blockedValidation',
  no_runs: 'tidro.preview.blockedNoRuns',
  conflict: 'tidro.preview.blockedConflict',
  not_ready: 'tidro.preview.blockedNotReady',
  read_only: 'tidro.preview.blockedReadOnly',
} satisfies Record<string, MessageKey>

type SyncSources = Omit<TidroSources, 'hub'> & {
  hub: Readable<DeviceHub>
  repository: Pick<
    TidroRepository,
    'listPrograms' | 'listConfirmedPrograms' | 'listSites' | 'getSettings' | 'saveProgramConfirmed'
  >
}

export function createProgramSyncPort(sources: SyncSources): ProgramSyncPort {
  const { hub, repository } = sources
  // Looked up on each call, so a session that has come or gone since the port was made is noticed.
  // Null without a session.
  const snapshotOf = (deviceId: string) => hub.getState().getTidroSession(deviceId)?.getSnapshot() ?? null
  const view = (deviceId: string) => viewTidro(sources, deviceId, snapshotOf(deviceId))

  return {
    listPrograms: (deviceId) => repository.listPrograms(deviceId),
    listConfirmedPrograms: (deviceId) => repository.listConfirmedPrograms(deviceId),
    listSites: (deviceId) => repository.listSites(deviceId),
    // The settings that the live session reports go first; the stored ones serve when there is no
    // session or it has none yet.
    getSettings: async (deviceId) =>
      snapshotOf(deviceId)?.settings ?? (await repository.getSettings(deviceId)),
    getReady: (deviceId) => view(deviceId).connected,
    getCanEdit: (deviceId) => view(deviceId).canEdit,
    getCapabilities: (deviceId) => view(deviceId).capabilities,
    // The command's `slot` takes the program's tag, such as 'B', not its number 2.
    execute: (deviceId, program) =>
      hub.getState().execute({ deviceId }, 'irrigation.program.write', { slot: program.tag, program }),
    saveProgramConfirmed: (deviceId, program) =>
      repository.saveProgramConfirmed(deviceId, program, trueNow(), { isOwn: true }),
    now: trueNow,
  }
}
