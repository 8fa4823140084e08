import { usePreventRemove } from '@react-navigation/native'
import { useRef } from 'react'
import { showDialog } from '../ui'
import { askToDiscard } from './ask-to-discard'
import { useAppNavigation } from './navigation'
import { useStillHere } from './still-here'

/**
 * Whoever leaves a screen with unsaved work is asked first, whichever way they go. What is being saved isn't unsaved: that
 * goes on without them. Nor is what was saved or deleted a moment ago, before the screen is drawn again: either `isSettled`
 * tells so, or the screen leaves through the function that this gives.
 */
export function useUnsavedWork(hasUnsavedWork: boolean, isSettled = () => false) {
  const navigation = useAppNavigation()
  const keepWatch = useStillHere('account')
  const isFree = useRef(false)
  usePreventRemove(hasUnsavedWork, ({ data: { action } }) => {
    const leave = () => navigation.dispatch(action)
    if (isFree.current || isSettled()) return leave()
    const isStillHere = keepWatch()
    // By then the screen may have gone by itself, and another one stands in its place.
    askToDiscard(showDialog, () => isStillHere() && leave())
  })

  return (leave: () => void) => {
    isFree.current = true
    leave()
    isFree.current = false
  }
}
