// A screen that switches, runs or saves does one thing at a time. What runs is noted before anything is waited for, so
// that a second tap in the same moment does nothing.

import { useState } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { useCorvaneStore } from '../state/account'
import { watchGarden } from '../state/active-workspace'
import { type ErrorFeedbackOptions, useErrorFeedback } from '../state/error-feedback'
import { type KeepWatch, useStillHere } from './still-here'

/** `Mark` tells what runs, where a screen has several things to do. */
export type OneAction<Mark = true> = {
  store: StoreApi<{ running: Mark | null }>
  /**
   * Does nothing while something runs. `isStillHere` tells whether the result still matters to anybody here; a failure
   * is reported only then, unless it `isMissedElsewhere`.
   */
  run(
    mark: Mark,
    work: (isStillHere: () => boolean) => Promise<unknown>,
    failure?: FailureOptions | ((error: unknown) => FailureOptions),
  ): Promise<void>
  /** Makes room for the next thing while the last one goes on. */
  release(): void
}

type FailureOptions = ErrorFeedbackOptions & {
  /** Whoever saves or deletes something and leaves takes it for done: they hear of a failure anywhere in the garden. */
  isMissedElsewhere?: boolean
  /** What they hear first, where the `fallbackMessage` is more than a title. */
  titleElsewhere?: string
}

/** A screen with an idea of its own of how long a result matters passes it on as `keepWatch`. */
export function useOneAction<Mark = true>(keepWatch?: KeepWatch): OneAction<Mark> {
  const [store] = useState(() => createStore<{ running: Mark | null }>()(() => ({ running: null })))
  const account = useCorvaneStore()
  const watchScreen = useStillHere()
  const watch = keepWatch ?? watchScreen
  const reportError = useErrorFeedback()

  async function run(
    mark: Mark,
    work: (isStillHere: () => boolean) => Promise<unknown>,
    failure: FailureOptions | ((error: unknown) => FailureOptions) = {},
  ) {
    if (store.getState().running !== null) return
    store.setState({ running: mark })
    const turn = store.getState()
    const isStillHere = watch()
    const isSameGarden = watchGarden(account)
    await work(isStillHere).catch((error) => {
      const { isMissedElsewhere, titleElsewhere, ...options } =
        typeof failure === 'function' ? failure(error) : failure
      if (isStillHere()) reportError(error, options)
      // Elsewhere nobody would know what has failed.
      else if (isMissedElsewhere && isSameGarden()) {
        reportError(error, { title: titleElsewhere ?? options.fallbackMessage, ...options })
      }
    })
    if (store.getState() === turn) release()
  }
  const release = () => store.setState({ running: null })
  return { store, run, release }
}

/** What runs now, or what matters of it: the component is redrawn only when the picked value changes. */
export const useRunning = <Mark, Picked>(
  action: OneAction<Mark>,
  pick: (running: Mark | null) => Picked,
): Picked => useStore(action.store, ({ running }) => pick(running))
