import { useWindowDimensions } from 'react-native'
import type { WindowSize } from './window-size'

export type * from './window-size'

/** In a wide window the page keeps to a column as wide as a phone. */
export function useWindowSize(): WindowSize {
  const { width, height } = useWindowDimensions()
  return { width: Math.min(width, document.body.clientWidth), height }
}
