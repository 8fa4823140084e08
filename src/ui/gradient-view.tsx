import { type ReactNode, useMemo } from 'react'
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { gradientBands } from './gradient-bands'

type Point = { x: number; y: number }

type GradientViewProps = {
  colors: readonly string[]
  /** Where each colour stands, from 0 to 1. */
  locations?: readonly number[]
  /** With `end` it chooses the axis only; the colours run from left to right or from top to bottom. */
  start?: Point
  end?: Point
  style?: StyleProp<ViewStyle>
  children?: ReactNode
}

export function GradientView(props: GradientViewProps) {
  const { colors, locations, start = topMiddle, end = bottomMiddle, style, children } = props
  const bands = useMemo(() => gradientBands(colors, locations), [colors, locations])
  const isHorizontal = Math.abs(end.x - start.x) > Math.abs(end.y - start.y)

  return (
    <View style={[styles.clipped, style]}>
      <View style={[styles.bands, isHorizontal && styles.row]}>
        {bands.map((backgroundColor, band) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a band is its place
          <View key={band} style={[styles.band, { backgroundColor }]} />
        ))}
      </View>
      {children}
    </View>
  )
}

const topMiddle = { x: 0.5, y: 0 }
const bottomMiddle = { x: 0.5, y: 1 }

const styles = StyleSheet.create({
  clipped: { overflow: 'hidden' },
  bands: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  row: { flexDirection: 'row' },
  band: { flex: 1 },
})
