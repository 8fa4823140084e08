/*
 * Draws a row of equally wide tabs, each with an icon and a label, and marks the one whose value
 * equals the `value` prop. A press only reports the tab's value through `onChange`; the mark moves
 * when the caller passes that value back. The plain platform Pressable is used, so the dimming
 * while pressed comes from the styles here.
 */
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native'
import { Pressable } from '../platform/pressable'
import type { Icon } from './icons'
import { darkColors, radii } from './theme'

type IconSegmentsProps<Value extends string> = {
  /**
   * Each `value` is also the React key of its tab, so it must occur once.
   */
  options: readonly { value: Value; label: string; icon: Icon }[]
  value: Value
  /**
   * Called for the tab that is already chosen, too.
   */
  onChange: (value: Value) => void
  style?: StyleProp<ViewStyle>
  'aria-label'?: string
}

/** The equal parts of a page, of which one is shown, with pictures of what they hold. */
export const IconSegments = <Value extends string>(props: IconSegmentsProps<Value>) => (
  <View role="tablist" aria-label={props['aria-label']} style={[styles.segments, props.style]}>
    {props.options.map(({ value, label, icon: SegmentIcon }) => {
      // If `value` matches no option, no tab is marked.
      const isChosen = value === props.value
      return (
        <Pressable
          key={value}
          role="tab"
          aria-selected={isChosen}
          onPress={() => props.onChange(value)}
          hitSlop={{ top: 4, bottom: 4 }}
          style={({ pressed }) => [styles.segment, isChosen && styles.chosen, pressed && styles.pressed]}
        >
          <SegmentIcon size={16} color={isChosen ? darkColors.amberText : darkColors.mutedStrong} />
          <Text maxFontSizeMultiplier={1.3} style={[styles.text, isChosen && styles.chosenText]}>
            {label}
          </Text>
        </Pressable>
      )
    })}
  </View>
)

/**
 * `chosen` and `chosenText` come after the base styles in their arrays and so win over them, as
 * the amber text colour does over the grey one.
 */
const styles = StyleSheet.create({
  segments: {
    flexDirection: 'row',
    padding: 3,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardPrimary,
  },
  segment: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 7,
    minHeight: 36,
    padding: 6,
    borderRadius: radii.sm,
  },
  chosen: { backgroundColor: darkColors.amberSoft },
  pressed: { opacity: 0.72 },
  text: { flexShrink: 1, fontSize: 13, lineHeight: 20, textAlign: 'center', color: darkColors.mutedStrong },
  chosenText: { fontWeight: '600', color: darkColors.amberText },
})
