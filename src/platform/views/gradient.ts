import type { ViewStyle } from 'react-native'

/** A view's gradient, in the words of CSS. The system draws it with the view, without a picture or a drawing of its own. */
export const gradient = (css: string): ViewStyle => ({ experimental_backgroundImage: css })
