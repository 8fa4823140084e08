/*
 * Lays out a page's body and the titled groups within it. By default the children sit in a
 * vertical scroll view, and each scroll event it emits runs the callbacks in a set that the page
 * owns and hands to PageScrolling around the children. With scrolling off, a plain view takes its
 * place and no such set is passed down.
 */
import { type ReactElement, type ReactNode, type Ref, useState } from 'react'
import {
  type RefreshControlProps,
  ScrollView,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { callListeners } from '../platform/listeners'
import { PageScrolling } from './long-rows'
import { Text } from './text'
import { darkColors } from './theme'

type ScreenProps = {
  scroll?: boolean
  scrollEnabled?: boolean
  transparent?: boolean
  contentStyle?: StyleProp<ViewStyle>
  scrollRef?: Ref<ScrollView>
  refreshControl?: ReactElement<RefreshControlProps>
  automaticallyAdjustKeyboardInsets?: boolean
  children?: ReactNode
}

/** A screen's body below its header, which leaves room for the status bar. */
export function Screen(props: ScreenProps) {
  const { scroll = true, scrollEnabled = true, transparent = false, contentStyle, children } = props
  const { scrollRef, refreshControl, automaticallyAdjustKeyboardInsets = true } = props
  const insets = useSafeAreaInsets()
  // Made once and kept for the page's whole life, so listeners can come and go without a render
  // and the scroll handler still finds them.
  const [scrolling] = useState(() => new Set<() => void>())
  const background = !transparent && styles.background

  // Here the ref, the refresh control and the keyboard setting have no effect. The bottom padding
  // is the bare inset, and contentStyle comes last so that it can replace it.
  if (!scroll) {
    return (
      <View style={[styles.fill, background, { paddingBottom: insets.bottom }, contentStyle]}>
        {children}
      </View>
    )
  }

  // Content ends 24 above the inset but at least 32 above the edge: an inset of 34 gives 58, an
  // inset of 0 gives 32.
  return (
    <ScrollView
      ref={scrollRef}
      scrollEnabled={scrollEnabled}
      refreshControl={refreshControl}
      automaticallyAdjustKeyboardInsets={automaticallyAdjustKeyboardInsets}
      keyboardDismissMode="interactive"
      keyboardShouldPersistTaps="handled"
      showsVerticalScrollIndicator={false}
      scrollEventThrottle={16}
      onScroll={() => callListeners(scrolling)}
      style={[styles.fill, background]}
      contentContainerStyle={[
        styles.scrolled,
        { paddingBottom: Math.max(insets.bottom + 24, 32) },
        contentStyle,
      ]}
    >
      <PageScrolling value={scrolling}>{children}</PageScrolling>
    </ScrollView>
  )
}

type SectionProps = { title?: string; action?: ReactNode; children?: ReactNode }

/**
 * An empty title counts as none, so without an action the header row and its gap disappear.
 */
export const Section = ({ title, action, children }: SectionProps) => (
  <View style={styles.section}>
    {title || action ? (
      <View style={styles.sectionHeader}>
        {title ? (
          <Text kind="name" role="heading" style={styles.shrinking}>
            {title}
          </Text>
        ) : null}
        {action && <View style={styles.sectionAction}>{action}</View>}
      </View>
    ) : null}
    {children}
  </View>
)

const styles = StyleSheet.create({
  fill: { flex: 1 },
  background: { backgroundColor: darkColors.ink950 },
  scrolled: { paddingHorizontal: 18 },
  section: { gap: 8 },
  sectionHeader: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 12,
    rowGap: 6,
    minHeight: 27,
  },
  sectionAction: { marginLeft: 'auto', maxWidth: '100%' },
  shrinking: { flexShrink: 1 },
})
