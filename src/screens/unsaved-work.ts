import { usePreventRemove } from '@react-navigation/native'
import { showDialog } from '../ui'
import { askToDiscard } from './ask-to-discard'
import { useAppNavigation } from './navigation'

/**
 * Whoever leaves a screen with unsaved work is asked first, whichever way they go. `isSettled` tells of work that was
 * saved a moment ago, before the screen is drawn again.
 */
export function useUnsavedWork(hasUnsavedWork: boolean, isSettled = () => false) {
  const navigation = useAppNavigation()
  usePreventRemove(hasUnsavedWork, ({ data: { action } }) => {
    const leave = () => navigation.dispatch(action)
    if (isSettled()) leave()
    else askToDiscard(showDialog, leave)
  })
}
