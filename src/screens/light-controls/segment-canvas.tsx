// The app doesn't use this yet.

import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { GestureDetector } from 'react-native-gesture-handler'
import { useTx } from '../../i18n'
import { partButton } from '../../platform/views/screen-reader-controls'
import { darkColors, Text } from '../../ui'
import { segmentInGrid } from './serpentine'
import { isLightColor } from './serpentine-shape'
import { useSegmentGestures } from './use-segment-gestures'

/**
 * The owner keeps the selection; the canvas has no state but its width. Indexes start at 0, while
 * the cells show and announce numbers from 1.
 */
export type SegmentCanvasProps = {
  count: number
  selected: ReadonlySet<number>
  /**
   * A segment without an entry keeps the plain cell background and white figures.
   */
  colors?: ReadonlyMap<number, string>
  onToggle: (index: number) => void
  /** For strokes; without it they toggle. */
  onSet?: (index: number, isSelected: boolean) => void
  disabled?: boolean
}

/** Segments as numbered cells, row by row. */
export function SegmentCanvas(props: SegmentCanvasProps) {
  const { count, selected, colors, onToggle, onSet, disabled = false } = props
  const t = useTx()
  // Measured, because the number of cells in a row depends on it; 0 until the first layout.
  const [width, setWidth] = useState(0)

  const gesture = useSegmentGestures('grid', disabled, {
    // The grid is one touch surface, so the segment is reckoned from the point and not taken from
    // the cell that was hit.
    segmentAt: (point) => segmentInGrid(point, { count, width }),
    isSelected: (index) => selected.has(index),
    onTap: onToggle,
    onStroke(index, isSelected) {
      // A stroke names the state it wants, a toggle can't. So only segments that differ are
      // toggled: a selecting stroke over 3, 4 and 5 with 4 already selected toggles 3 and 5, and 4
      // stays selected.
      if (onSet) onSet(index, isSelected)
      else if (selected.has(index) !== isSelected) onToggle(index)
    },
  })

  return (
    <GestureDetector gesture={gesture} touchAction="none">
      <View
        role="group"
        aria-label={t('light.segmentsA11y', { count })}
        onLayout={(event) => setWidth(event.nativeEvent.layout.width)}
        style={[styles.grid, disabled && styles.disabled]}
      >
        {Array.from({ length: count }, (_, index) => {
          const color = colors?.get(index)
          const isSelected = selected.has(index)
          return (
            <View
              // biome-ignore lint/suspicious/noArrayIndexKey: a segment is its place
              key={index}
              {...partButton({
                role: 'checkbox',
                label: t('light.segmentIndex', { index: index + 1 }),
                isSelected,
                disabled,
                // Each cell is also a checkbox of its own, apart from the gesture of the whole
                // grid.
                onPress: () => onToggle(index),
              })}
              style={[
                styles.cell,
                color !== undefined && { backgroundColor: color },
                isSelected && styles.selected,
              ]}
            >
              <Text
                kind="detail"
                isStrong
                color={color !== undefined && isLightColor(color) ? 'ink950' : 'white'}
                maxFontSizeMultiplier={1.3}
                style={styles.figures}
              >
                {index + 1}
              </Text>
            </View>
          )
        })}
      </View>
    </GestureDetector>
  )
}

/**
 * `segmentInGrid` isn't told these sizes. Its test reckons with cells of 38 and gaps of 7, so a
 * change here alone would make touches miss their cells.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', gap: 7 },
  disabled: { opacity: 0.42 },
  cell: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: 'transparent',
    borderRadius: 10,
    backgroundColor: darkColors.cardSecondary,
  },
  selected: { borderColor: darkColors.textWarm },
  figures: { fontVariant: ['tabular-nums'] },
})
