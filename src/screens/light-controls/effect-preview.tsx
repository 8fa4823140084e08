/*
 * Draws a small row of cells and moves it as a whole with an animated value that the caller owns.
 * Each cell gets its colour, height and opacity from the still picture of the effect, so variants
 * differ there, while the movement depends on the effect and its direction alone. Doodles throw
 * during rendering, so the caller has to keep them out.
 */
import { type Animated, StyleSheet, View } from 'react-native'
import type { BuiltInEffect, RecipeDirection, RecipeUnit } from '../../light-protocol'
import { type Movement, MovingView } from '../../platform/views/moving-view'
import { darkColors } from '../../ui'
import { lightDiyPreviewCellAppearance, previewCellCount, previewColor } from './effect-preview-cells'

export type EffectPreviewProps = {
  unit: Pick<RecipeUnit, 'effect' | 'variant' | 'direction' | 'colors'>
  /** From 0 to 1, again and again; one for all previews of a screen. */
  progress: Animated.Value
}

/** Roughly what an effect does on a strip. */
export function EffectPreview({ unit, progress }: EffectPreviewProps) {
  const { effect, direction, colors } = unit
  return (
    <View style={styles.frame}>
      <MovingView movement={movementOf(effect, direction)} progress={progress} style={styles.cells}>
        {Array.from({ length: previewCellCount }, (_, cell) => {
          const { colorIndex, height, opacity } = lightDiyPreviewCellAppearance(unit, cell)
          // Index 12 with five colours gives colour 2. Without any colours the lookup gives
          // undefined, and the cell is drawn without a background.
          const color = colors[colorIndex % colors.length]
          const backgroundColor = color && previewColor(color)
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
          return <View key={cell} style={[styles.cell, { height, opacity, backgroundColor }]} />
        })}
      </MovingView>
    </View>
  )
}

const backAndForth = [0, 0.5, 1]

/**
 * Each time in a list belongs to the value at the same place in the other. Blink holds its values
 * and changes within a hundredth of the run, as from 0.44 to 0.45, which looks like switching
 * rather than fading.
 */
const opacity = {
  pulse: { at: backAndForth, values: [0.28, 1, 0.28] },
  blink: { at: [0, 0.44, 0.45, 0.94, 0.95, 1], values: [1, 1, 0.16, 0.16, 1, 1] },
  flicker: { at: [0, 0.2, 0.36, 0.62, 0.78, 1], values: [0.55, 1, 0.42, 0.9, 0.58, 0.8] },
} satisfies Record<string, Movement['opacity']>

type Curve = (direction: RecipeDirection) => Movement['transform']

const swelling = [0.42, 1, 0.42]

/**
 * Directions other than these two, bidirectional among them, run from -12 to 12.
 */
const shift: Curve = (direction) => {
  const runsBack = direction === 'reverse' || direction === 'toCenter'
  return { translateX: runsBack ? [12, 0, -12] : [-12, 0, 12] }
}
const swell: Curve = () => ({ scaleY: swelling })
/**
 * Grows from 0.35 to full width, or shrinks towards the centre. No other direction makes a
 * difference here.
 */
const spread: Curve = (direction) => ({
  scaleX: direction === 'toCenter' ? [1, 0.675, 0.35] : [0.35, 0.675, 1],
})
const bob: Curve = () => ({ translateY: [-2, 2, -2] })
/**
 * Bidirectional swells and shrinks again, the two directions with a centre change the width, and
 * the rest shift sideways.
 */
const travel: Curve = (direction) => {
  if (direction === 'bidirectional') return { scaleX: swelling }
  const usesMiddle = direction === 'fromCenter' || direction === 'toCenter'
  return usesMiddle ? spread(direction) : shift(direction)
}

type Curves = { opacity?: keyof typeof opacity; transform?: Curve[] }

/**
 * Flow and marquee follow the direction in full through travel. Wipe uses spread directly, so
 * forward and reverse look the same there.
 */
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

function movementOf(effect: BuiltInEffect, direction: RecipeDirection): Movement {
  if (effect === 'doodle') throw new Error('light_doodle_unsupported')
  const chosen = curves[effect]
  // The curves are merged into one object, where a later curve replaces an earlier one that sets
  // the same key. Wave can combine two because shift sets translateX and bob sets translateY.
  return {
    opacity: chosen.opacity && opacity[chosen.opacity],
    transform: chosen.transform && Object.assign({}, ...chosen.transform.map((curve) => curve(direction))),
  }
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
