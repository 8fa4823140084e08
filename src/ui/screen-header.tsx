/*
 * Draws the bar at the top of a screen: an optional back button, the title with an optional
 * subtitle, and whatever the caller puts at the right. One of two looks, centred or leading,
 * supplies the side widths, padding and caret, while the shared styles hold the rest. The bar adds
 * the top safe area itself, so its surroundings must not add it again.
 */
import { CaretLeftIcon } from 'phosphor-react-native/src/icons/CaretLeft'
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useTx } from '../i18n'
import { usePageTitle } from '../platform/views/page'
import { Pressable } from './pressable'
import { enlargedLines, Text } from './text'
import { darkColors, radii } from './theme'

type ScreenHeaderProps = {
  title: string
  subtitle?: string
  onBack?: () => void
  right?: ReactNode
  align?: 'center' | 'leading'
}

export function ScreenHeader({ title, subtitle, onBack, right, align = 'center' }: ScreenHeaderProps) {
  const t = useTx()
  const insets = useSafeAreaInsets()
  const isCentered = align === 'center'
  // Both looks need the same keys, since the markup below reads them without asking which one it
  // got.
  const look = isCentered ? centered : leading

  // When centred, both side boxes are drawn even if empty: 48 on each side keeps the title in the
  // middle. When leading, an empty side is left out and the title takes its room. The minimum
  // height includes the inset: with 47 on top it is 105, which leaves 58 below.
  return (
    <View style={[styles.bar, look.bar, { minHeight: insets.top + 58, paddingTop: insets.top }]}>
      {(onBack || isCentered) && (
        <View style={look.left}>
          {onBack && (
            <Pressable
              role="button"
              aria-label={t('common.back')}
              onPress={onBack}
              hitSlop={12}
              style={[styles.back, look.back]}
            >
              <CaretLeftIcon {...look.caret} />
            </Pressable>
          )}
        </View>
      )}
      <View style={styles.titles}>
        <Text
          kind="title"
          role="heading"
          {...usePageTitle(title)}
          maxFontSizeMultiplier={1.5}
          numberOfLines={enlargedLines(2)}
          style={isCentered && styles.centeredTitle}
        >
          {title}
        </Text>
        {subtitle ? (
          <Text
            kind="badge"
            color="muted"
            numberOfLines={enlargedLines(2)}
            style={[styles.subtitle, isCentered && styles.centered]}
          >
            {subtitle}
          </Text>
        ) : null}
      </View>
      {(right || isCentered) && <View style={styles.right}>{right}</View>}
    </View>
  )
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', backgroundColor: darkColors.ink925 },
  back: { height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: radii.sm },
  titles: { flex: 1, paddingVertical: 4 },
  // Between two buttons.
  centeredTitle: { fontSize: 17, lineHeight: 23, textAlign: 'center' },
  subtitle: { marginTop: 2 },
  centered: { textAlign: 'center' },
  right: { width: 48, alignItems: 'flex-end' },
})

/**
 * `caret` holds props for the icon rather than a style, so it stands outside `StyleSheet.create`.
 * `left` has to stay as wide as the shared `right`, or the title moves off centre.
 */
const centered = {
  caret: { size: 22, color: darkColors.text },
  ...StyleSheet.create({
    bar: {
      paddingHorizontal: 8,
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderBottomColor: darkColors.lineStrong,
    },
    left: { width: 48 },
    back: { width: 40 },
  }),
}

/**
 * Needs no such balance, so the back button's box is just 28 wide and `gap` sets the title apart
 * from it.
 */
const leading = {
  caret: { size: 25, color: darkColors.amberText },
  ...StyleSheet.create({
    bar: { paddingHorizontal: 14, gap: 12 },
    left: { width: 28 },
    back: { width: 28 },
  }),
}
