/*
 * Draws a bar that is filled up to a share of its width, with a glow over the end of the filled
 * part while that end is shown. An effect swings one animated value, and the glow takes its
 * opacity from it. With reduced motion the loop isn't started and the glow stands still at full
 * opacity. The whole drawing is hidden from screen readers.
 */
import { useEffect, useId, useState } from 'react'
import { Animated, Easing, StyleSheet, View } from 'react-native'
import { Circle, Defs, RadialGradient, Stop, Svg } from 'react-native-svg'
import { animatesNatively } from '../../../platform/views/animation'
import { useReducedMotion } from '../../../platform/views/reduced-motion'
import { darkColors } from '../../../ui'

type StripEndProps = {
  /** Of the longest that the strip may be, from 0 to 1. */
  share: number
  /** The strip shows this end now. */
  isShown: boolean
}

/** The strip, lit up to the chosen end. There the light breathes while the strip itself does so. */
export function StripEnd({ share, isShown }: StripEndProps) {
  const [breath] = useState(() => new Animated.Value(1))
  const isStill = useReducedMotion()

  useEffect(() => {
    if (!isShown || isStill) return
    const to = (toValue: number) =>
      Animated.timing(breath, {
        toValue,
        duration: 1400,
        easing: Easing.inOut(Easing.sin),
        useNativeDriver: animatesNatively,
      })
    // One breath takes 2.8 seconds: 1400 ms down to 0.3 and 1400 ms back to 1. It has to end at 1,
    // where the value started, or the light would jump at each repeat.
    const breathing = Animated.loop(Animated.sequence([to(0.3), to(1)]))
    breathing.start()
    return () => {
      breathing.stop()
      // Stopping leaves the value wherever it was. Without this, a glow that stays visible when
      // reduced motion is turned on could be stuck half faded.
      breath.setValue(1)
    }
  }, [isShown, isStill, breath])

  return (
    <View aria-hidden style={styles.ground}>
      <View style={styles.strip}>
        <View style={[styles.lit, { width: `${share * 100}%` }]} />
        {isShown && (
          <Animated.View style={[styles.end, { left: `${share * 100}%`, opacity: breath }]}>
            <Glow />
          </Animated.View>
        )}
      </View>
    </View>
  )
}

function Glow() {
  // On the web, ids count for the whole document, so each glow needs its own for the fill to find
  // the right gradient.
  const id = useId()
  return (
    <Svg width={glowSize} height={glowSize} viewBox="-40 -40 80 80">
      <Defs>
        <RadialGradient id={id} cx="50%" cy="50%" r="50%">
          <Stop offset="0" stopColor={darkColors.amberBright} stopOpacity="0.7" />
          <Stop offset="1" stopColor={darkColors.amberBright} stopOpacity="0" />
        </RadialGradient>
      </Defs>
      <Circle r={40} fill={`url(#${id})`} />
      <Circle r={8} fill={darkColors.textWarm} />
    </Svg>
  )
}

const glowSize = 80
const thickness = 10

/**
 * The glow is centred by these numbers: a top of (10 - 80) / 2 = -35 puts its middle on the middle
 * of the bar. A left margin of -45 puts it 5 to the left of the end, which is the centre of the
 * bar's rounded cap.
 */
const styles = StyleSheet.create({
  ground: {
    justifyContent: 'center',
    height: glowSize,
    paddingHorizontal: 24,
    overflow: 'hidden',
    backgroundColor: darkColors.cardSecondary,
  },
  strip: { height: thickness, borderRadius: thickness / 2, backgroundColor: darkColors.ink760 },
  lit: { height: thickness, borderRadius: thickness / 2, backgroundColor: darkColors.amber },
  end: {
    position: 'absolute',
    top: (thickness - glowSize) / 2,
    marginLeft: -(glowSize + thickness) / 2,
  },
})
