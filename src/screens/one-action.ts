import { useState } from 'react'
import { useStore } from 'zustand'
import { useCorvaneStore } from '../state/account'
import { useErrorFeedback } from '../state/error-feedback'
import { createOneAction, createTurns, type OneAction } from './create-one-action'
import { type KeepWatch, useStillHere } from './still-here'

export type { OneAction } from './create-one-action'

/** A screen with an idea of its own of how long a result matters passes it on as `keepWatch`. */
export function useOneAction<Mark = true>(keepWatch?: KeepWatch): OneAction<Mark> {
  const [store] = useState(createTurns<Mark>)
  const account = useCorvaneStore()
  const watchScreen = useStillHere()
  const reportError = useErrorFeedback()
  return createOneAction({ store, account, keepWatch: keepWatch ?? watchScreen, reportError })
}

/** What runs now, or what matters of it: the component is redrawn only when the picked value changes. */
export const useRunning = <Mark, Picked>(
  action: OneAction<Mark>,
  pick: (running: Mark | null) => Picked,
): Picked => useStore(action.store, ({ running }) => pick(running))
