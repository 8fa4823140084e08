/*
 * Keeps one effect list per mounted component and opens it again when its library, workspace,
 * account, yard or signal changes.
 */
import { useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useAskAgain } from '../../ask-again'
import { createEffectList, type EffectListSource } from './effect-list'

export function useEffectList({ library, scopeKey, accountId, yardId, signal }: EffectListSource) {
  const [list] = useState(createEffectList)
  const state = useStore(list.store)
  // Before anything is painted, so that known effects are there at once.
  useLayoutEffect(
    () => void list.open({ library, scopeKey, accountId, yardId, signal }),
    [list, library, scopeKey, accountId, yardId, signal],
  )
  const isAskingAgain = useAskAgain(state.hasFailed, list.reload)
  // During a repeated attempt the failure stays in view and loading is hidden, so the display
  // doesn't flicker between the two.
  const asked = isAskingAgain && state.isLoading ? { hasFailed: true, isLoading: false } : null
  return { ...state, ...asked, reload: list.reload, distrust: list.distrust }
}
