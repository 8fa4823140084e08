import type { ViewProps } from 'react-native'

/** For a page that others may cover: once it is in front again, so is the keyboard's focus. Phones see to that themselves. */
export const useReturningFocus = (_isInFront: boolean): Pick<ViewProps, 'onFocus'> => ({})
