/*
 * Shows a whole strip in folded rows and turns touches into selection changes for its owner, who
 * keeps colours and selection. The measured width fixes the geometry that both the drawing and
 * `segmentAt` use, so a finger hits what it sees. Gestures report strokes directly and taps
 * through `toggle`; new props then come back, and rows whose looks are unchanged skip their
 * drawing. Long strips sit in a scroll view of their own, where the scroll offset decides which
 * rows exist and corrects the touches.
 */
import { useCallback, useLayoutEffect, useRef, useState } from 'react'
import { ScrollView, StyleSheet, View } from 'react-native'
import { GestureDetector } from 'react-native-gesture-handler'
import { useTx } from '../../i18n'
import { type SerpentineVariant, segmentAt, serpentineGrid, serpentineMeasures } from './serpentine'
import { unlitColor } from './serpentine-shape'
import { glowReach, SnakeRow, SnakeRowGlow } from './snake-row'
import { useSegmentGestures } from './use-segment-gestures'

export type SnakeSegmentSelectorProps = {
  count: number
  /** Colour texts by segment; a segment without one is unlit. */
  colors: ReadonlyMap<number, string>
  /**
   * Read, never changed here: a tap or stroke shows only once the owner passes a new set.
   */
  selected: ReadonlySet<number>
  /** In percent, by segment. */
  relativeBrightness?: ReadonlyMap<number, number>
  variant?: SerpentineVariant
  disabled?: boolean
  /** A stroke reports many segments between two drawings: start each change from the newest selection. */
  onSelectionChange: (index: number, isSelected: boolean) => void
  onGestureActiveChange?: (isActive: boolean) => void
}

// In rows. A strip may claim any length: a longer one scrolls by itself, and only what is near is drawn.
const longestWhole = 40
/**
 * Also the height of the scrolling window: 7 * 62 = 434 for a selection.
 */
const seenAtOnce = 7
const drawnBeyond = 4

/** A strip as it lies folded, lit as it will be: taps and strokes select or paint its segments. */
export function SnakeSegmentSelector(props: SnakeSegmentSelectorProps) {
  const { count, colors, selected, relativeBrightness, variant = 'selection', disabled = false } = props
  const t = useTx()
  // Zero until the first layout; no row is drawn before that, as cells would have no width.
  const [width, setWidth] = useState(0)
  const [firstSeen, setFirstSeen] = useState(0)
  // The exact offset, for touches, kept in a ref so that scrolling within one row draws nothing.
  // The state above changes only when another row comes first.
  const scrolled = useRef(0)
  const shape = { count, width, variant }
  const { columns, rows } = serpentineGrid(count)
  const { rowHeight, padding } = serpentineMeasures[variant]
  // With five columns, 200 segments make 40 rows and still show whole; 201 make 41 and scroll.
  const isLong = rows > longestWhole
  // With row 20 first in view, rows 16 to 30 are drawn; `endDrawn` is the first row left out.
  const firstDrawn = isLong ? Math.max(0, firstSeen - drawnBeyond) : 0
  const endDrawn = isLong ? Math.min(rows, firstSeen + seenAtOnce + drawnBeyond) : rows

  const newest = useRef(props)
  useLayoutEffect(() => {
    newest.current = props
  })
  // It stays the same, so that untouched rows do too.
  const toggle = useCallback((index: number) => {
    // Reads the ref, as the callback is made once and would otherwise keep the selection of the
    // first drawing.
    newest.current.onSelectionChange(index, !newest.current.selected.has(index))
  }, [])

  const gesture = useSegmentGestures(variant, disabled, {
    // The detector lies around the scroll view, so `y` counts from the visible top. Scrolled by
    // 620, a touch at 100 means 720 on the strip: (720 - 4) / 62 falls in row 11.
    segmentAt: ({ x, y }) => segmentAt({ x, y: isLong ? y + scrolled.current : y }, shape),
    isSelected: (index) => selected.has(index),
    onStroke: props.onSelectionChange,
    onTap: toggle,
    onActiveChange: props.onGestureActiveChange,
  })

  // The last row may be short: of 12 segments, row 2 holds two.
  const looksOf = (row: number) =>
    Array.from({ length: Math.min(columns, count - row * columns) }, (_, step) => {
      const index = row * columns + step
      return {
        color: colors.get(index) ?? unlitColor,
        isSelected: selected.has(index),
        brightness: relativeBrightness?.get(index),
      }
    })
  const drawnRows = Array.from({ length: width > 0 ? endDrawn - firstDrawn : 0 }, (_, place) => {
    const row = firstDrawn + place
    return { ...shape, row, looks: looksOf(row) }
  })
  const height = 2 * padding + rows * rowHeight
  const placeOf = (row: number) => [styles.row, { top: padding + row * rowHeight, height: rowHeight }]

  // All glows come before all strips, or the light of one row would lie over the strip of the row
  // above.
  const strip = (
    <>
      {drawnRows.map((row) => (
        <View key={row.row} style={placeOf(row.row)}>
          <SnakeRowGlow {...row} />
        </View>
      ))}
      {drawnRows.map((row) => (
        <View key={row.row} style={placeOf(row.row)}>
          <SnakeRow {...row} disabled={disabled} onToggle={toggle} />
        </View>
      ))}
    </>
  )

  return (
    <GestureDetector gesture={gesture} touchAction={variant === 'paint' ? 'none' : 'pan-y'}>
      <View
        role="group"
        aria-label={t(variant === 'paint' ? 'light.doodle.canvasA11y' : 'light.snakeA11y', { count })}
        onLayout={(event) => setWidth(event.nativeEvent.layout.width)}
        style={[{ height: isLong ? seenAtOnce * rowHeight : height }, disabled && styles.disabled]}
      >
        {isLong ? (
          <ScrollView
            nestedScrollEnabled
            scrollEventThrottle={16}
            onScroll={({ nativeEvent }) => {
              // Pulling past the top can give a negative offset; the first row seen then stays 0.
              scrolled.current = nativeEvent.contentOffset.y
              setFirstSeen(Math.max(0, Math.floor(scrolled.current / rowHeight)))
            }}
            style={styles.scroller}
          >
            <View style={[styles.scrolled, { height }]}>{strip}</View>
          </ScrollView>
        ) : (
          strip
        )}
      </View>
    </GestureDetector>
  )
}

/**
 * The scroll view clips its content, so it is widened by the glow's reach and the content moved
 * back in by as much. Rows keep their place, and light at the sides isn't cut off.
 */
const styles = StyleSheet.create({
  row: { position: 'absolute', left: 0, right: 0 },
  scroller: { marginHorizontal: -glowReach },
  scrolled: { marginHorizontal: glowReach },
  // What the strip shows stays readable.
  disabled: { opacity: 0.72 },
})
