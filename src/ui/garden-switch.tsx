/*
 * Draws a switch as a pressable track with a round thumb, and keeps no state of its own. A press
 * hands the opposite of `value` to the owner, and the thumb changes ends by the track's alignment
 * once the new `value` arrives.
 */
import { StyleSheet, View } from 'react-native'
import { Pressable } from './pressable'
import { darkColors, radii } from './theme'

type GardenSwitchProps = {
  value: boolean
  onValueChange: (value: boolean) => void
  /**
   * Takes no press, unlike an idle switch, which still does.
   */
  disabled?: boolean
  /** Nothing happens by it yet: it's grey also when it's on. */
  isIdle?: boolean
  /**
   * At 0.5 the track is 26 by 15.5, with padding, border and thumb in proportion.
   */
  scale?: number
  'aria-label'?: string
}

/** Moves when its owner passes the new value, not when it is pressed. */
export function GardenSwitch(props: GardenSwitchProps) {
  const { value, onValueChange, disabled = false, isIdle = false, scale = 1, 'aria-label': label } = props
  // Fills the track's inner height exactly: 31 less two paddings of 3 and two borders of 1.
  const thumbSize = 23 * scale

  return (
    <Pressable
      role="switch"
      aria-label={label}
      aria-checked={value}
      disabled={disabled}
      hitSlop={10}
      onPress={() => onValueChange(!value)}
      style={[
        styles.track,
        { width: 52 * scale, height: 31 * scale, padding: 3 * scale, borderWidth: scale },
        value && styles.on,
        value && !isIdle && styles.lit,
        disabled && styles.disabled,
      ]}
    >
      <View style={[styles.thumb, { width: thumbSize, height: thumbSize }]} />
    </Pressable>
  )
}

/**
 * `on` only moves the thumb and `lit` only colours the track, which lets an idle switch be on and
 * grey.
 */
const styles = StyleSheet.create({
  track: {
    alignItems: 'flex-start',
    justifyContent: 'center',
    borderColor: darkColors.lineStrong,
    borderRadius: radii.pill,
    backgroundColor: darkColors.ink760,
  },
  on: { alignItems: 'flex-end' },
  lit: { borderColor: 'rgba(222,179,101,0.42)', backgroundColor: '#A98251' },
  thumb: { borderRadius: radii.pill, backgroundColor: '#F5F3EC', boxShadow: '0 1px 3px rgba(0,0,0,0.3)' },
  disabled: { opacity: 0.42 },
})
