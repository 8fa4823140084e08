import { Dimensions } from 'react-native'

/** On phones narrower than the one it was drawn for, the home tab is smaller. Its texts keep their size. */
export const homeScale = Math.min(1, Dimensions.get('window').width / 393)

export const scaled = (size: number): number => Math.round(size * homeScale * 10) / 10
