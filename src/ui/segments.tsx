import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import type { Icon } from './icons'
import { Pressable } from './pressable'
import { Text } from './text'
import { darkColors, radii } from './theme'

export type SegmentOption<Value extends string = string> = {
  value: Value
  label: string
  icon?: Icon
  disabled?: boolean
}

type SegmentsProps<Value extends string> = {
  options: readonly SegmentOption<Value>[]
  value: NoInfer<Value> | null
  /** Also called for the chosen one. */
  onChange: (value: Value) => void
  /** Each part has the room that its own words need, for words of very different length. */
  isFitted?: boolean
  /** On a card, where parts are darker. */
  inset?: boolean
  /** It sets a value: screen readers then speak of choices, not of tabs. */
  isChoice?: boolean
  'aria-label'?: string
  style?: StyleProp<ViewStyle>
}

/** Parts of which one is chosen. */
export const Segments = <Value extends string>(props: SegmentsProps<Value>) => (
  <View
    role={props.isChoice ? 'radiogroup' : 'tablist'}
    aria-label={props['aria-label']}
    // Android would stop at the label, as at one more part.
    importantForAccessibility="no"
    style={[styles.segments, props.isFitted && styles.wrapping, props.inset && styles.inset, props.style]}
  >
    {props.options.map(({ value, label, icon: OptionIcon, disabled = false }) => {
      const isChosen = value === props.value
      return (
        <Pressable
          key={value}
          {...(props.isChoice
            ? { role: 'radio', 'aria-checked': isChosen }
            : { role: 'tab', 'aria-selected': isChosen })}
          disabled={disabled}
          hitSlop={{ top: 4, bottom: 4 }}
          onPress={() => props.onChange(value)}
          style={[
            styles.segment,
            props.isFitted && styles.fitted,
            isChosen && styles.chosen,
            disabled && !isChosen && styles.disabled,
          ]}
        >
          {OptionIcon && (
            <OptionIcon size={16} color={isChosen ? darkColors.amberText : darkColors.mutedStrong} />
          )}
          <Text
            isStrong={isChosen}
            color={isChosen ? 'amberText' : 'mutedStrong'}
            maxFontSizeMultiplier={1.2}
            style={styles.text}
          >
            {label}
          </Text>
        </Pressable>
      )
    })}
  </View>
)

const styles = StyleSheet.create({
  segments: {
    flexDirection: 'row',
    padding: 3,
    borderRadius: radii.md,
    backgroundColor: darkColors.cardPrimary,
  },
  wrapping: { flexWrap: 'wrap' },
  inset: { backgroundColor: darkColors.cardSecondary },
  segment: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 0,
    flexDirection: 'row',
    gap: 6,
    minHeight: 36,
    paddingHorizontal: 4,
    paddingVertical: 6,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.sm,
  },
  fitted: { flexBasis: 'auto' },
  chosen: { backgroundColor: darkColors.amberSoft },
  disabled: { opacity: 0.4 },
  // A word that is too long for its part breaks.
  text: { flexShrink: 1, minWidth: 0, textAlign: 'center' },
})
