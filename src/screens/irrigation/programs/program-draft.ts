// One program as the user is changing it. Every change is stored at once, also of a program that can't be synced yet.
// Reading again takes nothing away that was changed here.

import { createStore } from 'zustand'
import { userErrorMessage } from '../../../cloud'
import { tx } from '../../../i18n'
import type { TidroProgram, TidroRepository, TidroSite } from '../../../irrigation'
import type { ReportError } from '../../../state/error-feedback'
import { createProgramDraftSaveQueue } from './draft-save-queue'

export type ProgramDraft = {
  loading: boolean
  /** Null when the phone has no such program. */
  program: TidroProgram | null
  sites: readonly TidroSite[]
  site1IsMaster: boolean
  saving: boolean
  readError: string | null
  saveError: string | null

  load(): Promise<void>
  edit(program: TidroProgram): void
  /** The screen closes. */
  leave(): Promise<void>
}

export type ProgramDraftDependencies = {
  deviceId: string
  slot: number
  repository: Pick<TidroRepository, 'listPrograms' | 'listSites' | 'getSettings' | 'saveProgramDraft'>
  canEdit(): boolean
  reportError: ReportError
}

export const createProgramDraft = (dependencies: ProgramDraftDependencies) =>
  createStore<ProgramDraft>()((set, get) => {
    const { deviceId, slot, repository, canEdit, reportError } = dependencies
    let isEdited = false
    let loads = 0

    const queue = createProgramDraftSaveQueue(async (draft) => {
      await repository.saveProgramDraft(deviceId, draft)
      set({ saveError: null })
    })

    async function saveSoon(program: TidroProgram) {
      const saving = queue.flush(program)
      set({ saving: queue.hasPending() })
      // What couldn't be stored is tried again with the next change, or when the screen closes.
      await saving.catch(() => {})
      set({ saving: queue.hasPending() })
    }

    return {
      loading: true,
      program: null,
      sites: [],
      site1IsMaster: false,
      saving: false,
      readError: null,
      saveError: null,

      async load() {
        const ownLoad = ++loads
        set({ loading: true })
        try {
          const [programs, sites, settings] = await Promise.all([
            repository.listPrograms(deviceId),
            repository.listSites(deviceId),
            repository.getSettings(deviceId),
          ])
          if (ownLoad !== loads) return
          const stored = programs.find((program) => program.slot === slot) ?? null
          set({
            program: isEdited ? get().program : stored,
            sites,
            site1IsMaster: settings?.site1Mode === 2,
            readError: null,
          })
        } catch (error) {
          if (ownLoad !== loads) return
          const message = tx('tidro.editorScreen.readFailed', { error: userErrorMessage(error) })
          set({ readError: message })
          reportError(error, { message })
        } finally {
          if (ownLoad === loads) set({ loading: false })
        }
      },

      edit(program) {
        if (!canEdit()) return
        isEdited = true
        set({ program })
        void saveSoon(program)
      },

      async leave() {
        const { program } = get()
        // What nobody changed here may have changed elsewhere, such as by a reading of the controller's program.
        if (!program || !isEdited || !canEdit()) return
        try {
          await queue.flush(program)
        } catch (error) {
          const saveError = userErrorMessage(error)
          set({ saveError })
          reportError(error, { message: tx('tidro.editorScreen.saveFailedNotify', { error: saveError }) })
        }
      },
    }
  })
