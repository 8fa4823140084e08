// A view that moves by itself, round after round. The platform moves it beside the script: however many there are, they
// don't keep it busy, and a busy one doesn't make them stutter.

import type { ReactNode } from 'react'
import { Animated, type StyleProp, type ViewStyle } from 'react-native'

/** What happens in a round. From one value to the next it goes evenly. */
export type Movement = {
  /** `at` counts from 0 to 1. */
  opacity?: { at: readonly number[]; values: readonly number[] }
  /** Each at the beginning, in the middle and at the end. */
  transform?: Partial<Record<'translateX' | 'translateY' | 'scaleX' | 'scaleY', readonly number[]>>
}

export type MovingViewProps = {
  movement: Movement
  /** How far the round is, from 0 to 1. Browsers see to that themselves. */
  progress: Animated.Value
  style?: StyleProp<ViewStyle>
  children?: ReactNode
}

export function MovingView({ movement, progress, style, children }: MovingViewProps) {
  const { opacity, transform = {} } = movement
  const between = (at: readonly number[], values: readonly number[]) =>
    progress.interpolate({ inputRange: [...at], outputRange: [...values] })
  const moved = {
    opacity: opacity && between(opacity.at, opacity.values),
    transform: Object.entries(transform).map(([name, values]): object => ({
      [name]: between([0, 0.5, 1], values),
    })),
  } as Animated.WithAnimatedObject<ViewStyle>

  return <Animated.View style={[style, moved]}>{children}</Animated.View>
}
