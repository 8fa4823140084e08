import { StyleSheet, View } from 'react-native'
import { darkColors, radii } from '../../ui'
import { unlitColor } from './serpentine-shape'

type StripBandProps = {
  count: number
  /** Colour texts by segment; a segment without one is unlit. */
  colors: ReadonlyMap<number, string>
  /** In percent, by segment. */
  relativeBrightness?: ReadonlyMap<number, number>
  selected: ReadonlySet<number>
}

// A strip may claim any length, but nobody sees more pieces than this on a phone.
const mostPieces = 200

/** The whole strip in one line, for tools that stand far below the folded one. The chosen segments are underlined. */
export function StripBand({ count, colors, relativeBrightness, selected }: StripBandProps) {
  const pieceCount = Math.min(count, mostPieces)
  const chosenPieces = new Set([...selected].map((index) => Math.floor((index * pieceCount) / count)))
  // The first segment of each piece speaks for the others.
  const segments = Array.from({ length: pieceCount }, (_, piece) => Math.ceil((piece * count) / pieceCount))
  const lightOf = (index: number) => {
    const color = colors.get(index)
    if (!color) return { backgroundColor: unlitColor }
    return { backgroundColor: color, opacity: 0.3 + 0.007 * (relativeBrightness?.get(index) ?? 100) }
  }

  return (
    <View aria-hidden style={styles.band}>
      <View style={[styles.line, styles.strip]}>
        {segments.map((index) => (
          <View key={index} style={[styles.segment, lightOf(index)]} />
        ))}
      </View>
      <View style={[styles.line, styles.marks]}>
        {segments.map((index, piece) => (
          <View key={index} style={[styles.segment, chosenPieces.has(piece) && styles.chosen]} />
        ))}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  band: { gap: 4 },
  line: { flexDirection: 'row' },
  strip: {
    height: 20,
    overflow: 'hidden',
    borderRadius: radii.pill,
    backgroundColor: darkColors.cardSecondary,
  },
  marks: { height: 2 },
  segment: { flex: 1 },
  chosen: { backgroundColor: darkColors.amberBright },
})
