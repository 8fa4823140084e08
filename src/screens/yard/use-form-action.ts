import { useEffect } from 'react'
import { type OneAction, useOneAction } from '../one-action'
import { isOver, useVisit } from '../visit'

/**
 * For a form whose work goes on when its user looks elsewhere: what comes of it then changes nothing here, and the form
 * can be sent again at once. The thing it is about is told by ids.
 */
export function useFormAction(...thing: readonly unknown[]): OneAction {
  const { signal } = useVisit(...thing)
  const action = useOneAction(() => () => !isOver(signal))
  const { release } = action

  useEffect(() => {
    signal.addEventListener('abort', release)
    return () => signal.removeEventListener('abort', release)
  }, [signal, release])
  return action
}
