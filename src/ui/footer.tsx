/*
 * Draws a bar that measures its own height and reports it to `useBottomBar`, together with the
 * height lost to the keyboard. The measured height is kept in state, so a change of layout, such
 * as buttons wrapping onto a second row, renders again and reports the new number.
 */
import { type ReactNode, useState } from 'react'
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useLostHeight } from '../platform/views/soft-keyboard'
import { useBottomBar } from './bottom-bars'
import { darkColors } from './theme'

/** Below a scrolling page, for its main action. */
export function Footer({ style, children }: { style?: StyleProp<ViewStyle>; children: ReactNode }) {
  const insets = useSafeAreaInsets()
  // Zero until the first layout, so the first report holds the lost height alone.
  const [height, setHeight] = useState(0)
  const lostHeight = useLostHeight()
  useBottomBar(height + lostHeight)
  // The keyboard lies over the phone's own buttons.
  const inset = lostHeight > 0 ? 0 : insets.bottom

  // An inset of 34 gives a padding of 34, an inset of 0 gives 12.
  return (
    <View
      onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
      style={[styles.footer, { paddingBottom: Math.max(inset, 12) }, style]}
    >
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  footer: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 8,
    paddingTop: 12,
    paddingHorizontal: 18,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: darkColors.lineStrong,
    backgroundColor: darkColors.ink950,
  },
})
