/*
 * Paints a sequence of colours as a faint gradient from left to right, filling the parent it is
 * laid in.
 */
import { useId } from 'react'
import { StyleSheet, View } from 'react-native'
import { Defs, LinearGradient, Rect, Stop, Svg } from 'react-native-svg'
import type { RecipeColor } from '../../../light-protocol'
import { hsvToRgb, rgbToHex } from '../colors'
import { hsvOfColor } from './color-sequence'

/** What an effect's own light leaves on the ground behind it. */
export function Shine({ colors }: { colors: readonly RecipeColor[] }) {
  // The fill finds its gradient by id, so each instance needs its own or one could show another's
  // colours.
  const id = useId()
  // Stops are spread evenly: three colours lie at 0, 0.5 and 1. With one colour, `Math.max` makes
  // it 0 / 1 instead of 0 / 0.
  return (
    <View style={styles.ground}>
      <Svg width="100%" height="100%">
        <Defs>
          <LinearGradient id={id} x1="0" y1="0" x2="1" y2="0">
            {colors.map((color, place) => (
              <Stop
                // biome-ignore lint/suspicious/noArrayIndexKey: a colour is its place in the sequence
                key={place}
                offset={place / Math.max(1, colors.length - 1)}
                stopColor={rgbToHex(hsvToRgb(hsvOfColor(color)))}
              />
            ))}
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill={`url(#${id})`} />
      </Svg>
    </View>
  )
}

/**
 * Without `pointerEvents: 'none'` this layer could take touches meant for what it lies in.
 */
const styles = StyleSheet.create({
  ground: { ...StyleSheet.absoluteFill, opacity: 0.2, pointerEvents: 'none' },
})
