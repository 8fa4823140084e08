// The coming runs of one program, and its way to the controller.

import { createStore } from 'zustand'
import { type CommandReceipt, isOutdatedWish } from '../../../device-control'
import { tx } from '../../../i18n'
import {
  isCommandTimeout,
  isKnownToRun,
  isSameProgram,
  PROGRAM_TAGS,
  type TidroModelCapabilities,
  type TidroProgram,
} from '../../../irrigation'
import type { ToastState } from '../../../state/toast'
import { friendlyError, isPinRequired, receiptSucceeded } from '../tidro'
import {
  blockedMessage,
  blockText,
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
  connecting: boolean
  readError: string | null
  /** Why the last attempt to write it failed. */
  syncError: string | null

  load(): Promise<void>
  connect(): Promise<void>
  sync(): Promise<void>
}

export type ProgramPreviewDependencies = {
  deviceId: string
  slot: number
  port: ProgramSyncPort
  learnRunning(how?: { isAwaited: boolean }): Promise<TidroProgram | null>
  connect(): Promise<void>
  /** Keeps the controller's link, also while the app is hidden. Gives the function that ends it. */
  keepLink(): () => void
  notify: ToastState['notify']
  /** The user still looks at this screen. */
  isLookedAt(): boolean
  /** The garden that is open. */
  yardId(): string | null
  /** To a page of the controller, which asks for a PIN that it lacks. */
  goBack(): void
}

export const createProgramPreview = (dependencies: ProgramPreviewDependencies) =>
  createStore<ProgramPreview>()((set, get) => {
    const { deviceId, slot, port, learnRunning, keepLink, notify, isLookedAt, yardId, goBack } = dependencies
    let loads = 0

    /** Gives what forbids writing it; null once the controller has it. */
    async function write(): Promise<string | null> {
      const { state: shown } = get()
      const running = await learnRunning({ isAwaited: true })
      // After a lost answer it may be there already.
      const isThere = running !== null && shown !== null && isSameProgram(running, shown.program)
      if (!isKnownToRun(running, shown?.running ?? null)) {
        await get().load()
        if (!isThere) return tx('tidro.preview.changedMeanwhile')
      }
      const receipt = await syncLatestProgram(port, deviceId, slot, shown?.program)
      return problemOf(receipt, port.getCapabilities(deviceId))
    }

    return {
      loading: true,
      syncing: false,
      state: null,
      connecting: false,
      readError: null,
      syncError: null,

      async load() {
        const ownLoad = ++loads
        set({ loading: true })
        try {
          const state = await loadProgramSyncState(port, deviceId, slot)
          if (ownLoad !== loads) return
          const isBack = state.ready && get().syncError === blockText('not_ready')
          set({ state, readError: null, syncError: isBack ? null : get().syncError })
          const running = await learnRunning().catch(() => state.running)
          if (ownLoad !== loads || isKnownToRun(running, state.running)) return
          // Where nobody had other plans for the program, it is the controller's own now.
          set({ state: await loadProgramSyncState(port, deviceId, slot) })
        } catch (error) {
          if (ownLoad === loads) set({ readError: blockedMessage(error) })
        } finally {
          if (ownLoad === loads) set({ loading: false })
        }
      },

      async connect() {
        set({ connecting: true })
        await dependencies.connect().catch((error) => {
          if (!isLookedAt() || isOutdatedWish(error)) return
          if (isPinRequired(error)) goBack()
          else notify(friendlyError(error), { variant: 'error' })
        })
        set({ connecting: false })
      },

      async sync() {
        if (get().syncing) return
        set({ syncing: true, syncError: null })
        const garden = yardId()
        const giveLinkBack = keepLink()
        const problem = await write().catch((error) =>
          isCommandTimeout(error) ? friendlyError(error) : blockedMessage(error),
        )
        giveLinkBack()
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

function problemOf(
  receipt: CommandReceipt,
  { supportsProgramReadback }: TidroModelCapabilities,
): string | null {
  if (receiptSucceeded(receipt)) return null
  if (receipt.status === 'ambiguous') {
    return tx(supportsProgramReadback ? 'tidro.preview.ambiguous' : 'tidro.preview.unheard')
  }
  return tx('tidro.preview.writeUnconfirmed', { status: receipt.status })
}
