/*
 * Passes the gradient on as `backgroundImage`, with a cast to fit `ViewStyle`.
 */
import type { ViewStyle } from 'react-native'

export const gradient = (css: string) => ({ backgroundImage: css }) as ViewStyle
