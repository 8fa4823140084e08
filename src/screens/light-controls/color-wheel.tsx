/*
 * Turns touches on a round picture, or steps from a screen reader, into a hue and saturation. Both
 * go through `pick`, which holds the new colour and reports it with `onChange`, and then through
 * `complete`, which hands the last one to `onComplete` and lets go of it.
 */
import { useRef, useState } from 'react'
import { Image, type ImageSourcePropType, StyleSheet, View } from 'react-native'
import { GestureDetector } from 'react-native-gesture-handler'
import { useTx } from '../../i18n'
import { adjustable } from '../../platform/views/screen-reader-controls'
import { darkColors } from '../../ui'
import { clamp, type HsvColor, hsvToRgb, rgbToHex } from './colors'
import { useHeldTouch } from './use-held-touch'
import { useHeldValue } from './use-held-value'
import { wheelColorAt, wheelPlaceOf } from './wheel-position'

export type ColorWheelProps = {
  source: ImageSourcePropType
  /** Null marks none. */
  value: HsvColor | null
  diameter?: number
  disabled?: boolean
  onChange: (color: HsvColor) => void
  onComplete?: (color: HsvColor) => void
  onGestureActiveChange?: (isActive: boolean) => void
}

/** Picks hue and saturation; the brightness stays. The chosen colour shines from behind the wheel. */
export function ColorWheel(props: ColorWheelProps) {
  const { source, diameter = 146, disabled = false, onChange, onComplete } = props
  const t = useTx()
  // `diameter` serves until the layout is measured; after that, touches and the cursor are both
  // reckoned from the real width.
  const [width, setWidth] = useState(diameter)
  const { shown, hold, release } = useHeldValue(props.value)
  const value = shown ?? white
  // `complete` can run right after `pick`, before another render, while `value` is still the old
  // colour. The ref already has the new one.
  const last = useRef(value)
  const color = rgbToHex(hsvToRgb(value))
  const place = wheelPlaceOf(value, width)

  function pick(part: Partial<HsvColor>) {
    // From black no colour could be reached.
    last.current = { ...value, value: value.value || 1, ...part }
    hold(last.current)
    onChange(last.current)
  }

  function complete() {
    onComplete?.(last.current)
    release()
  }

  const gesture = useHeldTouch(disabled, {
    onStart: () => props.onGestureActiveChange?.(true),
    onTouch: (point) => pick(wheelColorAt(point, width)),
    onEnd() {
      // The final colour is reported before the gesture is said to be over.
      complete()
      props.onGestureActiveChange?.(false)
    },
  })

  function takeSteps(steps: number, axis: 'main' | 'second') {
    // A NaN here would make the hue NaN, and it would be held and reported.
    if (!Number.isFinite(steps)) return
    // Adding 360 before the remainder keeps a step down from going below 0: from hue 2, one step
    // back gives 357, and from 358, one step on gives 3.
    if (axis === 'main') pick({ hue: (value.hue + steps * 5 + 360) % 360 })
    else pick({ saturation: clamp(value.saturation + steps * 0.05, 0, 1) })
    // A step has no lifted finger to wait for, so it is final at once.
    complete()
  }

  const hue = Math.round(value.hue)
  const reading = { hue, saturation: Math.round(value.saturation * 100) }
  return (
    <GestureDetector gesture={gesture} touchAction="none">
      <View
        {...adjustable({
          label: t('light.colorWheel'),
          minimum: 0,
          maximum: 360,
          now: hue,
          text: t('light.hueSaturation', reading),
          disabled,
          increaseLabel: t('common.increase'),
          decreaseLabel: t('common.decrease'),
          onStep: takeSteps,
        })}
        onLayout={(event) => setWidth(event.nativeEvent.layout.width)}
        style={[
          styles.wheel,
          { width: diameter, height: diameter },
          shown && { boxShadow: `0 0 40px ${color}59` },
          disabled && styles.disabled,
        ]}
      >
        <Image source={source} style={styles.disc} />
        {shown && (
          <View style={[styles.cursor, { backgroundColor: color, left: place.x - 10, top: place.y - 10 }]} />
        )}
      </View>
    </GestureDetector>
  )
}

const white: HsvColor = { hue: 0, saturation: 0, value: 1 }

/**
 * Picture and cursor take no pointer events, so a touch on them reaches the wheel itself.
 */
const styles = StyleSheet.create({
  wheel: { borderRadius: 999 },
  disabled: { opacity: 0.4 },
  disc: { width: '100%', height: '100%', borderRadius: 999, pointerEvents: 'none' },
  cursor: {
    position: 'absolute',
    width: 20,
    height: 20,
    borderWidth: 2,
    borderColor: darkColors.white,
    borderRadius: 10,
    boxShadow: '0 0 0 1px rgba(8,13,18,0.4)',
    pointerEvents: 'none',
  },
})
