// The app doesn't use this yet.

import { StyleSheet, View } from 'react-native'
import { useTx } from '../../i18n'
import { Pressable } from '../../platform/views/pressable'
import { Text } from '../text'
import { darkColors } from '../theme'

/**
 * Each channel goes from 0 to 255.
 */
type Color = { red: number; green: number; blue: number }

type SegmentCanvasProps = {
  /** One for each of the strip's segments; null where a segment has no colour. */
  colors: readonly (Color | null)[]
  /** Segments count from 1. */
  selected: readonly number[]
  /**
   * Gets the number of the pressed segment, counted from 1, whether it was selected or not. The
   * caller adds it to `selected` or takes it out.
   */
  onToggle: (segment: number) => void
}

/**
 * Draws a square for each entry of `colors`, any number of which can be selected. An empty list
 * leaves an empty view.
 */
export function SegmentCanvas({ colors, selected, onToggle }: SegmentCanvasProps) {
  const t = useTx()
  return (
    <View style={styles.canvas}>
      {colors.map((color, index) => {
        // The place 0 in `colors` is segment 1. Selection, label, visible number and callback all
        // use this number, so none of them may go back to `index`.
        const segment = index + 1
        const isSelected = selected.includes(segment)
        // Only null gets the grey of `colorless`; black is a colour like others and stays black.
        const { red, green, blue } = color ?? colorless
        return (
          <Pressable
            // biome-ignore lint/suspicious/noArrayIndexKey: a segment is its place
            key={index}
            role="checkbox"
            aria-checked={isSelected}
            aria-label={t('connection.stripSegment', { index: segment })}
            onPress={() => onToggle(segment)}
            style={[
              styles.segment,
              { backgroundColor: `rgb(${red}, ${green}, ${blue})` },
              isSelected && styles.selected,
            ]}
          >
            <Text kind="detail" color="text" maxFontSizeMultiplier={1.3} style={styles.number}>
              {segment}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}

const colorless: Color = { red: 55, green: 61, blue: 66 }

/**
 * Each segment has a border, transparent until it is selected, so that selecting one moves
 * nothing.
 */
const styles = StyleSheet.create({
  canvas: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  segment: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: 'transparent',
    borderRadius: 10,
  },
  selected: { borderColor: darkColors.textWarm },
  // Readable on every colour.
  number: {
    paddingHorizontal: 5,
    borderRadius: 7,
    overflow: 'hidden',
    backgroundColor: 'rgba(14,22,29,0.62)',
  },
})
