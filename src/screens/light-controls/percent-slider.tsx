/*
 * Draws a labelled slider whose value the owner keeps, and reports the values on the way apart
 * from the last one. The outer component picks the value to show and wraps both callbacks, so that
 * figure and thumb agree. The inner one turns touches and steps into values on the scale. Both end
 * in `report`, which notes the newest value in a ref, so that a gesture finishes with what it last
 * reported and not with what was last rendered.
 */
import { useId, useLayoutEffect, useRef, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { GestureDetector } from 'react-native-gesture-handler'
import { Defs, LinearGradient, Rect, Stop, Svg } from 'react-native-svg'
import { useTx } from '../../i18n'
import { adjustable } from '../../platform/views/screen-reader-controls'
import { darkColors, Text } from '../../ui'
import { clamp } from './colors'
import { shareOfTrack, valueAfterSteps, valueAt, wholeValue } from './slider-values'
import { useHeldTouch } from './use-held-touch'
import { useHeldValue } from './use-held-value'

export type PercentSliderProps = {
  label: string
  value: number
  /** Every value on the way. */
  onChange: (value: number) => void
  /** The last value, once the finger is gone, and after each step by keyboard or screen reader. */
  onComplete?: (value: number) => void
  /**
   * Left out, the scale runs from 0 to 100 in steps of 1.
   */
  minimum?: number
  maximum?: number
  step?: number
  suffix?: string
  disabled?: boolean
  /**
   * This tint and the next have no effect when `track` is given.
   */
  minimumTrackTintColor?: string
  maximumTrackTintColor?: string
  thumbTintColor?: string
  /** Colours along the whole track, in place of the filled part. */
  track?: readonly string[]
  /** Alone in its card, the label is the card's name. */
  isCard?: boolean
  /** Nobody has told the value yet: none is shown. */
  isUnknown?: boolean
}

export function PercentSlider({ isCard = false, suffix = '%', ...props }: PercentSliderProps) {
  const { label, isUnknown = false, onChange, onComplete } = props
  const { shown: value, hold, release } = useHeldValue(props.value)
  const valueText = isUnknown ? '–' : `${wholeValue(value)}${suffix}`
  const text = { kind: isCard ? 'name' : 'body', color: 'text' } as const

  return (
    <View>
      {/* The slider itself says both. */}
      <View aria-hidden style={styles.line}>
        <Text {...text} isStrong style={styles.label}>
          {label}
        </Text>
        <Text {...text} isStrong={false} style={styles.value}>
          {valueText}
        </Text>
      </View>
      <CompactSlider
        {...props}
        value={value}
        valueText={valueText}
        onChange={(next) => {
          // These wrappers stand after the spread props, or the owner's own callbacks would
          // replace them and nothing would be held.
          hold(next)
          onChange(next)
        }}
        onComplete={(last) => {
          // The owner hears the last value before the hold on it ends.
          onComplete?.(last)
          release()
        }}
      />
    </View>
  )
}

function CompactSlider(props: Omit<PercentSliderProps, 'isCard' | 'suffix'> & { valueText: string }) {
  const { label, value, valueText, disabled = false, isUnknown = false, track, onChange, onComplete } = props
  const { minimum = 0, maximum = 100, step = 1 } = props
  const t = useTx()
  // Zero until the first layout. Until then touches are ignored and no thumb is drawn, as neither
  // has a place on the track.
  const [width, setWidth] = useState(0)
  const scale = { minimum, maximum, step }
  const share = isUnknown ? 0 : shareOfTrack(value, scale)

  // While a finger holds the thumb its value counts: an older one may still be on its way back from the owner.
  const newest = useRef(value)
  // A ref, because a touch has to see at once what the one before it set, without waiting for a
  // render.
  const isHeld = useRef(false)
  // Runs after every render, so the owner's value is taken over as soon as no finger holds the
  // thumb.
  useLayoutEffect(() => {
    if (!isHeld.current) newest.current = value
  })

  function report(next: number) {
    // Noted before the owner is told: `takeSteps` reads it right afterwards, and a second step
    // before the next render goes on from the first.
    newest.current = next
    onChange(next)
  }

  const gesture = useHeldTouch(disabled, {
    onTouch({ x }) {
      if (width === 0) return
      const touched = valueAt(x, width, scale)
      // No finger is quite still.
      if (isHeld.current && touched === newest.current) return
      // The first touch gets here even if it hits the present value, so a plain tap is reported
      // and completed as well.
      isHeld.current = true
      report(touched)
    },
    onEnd() {
      // A touch that reported nothing, as before the first layout, completes nothing either.
      if (isHeld.current) onComplete?.(newest.current)
      isHeld.current = false
    },
  })

  function takeSteps(steps: number) {
    report(valueAfterSteps(newest.current, steps, scale))
    onComplete?.(newest.current)
  }

  return (
    <GestureDetector gesture={gesture} touchAction="none">
      <View
        {...adjustable({
          label,
          minimum,
          maximum,
          now: value,
          text: valueText,
          disabled,
          increaseLabel: t('common.increase'),
          decreaseLabel: t('common.decrease'),
          onStep: takeSteps,
        })}
        onLayout={(event) => setWidth(event.nativeEvent.layout.width)}
        style={[styles.slider, disabled && styles.disabled]}
      >
        {track ? (
          <ColoredTrack colors={track} />
        ) : (
          <View style={[styles.track, { backgroundColor: props.maximumTrackTintColor ?? darkColors.ink760 }]}>
            <View
              style={[
                styles.filled,
                {
                  width: `${share * 100}%`,
                  backgroundColor: props.minimumTrackTintColor ?? darkColors.amberBright,
                },
              ]}
            />
          </View>
        )}
        {width > 0 && !isUnknown && (
          <View
            style={[
              styles.thumb,
              {
                left: clamp(share * width - thumbSize / 2, 0, Math.max(0, width - thumbSize)),
                backgroundColor: props.thumbTintColor ?? darkColors.textWarm,
              },
            ]}
          />
        )}
      </View>
    </GestureDetector>
  )
}

/**
 * Needs at least two colours, as the offsets divide by their count less one: three lie at 0, 0.5
 * and 1. They must differ, since each is its own key.
 */
function ColoredTrack({ colors }: { colors: readonly string[] }) {
  // Ties the fill to its gradient, and keeps several sliders on one screen from sharing one.
  const id = useId()
  return (
    <View style={styles.track}>
      <Svg width="100%" height={4}>
        <Defs>
          <LinearGradient id={id} x1="0" y1="0" x2="1" y2="0">
            {colors.map((color, place) => (
              <Stop key={color} offset={place / (colors.length - 1)} stopColor={color} />
            ))}
          </LinearGradient>
        </Defs>
        <Rect width="100%" height={4} fill={`url(#${id})`} />
      </Svg>
    </View>
  )
}

/**
 * The thumb is centred on its share but kept inside the track: on 300 wide, a share of 0.5 puts
 * its left edge at 141, while 0 and 1 give 0 and 282 instead of -9 and 291.
 */
const thumbSize = 18

const styles = StyleSheet.create({
  disabled: { opacity: 0.42 },
  // With large text the value goes below.
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 12 },
  label: { flexGrow: 1 },
  value: { marginLeft: 'auto', fontVariant: ['tabular-nums'] },
  slider: { height: 40, justifyContent: 'center', borderRadius: 8 },
  track: { height: 4, borderRadius: 2, overflow: 'hidden', pointerEvents: 'none' },
  filled: { height: 4, borderRadius: 2 },
  thumb: {
    position: 'absolute',
    top: (40 - thumbSize) / 2,
    width: thumbSize,
    height: thumbSize,
    borderRadius: thumbSize / 2,
    pointerEvents: 'none',
  },
})
