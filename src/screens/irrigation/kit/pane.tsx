import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'

/** What a tab shows, from top to bottom. */
export const Pane = ({ children }: { children?: ReactNode }) => <View style={styles.pane}>{children}</View>

const styles = StyleSheet.create({ pane: { gap: 12 } })
