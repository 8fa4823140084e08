import { useNavigation } from '@react-navigation/native'
import { useEffect, useRef } from 'react'
import { useCorvaneStore } from '../state/account'
import { watchGarden } from '../state/active-workspace'

/** Called before a wait. What it gives tells afterwards whether the answer is still wanted. */
export type KeepWatch = () => () => boolean

/**
 * For whoever waits: the answer is wanted as long as the screen is open, for the same account and in the same garden.
 * Work that itself leaves the garden watches the account only.
 *
 *     const isStillHere = keepWatch()
 *     await save()
 *     if (isStillHere()) navigation.goBack()
 */
export function useStillHere(within: 'garden' | 'account' = 'garden'): KeepWatch {
  const account = useCorvaneStore()
  const isOpen = useRef(false)

  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  return () => {
    const { accountId } = account.getState()
    const isSameGarden = watchGarden(account)
    return () =>
      isOpen.current && (within === 'garden' ? isSameGarden() : account.getState().accountId === accountId)
  }
}

/** For work that ends by leaving the screen: once somebody has gone elsewhere, even for a moment, it no longer does. */
export function useStillInFront(): KeepWatch {
  const keepWatch = useStillHere()
  const navigation = useNavigation()

  return () => {
    const isStillHere = keepWatch()
    let wasLeft = !navigation.isFocused()
    const unsubscribe = navigation.addListener('blur', () => {
      wasLeft = true
      unsubscribe()
    })
    return () => isStillHere() && !wasLeft
  }
}
