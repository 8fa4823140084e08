import type { ReactElement, ReactNode, Ref } from 'react'
import {
  type RefreshControlProps,
  ScrollView,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { Circle, Svg } from 'react-native-svg'
import { usePageTitle } from '../platform/views/page'
import { Text } from './text'
import { darkColors } from './theme'

/**
 * The tab bar covers this much of a root tab's page. A home indicator may lie on its lower end, but the phone's own
 * buttons, which are higher, would cover its labels.
 */
export function useTabBarHeight() {
  const { bottom } = useSafeAreaInsets()
  return bottom > 34 ? bottom + 52 : 77
}

type TabPageProps = TabTitleProps & {
  /** In place of the title. */
  top?: ReactNode
  margin?: number
  contentStyle?: StyleProp<ViewStyle>
  scrollRef?: Ref<ScrollView>
  refreshControl?: ReactElement<RefreshControlProps>
  children?: ReactNode
}

/** The page of a root tab: its title scrolls away with the content, the tab bar stays. */
export function TabPage(props: TabPageProps) {
  const { title, subtitle, right, top, margin = 18, contentStyle, children } = props
  const insets = useSafeAreaInsets()
  const tabBarHeight = useTabBarHeight()

  return (
    <View style={styles.page}>
      <Rings style={styles.rings} />
      <ScrollView
        ref={props.scrollRef}
        refreshControl={props.refreshControl}
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
        contentContainerStyle={[
          { paddingTop: insets.top, paddingHorizontal: margin, paddingBottom: tabBarHeight + 24 },
          contentStyle,
        ]}
      >
        {top ?? <TabTitle title={title} subtitle={subtitle} right={right} />}
        {children}
      </ScrollView>
    </View>
  )
}

type TabTitleProps = {
  title: string
  /** The garden's name. */
  subtitle?: string
  /** Icon buttons. */
  right?: ReactNode
}

/** For a root tab that is one long list, as the list's header. */
export const TabTitle = ({ title, subtitle, right }: TabTitleProps) => (
  <View style={styles.top}>
    <View style={styles.titles}>
      <Text kind="title" role="heading" {...usePageTitle(title)} maxFontSizeMultiplier={1.3}>
        {title}
      </Text>
      {subtitle ? (
        <Text kind="detail" numberOfLines={1}>
          {subtitle}
        </Text>
      ) : null}
    </View>
    {right}
  </View>
)

/** Rings as water and light make them, strongest in the middle. */
export const Rings = ({ style }: { style?: StyleProp<ViewStyle> }) => (
  <Svg width="100%" height={480} style={[styles.untouchable, style]}>
    {Array.from({ length: 11 }, (_, ring) => (
      <Circle
        // biome-ignore lint/suspicious/noArrayIndexKey: nothing moves
        key={ring}
        cx="82%"
        cy={-10}
        r={44 + ring * 40}
        fill="none"
        stroke={darkColors.amber}
        strokeOpacity={0.11 - ring * 0.01}
      />
    ))}
  </Svg>
)

const styles = StyleSheet.create({
  page: { flex: 1, overflow: 'hidden', backgroundColor: darkColors.ink950 },
  rings: { position: 'absolute', top: 0, left: 0, right: 0 },
  untouchable: { pointerEvents: 'none' },
  top: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 58,
    marginBottom: 8,
    // A plain icon button's glyph then ends at the page's margin.
    marginRight: -11,
  },
  titles: { flex: 1 },
})
