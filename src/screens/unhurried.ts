import { startTransition, useLayoutEffect, useReducer } from 'react'
import type { StoreApi } from 'zustand/vanilla'

/**
 * A store's values, drawn when there is time: a finger that moves on comes first. Whoever must know of a change at once
 * asks the store itself.
 */
export function useUnhurried<Values>(store: StoreApi<Values>): Values {
  // Whatever draws the screen anew shall show the newest, also while older news still waits for its turn.
  'use no memo'
  const [, draw] = useReducer((count: number) => count + 1, 0)
  const drawn = store.getState()
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what was drawn first may have changed before it was followed
  useLayoutEffect(() => {
    if (store.getState() !== drawn) draw()
    return store.subscribe(() => startTransition(draw))
  }, [store])
  return drawn
}
