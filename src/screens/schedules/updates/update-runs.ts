// Gets schedules to the devices that lack them, one device at a time or all at once, and remembers which of them the
// user looks at.

import { createStore, type StoreApi } from 'zustand'
import type { ReportError } from '../../../state/error-feedback'
import type { ControllerScheduleUpdateView } from '../model'
import type { ScheduleUpdateEntry } from './update-entries'

export type UpdateAction = NonNullable<ControllerScheduleUpdateView['action']>

type Values = {
  /** Of entries with an action under way. */
  busyKeys: ReadonlySet<string>
  isRetryingAll: boolean
  /** How often all were retried with and without success, the last time. */
  result: { submitted: number; failed: number } | null
  sheet: {
    isOpen: boolean
    /** Stands first. */
    focusedKey: string | null
    /** Shows all its schedules. */
    expandedKey: string | null
  }
}

type Operations = {
  /** Gives whether the action was carried out. */
  run(entry: ScheduleUpdateEntry, action: UpdateAction): Promise<boolean>
  retryFailed(entries: readonly ScheduleUpdateEntry[]): Promise<void>
  refreshAll(entries: readonly ScheduleUpdateEntry[]): Promise<void>
  open(focusedKey?: string): void
  close(): void
  toggle(key: string): void
}

export type UpdateRuns = StoreApi<Values & Operations> & {
  /**
   * Somebody comes to the screen, or looks at something else there. Until then nothing can be run. Gives the function
   * that ends the visit; what still runs then is told to nobody.
   */
  beginVisit(): () => void
}

export type UpdateDependencies = {
  perform: (entry: ScheduleUpdateEntry, action: UpdateAction) => Promise<unknown>
  /** Whether the device can be reached at all: without that, who retries goes in circles. */
  readReach: (entry: ScheduleUpdateEntry) => Promise<unknown>
  /** From now on the devices are waited for. */
  watchAgain: () => void
  reportError: ReportError
}

export function createUpdateRuns({
  perform,
  readReach,
  watchAgain,
  reportError,
}: UpdateDependencies): UpdateRuns {
  let visit: object | null = null

  const store = createStore<Values & Operations>()((set, get) => ({
    ...atRest,

    run: (entry, action) => run(entry, action, false),

    async retryFailed(entries) {
      const failed = entries.filter(({ batchRetryable }) => batchRetryable)
      const thisVisit = visit
      if (!thisVisit || get().isRetryingAll || failed.length < 2) return
      set({ isRetryingAll: true, result: null })
      const outcomes = await Promise.all(failed.map((entry) => run(entry, 'sync', true)))
      if (visit !== thisVisit) return
      const submitted = outcomes.filter(Boolean).length
      set({ isRetryingAll: false, result: { submitted, failed: outcomes.length - submitted } })
    },

    async refreshAll(entries) {
      await Promise.all(entries.map((entry) => run(entry, 'refresh', false)))
    },

    open: (key) => set({ sheet: { isOpen: true, focusedKey: key ?? null, expandedKey: key ?? null } }),
    close: () => set({ sheet: { ...get().sheet, isOpen: false } }),
    toggle: (key) =>
      set(({ sheet }) => ({ sheet: { ...sheet, expandedKey: sheet.expandedKey === key ? null : key } })),
  }))

  async function run(entry: ScheduleUpdateEntry, action: UpdateAction, isPartOfAll: boolean) {
    const { key, busy, state } = entry
    const { busyKeys, isRetryingAll } = store.getState()
    const isOffered = action === 'refresh' || action === state.action
    if (!visit || busy || busyKeys.has(key) || !isOffered || isRetryingAll !== isPartOfAll) return false

    const thisVisit = visit
    const isCurrent = () => visit === thisVisit
    store.setState({ busyKeys: new Set([...busyKeys, key]) })
    if (action !== 'refresh') watchAgain()
    try {
      await perform(entry, action)
      return true
    } catch (failure) {
      if (isCurrent() && !isPartOfAll) reportError(failure, { aboutDevice: entry.name })
      return false
    } finally {
      await readReach(entry).catch(() => {})
      if (isCurrent()) {
        store.setState((now) => ({
          busyKeys: new Set([...now.busyKeys].filter((busyKey) => busyKey !== key)),
        }))
      }
    }
  }

  return Object.assign(store, {
    beginVisit() {
      const thisVisit = {}
      visit = thisVisit
      store.setState(atRest)
      return () => {
        if (visit === thisVisit) visit = null
        store.getState().close()
      }
    },
  })
}

const atRest: Values = {
  busyKeys: new Set(),
  isRetryingAll: false,
  result: null,
  sheet: { isOpen: false, focusedKey: null, expandedKey: null },
}
