/*
 * Shows one colour as a round radio button and passes presses and accessibility actions on to its
 * owner, who decides which is chosen.
 */
import { type AccessibilityProps, StyleSheet, View } from 'react-native'
import { darkColors, Pressable, radii } from '../../ui'

export type SwatchProps = {
  /** Any colour text. */
  color: string
  'aria-label': string
  isChosen?: boolean
  disabled?: boolean
  /**
   * Small swatches still take touches over 44: a diameter of 30 adds 7 on each side, 50 adds
   * nothing.
   */
  diameter?: number
  onPress: () => void
} & Pick<AccessibilityProps, 'accessibilityActions' | 'onAccessibilityAction'>

/** A colour to choose, one of a radio group. Its ring is white: amber would vanish beside gold. */
export const Swatch = ({ color, isChosen = false, disabled, diameter = 50, ...press }: SwatchProps) => (
  <Pressable
    {...press}
    role="radio"
    aria-checked={isChosen}
    disabled={disabled}
    hitSlop={Math.max(0, (44 - diameter) / 2)}
    style={[
      styles.swatch,
      { width: diameter, height: diameter },
      isChosen && styles.chosen,
      disabled && styles.disabled,
    ]}
  >
    <View style={[styles.color, { backgroundColor: color }]} />
  </Pressable>
)

/**
 * The transparent border holds the ring's place, so choosing shifts nothing. At 50 across, padding
 * and border leave 50 - 2 * (2 + 2) = 42 for the colour.
 */
const styles = StyleSheet.create({
  swatch: { padding: 2, borderWidth: 2, borderColor: 'transparent', borderRadius: radii.pill },
  chosen: { borderColor: darkColors.textWarm },
  disabled: { opacity: 0.42 },
  color: { flex: 1, borderRadius: radii.pill },
})
