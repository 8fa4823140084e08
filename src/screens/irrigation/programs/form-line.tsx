/*
 * Lays out one list entry as a row that wraps where its children don't fit, with a hairline below
 * that is left out when the caller says the entry is the last.
 */
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { darkColors } from '../../../ui'

/** One entry of a list in a card, with controls of its own. */
export const FormLine = ({ isLast, children }: { isLast: boolean; children: ReactNode }) => (
  <View style={[styles.line, isLast && styles.lastLine]}>{children}</View>
)

/**
 * The distance at the sides is a margin and not padding, so the hairline is inset along with the
 * content.
 */
const styles = StyleSheet.create({
  line: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    gap: 12,
    minHeight: 58,
    marginHorizontal: 14,
    paddingVertical: 5,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: darkColors.lineStrong,
  },
  lastLine: { borderBottomWidth: 0 },
})
