import { Animated, StyleSheet, View, type ViewStyle } from 'react-native'
import type { BuiltInEffect, RecipeDirection, RecipeUnit } from '../../light-protocol'
import { darkColors } from '../../ui'
import { lightDiyPreviewCellAppearance, previewCellCount, previewColor } from './effect-preview-cells'

export type EffectPreviewProps = {
  unit: Pick<RecipeUnit, 'effect' | 'variant' | 'direction' | 'colors'>
  /** From 0 to 1, again and again; one for all previews of a screen. */
  progress: Animated.Value
}

/** Roughly what an effect does on a strip. */
export const EffectPreview = ({ unit, progress }: EffectPreviewProps) => (
  <View style={styles.frame}>
    <Animated.View style={[styles.cells, movementOf(unit, progress)]}>
      {Array.from({ length: previewCellCount }, (_, cell) => {
        const { colorIndex, height, opacity } = lightDiyPreviewCellAppearance(unit, cell)
        const color = unit.colors[colorIndex % unit.colors.length]
        const backgroundColor = color && previewColor(color)
        // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
        return <View key={cell} style={[styles.cell, { height, opacity, backgroundColor }]} />
      })}
    </Animated.View>
  </View>
)

type Curve = (progress: Animated.Value, direction: RecipeDirection) => object

const between = (progress: Animated.Value, inputRange: number[], outputRange: number[]) =>
  progress.interpolate({ inputRange, outputRange })

const backAndForth = [0, 0.5, 1]

const opacity = {
  pulse: (progress) => between(progress, backAndForth, [0.28, 1, 0.28]),
  blink: (progress) => between(progress, [0, 0.44, 0.45, 0.94, 0.95, 1], [1, 1, 0.16, 0.16, 1, 1]),
  flicker: (progress) => between(progress, [0, 0.2, 0.36, 0.62, 0.78, 1], [0.55, 1, 0.42, 0.9, 0.58, 0.8]),
} satisfies Record<string, Curve>

const swelling = (progress: Animated.Value) => between(progress, backAndForth, [0.42, 1, 0.42])

const shift: Curve = (progress, direction) => {
  const runsBack = direction === 'reverse' || direction === 'toCenter'
  return { translateX: between(progress, [0, 1], runsBack ? [12, -12] : [-12, 12]) }
}
const swell: Curve = (progress) => ({ scaleY: swelling(progress) })
const spread: Curve = (progress, direction) => ({
  scaleX: between(progress, [0, 1], direction === 'toCenter' ? [1, 0.35] : [0.35, 1]),
})
const bob: Curve = (progress) => ({ translateY: between(progress, backAndForth, [-2, 2, -2]) })
const travel: Curve = (progress, direction) => {
  if (direction === 'bidirectional') return { scaleX: swelling(progress) }
  const usesMiddle = direction === 'fromCenter' || direction === 'toCenter'
  return usesMiddle ? spread(progress, direction) : shift(progress, direction)
}

type Curves = { opacity?: keyof typeof opacity; transform?: Curve[] }

const curves: Record<Exclude<BuiltInEffect, 'doodle'>, Curves> = {
  fade: { opacity: 'pulse' },
  jump: { opacity: 'blink' },
  blink: { opacity: 'blink' },
  breath: { opacity: 'pulse', transform: [swell] },
  flow: { transform: [travel] },
  marquee: { transform: [travel] },
  wipe: { opacity: 'pulse', transform: [spread] },
  wave: { transform: [shift, bob] },
  twinkle: { opacity: 'blink', transform: [swell] },
  flicker: { opacity: 'flicker' },
  cloud: { opacity: 'pulse', transform: [shift] },
  particle: { opacity: 'blink', transform: [shift] },
  fire: { opacity: 'flicker', transform: [swell] },
  music: { transform: [swell] },
}

function movementOf({ effect, direction }: EffectPreviewProps['unit'], progress: Animated.Value) {
  if (effect === 'doodle') throw new Error('light_doodle_unsupported')
  const chosen = curves[effect]
  return {
    opacity: chosen.opacity && opacity[chosen.opacity](progress),
    transform: chosen.transform?.map((curve) => curve(progress, direction)),
  } as Animated.WithAnimatedObject<ViewStyle>
}

const styles = StyleSheet.create({
  frame: {
    width: 94,
    height: 24,
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 7,
    backgroundColor: darkColors.ink950,
  },
  // Wider than the frame, so that a shifted row never shows its ends.
  cells: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
    width: '112%',
    height: 20,
    marginLeft: '-6%',
  },
  cell: { flexGrow: 1, flexShrink: 1, flexBasis: 0, minWidth: 3, borderRadius: 2 },
})
