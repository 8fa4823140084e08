import { useLayoutEffect, useRef } from 'react'
import { View } from 'react-native'
import type { Movement, MovingViewProps } from './moving-view'
import { useReducedMotion } from './reduced-motion'
import { round } from './round'

export type * from './moving-view'

export function MovingView({ movement, style, children }: MovingViewProps) {
  const view = useRef<View>(null)
  const isStill = useReducedMotion()

  useLayoutEffect(() => {
    const element = view.current as unknown as HTMLElement
    const timing = { duration: round.ms, iterations: Number.POSITIVE_INFINITY }
    const animations = keyframesOf(movement).map((keyframes) => {
      const animation = element.animate(keyframes, { ...timing, easing: isStill ? 'linear' : easing })
      if (isStill) {
        animation.pause()
        animation.currentTime = round.stillAt * round.ms
      } else {
        // Whenever a view is drawn, it moves along with the others.
        animation.startTime = 0
      }
      return animation
    })
    return () => {
      for (const animation of animations) animation.cancel()
    }
  }, [movement, isStill])

  return (
    <View ref={view} style={style}>
      {children}
    </View>
  )
}

/** As near to the phones' `Easing.inOut(Easing.quad)` as a browser's curve comes. */
const easing = 'cubic-bezier(0.48, 0.04, 0.52, 0.96)'

function keyframesOf({ opacity, transform }: Movement): PropertyIndexedKeyframes[] {
  const keyframes: PropertyIndexedKeyframes[] = []
  if (opacity) keyframes.push({ opacity: [...opacity.values], offset: [...opacity.at] })
  if (transform) keyframes.push({ transform: [0, 1, 2].map((moment) => transformAt(transform, moment)) })
  return keyframes
}

const transformAt = (transform: NonNullable<Movement['transform']>, moment: number) =>
  Object.entries(transform)
    .map(([name, values]) => `${name}(${values[moment]}${name.startsWith('translate') ? 'px' : ''})`)
    .join(' ')
