// The programs of one controller that were put aside on this phone.

import { createStore } from 'zustand'
import { userErrorMessage } from '../../../cloud'
import { tx } from '../../../i18n'
import type { TidroProgramBackup, TidroRepository } from '../../../irrigation'
import type { ReportError } from '../../../state/error-feedback'
import type { ToastState } from '../../../state/toast'

/**
 * State and actions of the list in one store. `loading` is true from the start, so that the empty
 * list isn't taken for a result before the first load has ended.
 */
export type ProgramBackups = {
  loading: boolean
  /** Newest first. */
  backups: readonly TidroProgramBackup[]
  /**
   * Stays through a new attempt and goes away only when one succeeds.
   */
  readError: string | null
  /**
   * Also serves as the lock: until it is null again, `importBackup` returns without doing
   * anything.
   */
  importingId: string | null

  load(owner: BackupOwner | null): Promise<void>
  importBackup(backup: TidroProgramBackup): Promise<void>
}

export type BackupOwner = { accountId: string; yardId: string; model: string }

export type ProgramBackupsDependencies = {
  deviceId: string
  repository: Pick<TidroRepository, 'listBackups' | 'importBackup'>
  canEdit(): boolean
  notify: ToastState['notify']
  reportError: ReportError
  /** Before a wait; tells afterwards whether the user is still there. */
  keepWatch(): () => boolean
  goBack(): void
}

export const createProgramBackups = (dependencies: ProgramBackupsDependencies) =>
  createStore<ProgramBackups>()((set, get) => {
    const { deviceId, repository, canEdit, notify, reportError, keepWatch, goBack } = dependencies
    // The number of the newest load. If load 2 starts while load 1 is still reading, `loads` is 2
    // and load 1 finds 1 !== 2: its list, its error and its end are all ignored, and `loading`
    // stays true until load 2 is done.
    let loads = 0

    return {
      loading: true,
      backups: [],
      readError: null,
      importingId: null,

      async load(owner) {
        const ownLoad = ++loads
        set({ loading: true })
        try {
          // No owner means an empty list without a read. It still counts as a load, so an older
          // read that ends later can't fill the list again.
          const backups = owner
            ? await repository.listBackups(owner.accountId, owner.yardId, owner.model)
            : []
          if (ownLoad === loads) set({ backups, readError: null })
        } catch (error) {
          if (ownLoad !== loads) return
          const readError = tx('tidro.backups.readFailed', { error: userErrorMessage(error) })
          // The backups already shown are left as they are.
          set({ readError })
          reportError(error, { message: readError })
        } finally {
          if (ownLoad === loads) set({ loading: false })
        }
      },

      async importBackup(backup) {
        // There is no wait between this check and setting the id, so two calls in quick succession
        // can't both get through. The second call is dropped, not queued.
        if (get().importingId !== null || !canEdit()) return
        set({ importingId: backup.id })
        const isStillHere = keepWatch()
        try {
          await repository.importBackup(deviceId, backup)
          notify(tx('tidro.backups.imported'))
          // Somebody who has left in the meantime still gets the message, but isn't sent back from
          // where they are now.
          if (isStillHere()) goBack()
        } catch (error) {
          reportError(error, {
            message: tx('tidro.backups.importFailed', { error: userErrorMessage(error) }),
          })
        } finally {
          // Runs after success and failure alike; otherwise one failed import would block all
          // later ones.
          set({ importingId: null })
        }
      },
    }
  })
