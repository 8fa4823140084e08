// The coming runs of one program, and its way to the controller.

import { createStore } from 'zustand'
import type { CommandReceipt } from '../../../device-control'
import { tx } from '../../../i18n'
import { PROGRAM_TAGS } from '../../../irrigation'
import type { ToastState } from '../../../state/toast'
import { receiptSucceeded } from '../tidro'
import {
  blockedMessage,
  loadProgramSyncState,
  type ProgramSyncPort,
  type ProgramSyncState,
  syncLatestProgram,
} from './program-sync'

export type ProgramPreview = {
  loading: boolean
  syncing: boolean
  /** As it was last read. */
  state: ProgramSyncState | null
  readError: string | null
  /** Why the last attempt to write it failed. */
  syncError: string | null

  load(): Promise<void>
  sync(): Promise<void>
}

export type ProgramPreviewDependencies = {
  deviceId: string
  slot: number
  port: ProgramSyncPort
  notify: ToastState['notify']
  /** The user still looks at this screen. */
  isLookedAt(): boolean
  /** The garden that is open. */
  yardId(): string | null
  goBack(): void
}

export const createProgramPreview = (dependencies: ProgramPreviewDependencies) =>
  createStore<ProgramPreview>()((set, get) => {
    const { deviceId, slot, port, notify, isLookedAt, yardId, goBack } = dependencies
    let loads = 0

    return {
      loading: true,
      syncing: false,
      state: null,
      readError: null,
      syncError: null,

      async load() {
        const ownLoad = ++loads
        set({ loading: true })
        try {
          const state = await loadProgramSyncState(port, deviceId, slot)
          if (ownLoad === loads) set({ state, readError: null })
        } catch (error) {
          if (ownLoad === loads) set({ readError: blockedMessage(error) })
        } finally {
          if (ownLoad === loads) set({ loading: false })
        }
      },

      async sync() {
        if (get().syncing) return
        set({ syncing: true, syncError: null })
        const garden = yardId()
        const problem = await syncLatestProgram(port, deviceId, slot).then(problemOf, blockedMessage)
        set({ syncing: false, syncError: problem })
        // Nobody in another garden wants to hear what became of this one's program.
        if (yardId() !== garden) return
        if (!problem) notify(tx('tidro.preview.programConfirmed', { tag: PROGRAM_TAGS[slot - 1] }))
        if (!isLookedAt()) {
          if (problem) notify(problem, { variant: 'error' })
        } else if (!problem) goBack()
      },
    }
  })

function problemOf(receipt: CommandReceipt): string | null {
  if (receiptSucceeded(receipt)) return null
  if (receipt.status === 'ambiguous') return tx('tidro.preview.ambiguous')
  return tx('tidro.preview.writeUnconfirmed', { status: receipt.status })
}
