import type { RefCallback } from 'react'
import type { View } from 'react-native'

export type HeldPage = {
  /** Of the view in which fingers may scroll the page, or take something along instead. */
  ref?: RefCallback<View>
  hold: (isHeld: boolean) => void
}

/** Phones know by themselves who a finger belongs to. */
export const useHeldPage = (): HeldPage => ({ hold() {} })
