/*
 * Hands on React Native's own control with its props' type.
 */
import type { RefreshControlProps } from 'react-native'

export { RefreshControl } from 'react-native'
export type { RefreshControlProps }
