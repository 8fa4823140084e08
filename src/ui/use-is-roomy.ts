import { useWindowDimensions } from 'react-native'

/** On small phones and with large text, what stands still above and below a page would leave too little of it. */
export function useIsRoomy(): boolean {
  const { height, fontScale } = useWindowDimensions()
  return height / fontScale > 600
}
