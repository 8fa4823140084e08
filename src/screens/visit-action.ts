import { useEffect } from 'react'
import { type OneAction, useOneAction } from './one-action'
import { isOver } from './visit'

/**
 * One thing at a time for as long as a visit lasts. What comes of it later changes nothing here, and the next visit can
 * begin something at once.
 */
export function useVisitAction<Mark = true>(signal: AbortSignal): OneAction<Mark> {
  const action = useOneAction<Mark>(() => () => !isOver(signal))
  const { release } = action

  useEffect(() => {
    signal.addEventListener('abort', release)
    return () => signal.removeEventListener('abort', release)
  }, [signal, release])
  return action
}
