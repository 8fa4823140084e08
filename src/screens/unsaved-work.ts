import { usePreventRemove } from '@react-navigation/native'
import { useRef } from 'react'
import { showDialog } from '../ui'
import { askToDiscard } from './ask-to-discard'
import { useAppNavigation } from './navigation'

/**
 * Whoever leaves a screen with unsaved work is asked first, whichever way they go. Work that was saved or deleted a moment
 * ago, before the screen is drawn again, is no longer unsaved: either `isSettled` tells so, or the screen leaves through
 * the function that this gives.
 */
export function useUnsavedWork(hasUnsavedWork: boolean, isSettled = () => false) {
  const navigation = useAppNavigation()
  const isFree = useRef(false)
  usePreventRemove(hasUnsavedWork, ({ data: { action } }) => {
    const leave = () => navigation.dispatch(action)
    if (isFree.current || isSettled()) leave()
    else askToDiscard(showDialog, leave)
  })

  return (leave: () => void) => {
    isFree.current = true
    leave()
    isFree.current = false
  }
}
