import { useWindowDimensions } from 'react-native'

export type WindowSize = { width: number; height: number }

/** The room that the app has. */
export const useWindowSize: () => WindowSize = useWindowDimensions
