import { useEffect, useState } from 'react'
import { Animated, Easing } from 'react-native'
import { animatesNatively } from '../../../platform/animation'

/** From 0 to 1, again and again, for every effect preview of a screen. */
export function useEffectProgress(): Animated.Value {
  const [progress] = useState(() => new Animated.Value(0))
  useEffect(() => {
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
  }, [progress])
  return progress
}
