// The list of records shows the phone's copy, page by page. A page that was asked for before the list was read anew or
// cleared is dropped.

import { recordErrorDiagnostic } from '../../../../cloud'
import { type MessageKey, tx } from '../../../../i18n'
import type { TidroRecord } from '../../../../irrigation'
import { arrayResult } from '../../tidro'
import type { TidroDeviceCommands } from '../contract'
import { assertConfirmed, type DeviceWork, isReachable, mayEdit } from './context'
import {
  synchronizeTidroRecords,
  TidroRecordSyncError,
  type TidroRecordSyncResult,
} from './synchronize-records'

export const recordsPerPage = 100

/** Raised whenever the list starts anew. */
export type RecordsGeneration = { current: number }

type RecordCommands = Pick<TidroDeviceCommands, 'onRefresh' | 'onLoadMore' | 'onClearLocal'> & {
  /** Lists what the controller tells also by itself: a run that has just ended. */
  takeReported(records: readonly TidroRecord[]): Promise<void>
}

/**
 * `generation` is one object shared with the caller. Whoever waits for a page remembers its number
 * first and compares it afterwards.
 */
export function recordCommands(work: DeviceWork, generation: RecordsGeneration): RecordCommands {
  const { get, set, repository, deviceId, notify } = work

  async function readDeviceRecords(): Promise<TidroRecord[]> {
    const receipt = await work.execute('irrigation.records.read', {})
    // It takes long, so it gives way to whatever the user does, and begins anew.
    if (receipt.errorMessage === 'command_preempted_by_interactive') return readDeviceRecords()
    // Any other failure is left to `assertConfirmed`; what it throws becomes a failure of the
    // stage 'read'.
    return arrayResult(assertConfirmed(receipt), 'records') as TidroRecord[]
  }

  // New records are found by counting: 120 stored before and 127 after an import of 50 means that
  // 7 were new. Without `canEdit` no deletion is handed over, and the controller keeps its
  // records.
  async function synchronize() {
    const countBefore = await repository.countRecords(deviceId)
    return synchronizeTidroRecords({
      readDeviceRecords,
      /** The phone stores whatever a controller tells, so most of them may be there already. */
      async importLocalRecords(records) {
        await repository.importRecords(deviceId, records)
        return (await repository.countRecords(deviceId)) - countBefore
      },
      deleteDeviceRecords: get().canEdit
        ? async () => assertConfirmed(await work.execute('irrigation.records.delete', {}))
        : undefined,
    })
  }

  async function readFirstPage() {
    // Raised before asking, so of two readings only the later one fills the list. If this makes it
    // 5 and clearing makes it 6 in the meantime, the page is dropped.
    const wanted = ++generation.current
    const { records, nextCursor } = await repository.listRecordPage(deviceId, { limit: recordsPerPage })
    if (generation.current === wanted) set({ records, cursor: nextCursor })
  }

  async function reportSyncFailure(error: unknown) {
    // Such an error comes from outside the stages: the first count, or reading the page after a
    // finished synchronization.
    if (!(error instanceof TidroRecordSyncError)) return work.fail(error, 'tidro.recordsSyncFailed')
    // Only the deletion failed, so the new records are stored and can be shown. If that fails too,
    // it stays quiet: the user is about to hear of the first error.
    if (error.localRecordsSaved) await readFirstPage().catch(() => {})
    // Hands on the cause, so `work.fail` gets the original error and not its wrapper.
    if (error.stage === 'read') return work.fail(error.cause, 'tidro.recordsReadFailed')
    // Importing and deleting don't go through `work.fail`, so their error is recorded here.
    recordErrorDiagnostic(error)
    notify(tx(error.stage === 'import' ? 'tidro.recordsSaveFailed' : 'tidro.recordsSavedClearFailed'), {
      variant: 'error',
    })
  }

  return {
    async onRefresh() {
      // `refreshing` also serves as the lock, and `finally` frees it after a failure too;
      // otherwise no later refresh would start.
      if (get().refreshing || !isReachable(work)) return
      set({ refreshing: true })
      try {
        const result = await synchronize()
        await readFirstPage()
        notify(tx(outcome(result), { count: result.imported }))
      } catch (error) {
        await reportSyncFailure(error)
      } finally {
        set({ refreshing: false })
      }
    },

    async takeReported(reported) {
      // Remembered but not raised: adding on top doesn't start the list anew, so a first page on
      // its way still counts.
      const wanted = generation.current
      await repository.importRecords(deviceId, reported)
      work.touch()
      const { records: newest } = await repository.listRecordPage(deviceId, { limit: recordsPerPage })
      if (generation.current !== wanted) return
      // The older pages stay, for whoever is reading there.
      const listed = new Set(get().records.map(({ id }) => id))
      // If 3 of the newest 100 aren't listed yet, just these 3 go on top. The cursor stays, as it
      // belongs to the end of the list.
      set({ records: [...newest.filter(({ id }) => !listed.has(id)), ...get().records] })
    },

    async onLoadMore() {
      const { cursor, loadingMore } = get()
      // A null cursor means that there is no older page.
      if (!cursor || loadingMore) return
      set({ loadingMore: true })
      try {
        const page = await repository.listRecordPage(deviceId, { limit: recordsPerPage, cursor })
        // The list has begun anew.
        if (get().cursor !== cursor) return
        const listed = new Set(get().records.map(({ id }) => id))
        // Skips what is listed already, as a second entry with the same id would show a run twice.
        // The cursor moves on even if nothing is added.
        const added = page.records.filter(({ id }) => !listed.has(id))
        set({ records: [...get().records, ...added], cursor: page.nextCursor })
      } catch (error) {
        work.fail(error, 'tidro.recordsMoreFailed')
      } finally {
        // Reached by the early return above as well, so a dropped page doesn't block the next one.
        set({ loadingMore: false })
      }
    },

    async onClearLocal() {
      if (!mayEdit(work)) return
      try {
        await repository.clearLocalRecords(deviceId)
        // Without this, a first page asked for before the clearing could bring the removed records
        // back. The null cursor below does the same for an older page.
        generation.current++
        set({ records: [], cursor: null })
        notify(tx('tidro.recordsClearedPhone'))
      } catch (error) {
        work.fail(error, 'tidro.clearFailed')
      }
    },
  }
}

/**
 * `received` is what the controller told, `imported` what was new of it. With 50 received, 7 new
 * and nothing deleted it is 'tidro.recordsImportedKept'; with 50, 0 and a deletion
 * 'tidro.recordsSyncedCleared'.
 */
function outcome({ received, imported, deviceCleared }: TidroRecordSyncResult): MessageKey {
  if (received === 0) return 'tidro.recordsNone'
  if (imported > 0) return deviceCleared ? 'tidro.recordsImportedCleared' : 'tidro.recordsImportedKept'
  return deviceCleared ? 'tidro.recordsSyncedCleared' : 'tidro.recordsSavedLocal'
}
