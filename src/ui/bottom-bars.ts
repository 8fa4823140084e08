// What stands at the bottom of the screen in front: a footer with its buttons, the tabs, a sheet. Toasts keep above it.

import { NavigationContext } from '@react-navigation/native'
import { useContext, useEffect, useId } from 'react'
import { createStore, useStore } from 'zustand'

const bars = createStore<{ heights: Record<string, number> }>()(() => ({ heights: {} }))

/** For the bar itself. It counts while its screen is in front. */
export function useBottomBar(height: number) {
  const id = useId()
  const navigation = useContext(NavigationContext)

  useEffect(() => {
    const show = () => bars.setState(({ heights }) => ({ heights: { ...heights, [id]: height } }))
    const hide = () => bars.setState(({ heights: { [id]: _, ...others } }) => ({ heights: others }))

    if (!navigation || navigation.isFocused()) show()
    const stops = [navigation?.addListener('focus', show), navigation?.addListener('blur', hide)]
    return () => {
      for (const stop of stops) stop?.()
      hide()
    }
  }, [id, height, navigation])
}

export const useBottomBarHeight = () =>
  useStore(bars, ({ heights }) => Math.max(0, ...Object.values(heights)))
