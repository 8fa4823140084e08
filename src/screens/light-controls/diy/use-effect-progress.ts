import { useEffect, useState } from 'react'
import { Animated, Easing } from 'react-native'
import { animatesNatively } from '../../../platform/views/animation'
import { useReducedMotion } from '../../../platform/views/reduced-motion'

/** From 0 to 1, again and again, for every effect preview of a screen. */
export function useEffectProgress(): Animated.Value {
  const [progress] = useState(() => new Animated.Value(stillProgress))
  const isStill = useReducedMotion()
  useEffect(() => {
    if (isStill) return progress.setValue(stillProgress)
    progress.setValue(0)
    const loop = Animated.loop(
      Animated.timing(progress, {
        toValue: 1,
        duration: 1600,
        easing: Easing.inOut(Easing.quad),
        useNativeDriver: animatesNatively,
      }),
    )
    loop.start()
    return () => loop.stop()
  }, [progress, isStill])
  return progress
}

/** A moment at which every effect gives light. */
const stillProgress = 0.4
