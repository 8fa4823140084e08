// A screen that switches, runs or saves does one thing at a time. What runs is noted before anything is waited for, so
// that a second tap in the same moment does nothing.

import { createStore, type StoreApi } from 'zustand/vanilla'
import { type Readable, type WorkspaceAccount, watchGarden } from '../state/active-workspace'
import type { ErrorFeedbackOptions, ReportError } from '../state/error-feedback'

type Check = () => boolean

/** `isStillHere` tells whether the result still matters to anybody here, `isSameGarden` whether it does elsewhere. */
export type Work = (isStillHere: Check, isSameGarden: Check) => Promise<unknown>

/** `Mark` tells what runs, where a screen has several things to do. */
export type OneAction<Mark = true> = {
  store: StoreApi<{ running: Mark | null }>
  /** Does nothing while something runs. A failure is reported only to who is still here, unless it `isMissedElsewhere`. */
  run(mark: Mark, work: Work, failure?: FailureOptions | ((error: unknown) => FailureOptions)): Promise<void>
  /** Makes room for the next thing while the last one goes on. */
  release(): void
}

type FailureOptions = ErrorFeedbackOptions & {
  /** Whoever saves or deletes something and leaves takes it for done: they hear of a failure anywhere in the garden. */
  isMissedElsewhere?: boolean
  /** What they hear first, where the `fallbackMessage` is more than a title. */
  titleElsewhere?: string
}

type Screen<Mark> = {
  store: OneAction<Mark>['store']
  account: Readable<WorkspaceAccount>
  /** Called before a wait. What it gives tells afterwards whether the answer is still wanted. */
  keepWatch: () => Check
  reportError: ReportError
}

export const createTurns = <Mark>() => createStore<{ running: Mark | null }>()(() => ({ running: null }))

export function createOneAction<Mark>({
  store,
  account,
  keepWatch,
  reportError,
}: Screen<Mark>): OneAction<Mark> {
  const release = () => store.setState({ running: null })

  async function run(
    mark: Mark,
    work: Work,
    failure: FailureOptions | ((error: unknown) => FailureOptions) = {},
  ) {
    if (store.getState().running !== null) return
    store.setState({ running: mark })
    const turn = store.getState()
    const isStillHere = keepWatch()
    const isSameGarden = watchGarden(account)
    await work(isStillHere, isSameGarden).catch((error) => {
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
  return { store, run, release }
}
