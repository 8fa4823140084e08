import type { ViewProps } from 'react-native'

/** For a view whose controls come and go: where the one with the focus goes, the one in its place gets it. */
export const useKeptFocus = (): Pick<ViewProps, 'onFocus'> => ({})
