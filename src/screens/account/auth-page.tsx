// What every page for people who are not signed in is made of.

import { LampPendantIcon } from 'phosphor-react-native/src/icons/LampPendant'
import { type ReactNode, useId } from 'react'
import { StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { Defs, RadialGradient, Rect, Stop, Svg } from 'react-native-svg'
import { usePageTitle } from '../../platform/views/page'
import { darkColors, GlassCard, radii, Screen, Text, TextLink } from '../../ui'

type AuthPageProps = {
  /** Stays while the page scrolls. Without one the page begins at the screen's upper edge. */
  header?: ReactNode
  children: ReactNode
}

/**
 * The header stands outside the scrolling `Screen`, which is why it stays. The light is drawn
 * before the `Screen` and so lies behind it, and `transparent` lets it shine through. It is
 * positioned absolutely: it takes no room from the content and no touches.
 */
export const AuthPage = ({ header, children }: AuthPageProps) => (
  <View style={styles.page}>
    {header ?? <Lamplight />}
    <Screen transparent contentStyle={[styles.content, header ? styles.belowHeader : null]}>
      {children}
    </Screen>
  </View>
)

/**
 * Meant as the first child of a page without a header. It adds the upper inset itself, and its
 * distance of 56 belongs together with the place of the light in `Lamplight`.
 */
export function AuthBrand() {
  const insets = useSafeAreaInsets()
  return (
    <View style={[styles.brand, { paddingTop: insets.top + 56 }]}>
      <View style={styles.lamp}>
        <LampPendantIcon size={38} color={darkColors.amberBright} />
      </View>
      <Text kind="title" style={styles.centered}>
        Tidro Rudidev
      </Text>
    </View>
  )
}

/** The pool of light under the lamp. */
function Lamplight() {
  // In a browser, the ids of gradients count for the whole document. With a fixed one, two of
  // these pages in the stack could take each other's gradient.
  const id = useId()
  // The light's centre is at 34% of 520, about 177, and the shift by 47 puts it 130 below the
  // inset. The lamp in `AuthBrand` ends at 56 + 76 = 132, so the light is brightest at its lower
  // edge. Whoever moves one has to move the other.
  const insets = useSafeAreaInsets()
  return (
    <Svg width="100%" height={520} style={[styles.light, { top: insets.top - 47 }]}>
      <Defs>
        <RadialGradient id={id} cx="50%" cy="34%" rx="62%" ry="46%" fx="50%" fy="34%">
          <Stop offset="0" stopColor={darkColors.amberBright} stopOpacity="0.2" />
          <Stop offset="0.45" stopColor={darkColors.amberBright} stopOpacity="0.06" />
          <Stop offset="1" stopColor={darkColors.amberBright} stopOpacity="0" />
        </RadialGradient>
      </Defs>
      <Rect width="100%" height="100%" fill={`url(#${id})`} />
    </Svg>
  )
}

type AuthCardProps = {
  title: string
  /**
   * Left out or empty, it adds no line.
   */
  subtitle?: string
  /** On a page without a header. */
  isPageTitle?: boolean
  children: ReactNode
}

export function AuthCard({ title, subtitle, isPageTitle = false, children }: AuthCardProps) {
  // A hook has to run on every render, so it's called for other cards as well. Its result reaches
  // the heading only with `isPageTitle`, since spreading `false` adds nothing.
  const pageTitle = usePageTitle(isPageTitle ? title : '')
  return (
    <GlassCard style={styles.card}>
      <View style={styles.titles}>
        <Text kind="section" role="heading" {...(isPageTitle && pageTitle)}>
          {title}
        </Text>
        {subtitle ? <Text>{subtitle}</Text> : null}
      </View>
      {children}
    </GlassCard>
  )
}

/** The way to the other page, for whoever is on the wrong one. */
export const AuthSwitch = (props: { prompt: string; action: string; onPress: () => void }) => (
  <View style={styles.switch}>
    <Text style={styles.centered}>{props.prompt}</Text>
    <TextLink label={props.action} isStrong onPress={props.onPress} />
  </View>
)

/**
 * `flexGrow` lets short content fill the page's height. In `switch` the action wraps below the
 * prompt where both don't fit on one line.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: darkColors.ink950 },
  content: { flexGrow: 1, gap: 32 },
  belowHeader: { paddingTop: 12 },
  light: { position: 'absolute', left: 0, right: 0, pointerEvents: 'none' },
  brand: { alignItems: 'center', gap: 16 },
  lamp: {
    width: 76,
    height: 76,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: 'rgba(222,179,101,0.26)',
    borderRadius: radii.xxl,
    backgroundColor: darkColors.cardPrimary,
  },
  centered: { textAlign: 'center' },
  card: { gap: 18, padding: 14, paddingTop: 18 },
  titles: { gap: 2 },
  switch: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    columnGap: 6,
    paddingVertical: 4,
  },
})
