/*
 * Draws one row of a folded strip in two memoised layers: the light spilling past it, and above
 * that the strip with a cell for each segment. Both layers take their geometry from `piecesOfRow`
 * and match each piece to the look at the same step, so the two lists must run in the same order.
 * The drawings let touches through, and a press on a cell goes to the owner through `onToggle`.
 * Nothing is remembered here: what shows follows from the props alone.
 */
import { CheckIcon } from 'phosphor-react-native/src/icons/Check'
import { memo, useId } from 'react'
import { StyleSheet, View } from 'react-native'
import { Circle, Defs, Ellipse, Path, RadialGradient, Stop, Svg } from 'react-native-svg'
import { useTx } from '../../i18n'
import { partButton } from '../../platform/views/screen-reader-controls'
import { darkColors, Text } from '../../ui'
import { clamp } from './colors'
import { serpentineMeasures } from './serpentine'
import {
  cellWidth,
  isLightColor,
  piecesOfRow,
  type StripPiece,
  type StripShape,
  unlitColor,
} from './serpentine-shape'

/** How far light shines past the strip. */
export const glowReach = 14

/** How one segment shows. */
export type SegmentLook = { color: string; isSelected: boolean; brightness?: number }

type RowProps = StripShape & { row: number; looks: readonly SegmentLook[] }

// A stroke changes a few segments many times a second: only their rows are drawn again.
const isSameRow = (a: RowProps, b: RowProps) =>
  a.count === b.count &&
  a.width === b.width &&
  a.looks.every((look, step) => {
    // If `b` has no look at this step, the colour comparison already fails, so the lines after it
    // may read `other` without a check.
    const other = b.looks[step]
    return (
      look.color === other?.color &&
      look.isSelected === other.isSelected &&
      look.brightness === other.brightness
    )
  })

/** The light that a row throws past the strip, to the edges of the card. */
export const SnakeRowGlow = memo(function SnakeRowGlow({ row, looks, ...shape }: RowProps) {
  // Gradients are found by id, and on a web page ids count for the whole document: without its own
  // prefix, a row could be filled with another row's colours.
  const id = useId()
  const { rowHeight, trackTop, trackThickness } = serpentineMeasures[shape.variant]
  const cell = cellWidth(shape)
  const y = trackTop + trackThickness / 2
  // Segments of one colour share a gradient. Red, red, black gives a list with red alone, so both
  // red segments use place 0 and the black one has none.
  const colors = [...new Set(looks.map(({ color }) => color))].filter(shines)

  return (
    <RowDrawing width={shape.width} height={rowHeight} reach={glowReach}>
      <Defs>
        {colors.map((color, place) => (
          <RadialGradient key={color} id={`${id}${place}`} cx="50%" cy="50%" r="50%">
            <Stop offset="0" stopColor={color} stopOpacity="0.5" />
            <Stop offset="0.5" stopColor={color} stopOpacity="0.16" />
            <Stop offset="1" stopColor={color} stopOpacity="0" />
          </RadialGradient>
        ))}
      </Defs>
      {piecesOfRow(row, shape).map(({ index, left }, step) => {
        // Looked up by the text as it came, just as the list holds it. Unlit and black segments
        // were filtered out, so they give -1 and throw no light.
        const place = colors.indexOf(looks[step]?.color ?? unlitColor)
        if (place < 0) return null
        // The horizontal radius is a whole cell, so each glow reaches half a cell over its
        // neighbours and the colours blend. In a selection row the centre lies at 24 + 10 = 34 and
        // the glow ends at 34 + 42 = 76, exactly the lower edge of the drawing, 62 + 14.
        return (
          <Ellipse key={index} cx={left + cell / 2} cy={y} rx={cell} ry={42} fill={`url(#${id}${place})`} />
        )
      })}
    </RowDrawing>
  )
}, isSameRow)

/**
 * False for the unlit colour itself too. Colours are compared as text, so black is known in just
 * the two spellings below.
 */
const shines = (color: string) => shownColor(color) !== unlitColor

/** Black light is none. */
const shownColor = (color: string) => (color === '#000000' || color === 'rgb(0, 0, 0)' ? unlitColor : color)

/**
 * Both extra props count in the memo comparison: an `onToggle` made anew for each drawing would
 * draw all rows again during a stroke.
 */
type SnakeRowProps = RowProps & { disabled: boolean; onToggle: (index: number) => void }

/** A row of the strip itself, with what stands on and around its segments. */
export const SnakeRow = memo(
  function SnakeRow({ row, looks, disabled, onToggle, ...shape }: SnakeRowProps) {
    const { rowHeight, trackTop, trackThickness } = serpentineMeasures[shape.variant]
    const cell = cellWidth(shape)
    const y = trackTop + trackThickness / 2
    const pieces = piecesOfRow(row, shape)
    const colorOf = (step: number) => shownColor(looks[step]?.color ?? unlitColor)

    // Order matters, as later shapes cover earlier ones: first the track, then its round caps,
    // then the seams, which would vanish under the strokes. The cells come last, above the
    // drawing.
    return (
      <>
        <RowDrawing width={shape.width} height={rowHeight} reach={trackReach}>
          {pieces.map(({ index, path }, step) => (
            <Path key={index} d={path} stroke={colorOf(step)} strokeWidth={trackThickness} fill="none" />
          ))}
          {pieces.map(({ caps }, step) =>
            caps.map((x) => <Circle key={x} cx={x} cy={y} r={trackThickness / 2} fill={colorOf(step)} />),
          )}
          {pieces.map(
            ({ index, seam }) =>
              seam !== null && (
                <Path
                  key={index}
                  d={`M${seam} ${trackTop}v${trackThickness}`}
                  stroke={darkColors.cardSecondary}
                  strokeWidth={1.5}
                />
              ),
          )}
        </RowDrawing>
        {pieces.map((piece, step) => {
          // A piece without a look is still drawn, as unlit track, but gets no cell and so can't
          // be pressed.
          const look = looks[step]
          return (
            look && (
              <SegmentCell
                key={piece.index}
                piece={piece}
                look={look}
                width={cell}
                hasMarker={shape.variant === 'selection'}
                disabled={disabled}
                onToggle={onToggle}
              />
            )
          )
        })}
      </>
    )
  },
  (a, b) => a.disabled === b.disabled && a.onToggle === b.onToggle && isSameRow(a, b),
)

type SegmentCellProps = {
  piece: StripPiece
  look: SegmentLook
  width: number
  hasMarker: boolean
  disabled: boolean
  onToggle: (index: number) => void
}

/**
 * The cell is centred on its piece: a middle of 90 and a width of 60 put its left edge at 60.
 * Selection rows stack marker, number and brightness from the top; paint rows show just the
 * number, centred.
 */
function SegmentCell({ piece, look, width, hasMarker, disabled, onToggle }: SegmentCellProps) {
  const t = useTx()
  const { color, isSelected, brightness } = look
  // Segments count from 0 in the code, but from 1 on the screen and in the label.
  const number = piece.index + 1
  // Light colours get dark figures. Others get white ones on a dark patch, except where no light
  // shows, since white reads well there without it.
  const isLight = isLightColor(color)

  return (
    <View
      {...partButton({
        role: 'button',
        label: t('light.segmentIndex', { index: number }),
        isSelected,
        disabled,
        // Hands over the index counted from 0, not the number shown.
        onPress: () => onToggle(piece.index),
      })}
      style={[styles.cell, !hasMarker && styles.paintCell, { left: piece.middle - width / 2, width }]}
    >
      {hasMarker && (
        <View style={[styles.marker, isSelected && styles.selectedMarker]}>
          <CheckIcon size={10} weight="bold" color={isSelected ? darkColors.ink950 : darkColors.muted} />
        </View>
      )}
      <Text
        kind="detail"
        isStrong
        color={isLight ? 'ink950' : 'white'}
        maxFontSizeMultiplier={1.3}
        style={[
          styles.figures,
          !isLight && shines(color) && styles.shaded,
          hasMarker && styles.numberBelowMarker,
        ]}
      >
        {number}
      </Text>
      {hasMarker && (
        <Text
          kind="badge"
          isStrong={isSelected}
          color={isSelected ? 'amberText' : 'mutedStrong'}
          maxFontSizeMultiplier={1.3}
          style={styles.level}
        >
          {brightness === undefined ? ' ' : `${Math.round(clamp(brightness, 0, 100))}%`}
        </Text>
      )}
    </View>
  )
}

/**
 * The drawing grows by `reach` on all sides and its view box starts at minus `reach`, so children
 * keep the coordinates of the row. A row of 300 by 62 with a reach of 14 becomes 328 by 90,
 * shifted 14 up and left, at unchanged scale.
 */
type RowDrawingProps = { width: number; height: number; reach: number; children: React.ReactNode }

/** Drawn a little beyond the row. */
const RowDrawing = ({ width, height, reach, children }: RowDrawingProps) => (
  <Svg
    width={width + 2 * reach}
    height={height + 2 * reach}
    viewBox={`${-reach} ${-reach} ${width + 2 * reach} ${height + 2 * reach}`}
    style={{ position: 'absolute', top: -reach, left: -reach, pointerEvents: 'none' }}
  >
    {children}
  </Svg>
)

/**
 * Room for strokes that pass the row's edge; what lies further out is cut off.
 */
const trackReach = 6

/**
 * These sizes belong to `serpentineMeasures.selection`: the marker ends at 2 + 18 = 20, above the
 * track, and the number starts 6 lower at 26, inside the track from 24 to 44. Change one and the
 * other has to follow.
 */
const styles = StyleSheet.create({
  cell: { position: 'absolute', top: 0, bottom: 0, alignItems: 'center', borderRadius: 8 },
  paintCell: { justifyContent: 'center' },
  marker: {
    width: 18,
    height: 18,
    marginTop: 2,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 9,
    borderColor: darkColors.line,
    backgroundColor: darkColors.cardSecondary,
  },
  selectedMarker: { borderColor: darkColors.amberBright, backgroundColor: darkColors.amberBright },
  figures: { fontVariant: ['tabular-nums'] },
  // White wouldn't be read on coral or green.
  shaded: {
    paddingHorizontal: 5,
    borderRadius: 7,
    overflow: 'hidden',
    backgroundColor: 'rgba(14,22,29,0.5)',
  },
  numberBelowMarker: { marginTop: 6 },
  level: { marginTop: 3 },
})
