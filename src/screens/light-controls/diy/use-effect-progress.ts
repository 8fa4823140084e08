/*
 * Gives one animated value that loops through a round while motion is allowed, and otherwise rests
 * at `round.stillAt`.
 */
import { useEffect, useState } from 'react'
import { Animated, Easing } from 'react-native'
import { animatesNatively } from '../../../platform/views/animation'
import { useReducedMotion } from '../../../platform/views/reduced-motion'
import { round } from '../../../platform/views/round'

/** From 0 to 1, again and again, for every effect preview of a screen. Only phones need it. */
export function useEffectProgress(): Animated.Value {
  const [progress] = useState(() => new Animated.Value(round.stillAt))
  const isStill = useReducedMotion() || !animatesNatively
  useEffect(() => {
    // Also brings the value back to rest when reduced motion is switched on midway; the cleanup of
    // the previous run has stopped the loop by then.
    if (isStill) return progress.setValue(round.stillAt)
    // The value was created at the resting point, so the first round has to be set to its start.
    progress.setValue(0)
    const loop = Animated.loop(
      Animated.timing(progress, {
        toValue: 1,
        duration: round.ms,
        easing: Easing.inOut(Easing.quad),
        useNativeDriver: true,
      }),
    )
    loop.start()
    return () => loop.stop()
  }, [progress, isStill])
  return progress
}
