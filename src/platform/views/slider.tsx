import NativeSlider from '@react-native-community/slider'
import { StyleSheet, View } from 'react-native'
import { type AdjustableOptions, adjustable } from './screen-reader-controls'

export type SliderProps = Pick<AdjustableOptions, 'increaseLabel' | 'decreaseLabel'> & {
  label: string
  value: number
  /** What screen readers say in place of the bare number. */
  valueText: string
  minimumValue: number
  maximumValue: number
  step: number
  /** Called with every new value while the thumb moves. */
  onValueChange: (value: number) => void
  /** The user has let go. */
  onSlidingComplete?: (value: number) => void
  disabled?: boolean
  colors: { filled: string; rest: string; thumb: string }
}

/**
 * The system's own slider, 40 high and as wide as there is room. Screen readers meet the view around it: iOS tells them
 * neither its name nor its unit.
 */
export function Slider({ label, valueText, increaseLabel, decreaseLabel, colors, ...props }: SliderProps) {
  const {
    value,
    minimumValue,
    maximumValue,
    step,
    disabled = false,
    onValueChange,
    onSlidingComplete,
  } = props

  function takeSteps(steps: number) {
    const next = Math.min(maximumValue, Math.max(minimumValue, value + steps * step))
    onValueChange(next)
    onSlidingComplete?.(next)
  }

  return (
    <View
      {...adjustable({
        label,
        minimum: minimumValue,
        maximum: maximumValue,
        now: value,
        text: valueText,
        disabled,
        increaseLabel,
        decreaseLabel,
        onStep: takeSteps,
      })}
    >
      <NativeSlider
        {...props}
        importantForAccessibility="no-hide-descendants"
        minimumTrackTintColor={colors.filled}
        maximumTrackTintColor={colors.rest}
        thumbTintColor={colors.thumb}
        style={styles.slider}
      />
    </View>
  )
}

const styles = StyleSheet.create({ slider: { width: '100%', height: 40 } })
