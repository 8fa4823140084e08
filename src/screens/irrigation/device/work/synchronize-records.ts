// The controller remembers its latest runs only. The phone takes them over, and then frees the controller's memory.

import type { TidroRecord } from '../../../../irrigation'

export type TidroRecordSyncOperations = {
  readDeviceRecords(): Promise<TidroRecord[]>
  /** Gives the number of those that were new. */
  importLocalRecords(records: TidroRecord[]): Promise<number>
  /** Left out for whoever may not delete anything. */
  deleteDeviceRecords?: () => Promise<unknown>
}

export type TidroRecordSyncResult = { received: number; imported: number; deviceCleared: boolean }

type Stage = 'read' | 'import' | 'delete'

export class TidroRecordSyncError extends Error {
  override readonly name = 'TidroRecordSyncError'
  readonly stage: Stage
  /** The phone has the records; only the controller's memory isn't free. */
  readonly localRecordsSaved: boolean

  constructor(stage: Stage, cause: unknown) {
    super(`tidro_record_sync_${stage}_failed`, { cause })
    this.stage = stage
    this.localRecordsSaved = stage === 'delete'
  }
}

/** A record leaves the controller only once it is stored here. */
export async function synchronizeTidroRecords(
  operations: TidroRecordSyncOperations,
): Promise<TidroRecordSyncResult> {
  const { readDeviceRecords, importLocalRecords, deleteDeviceRecords } = operations
  const records = await inStage('read', readDeviceRecords)
  const imported = await inStage('import', () => importLocalRecords(records))
  const received = records.length
  if (received === 0 || !deleteDeviceRecords) return { received, imported, deviceCleared: false }
  await inStage('delete', deleteDeviceRecords)
  return { received, imported, deviceCleared: true }
}

async function inStage<Result>(stage: Stage, operation: () => Promise<Result>): Promise<Result> {
  try {
    return await operation()
  } catch (cause) {
    throw new TidroRecordSyncError(stage, cause)
  }
}
