import NativeSlider from '@react-native-community/slider'
import { StyleSheet } from 'react-native'

export type SliderProps = {
  label: string
  value: number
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

/** The system's own slider, 40 high and as wide as there is room. */
export const Slider = ({ label, colors, ...props }: SliderProps) => (
  <NativeSlider
    {...props}
    accessibilityLabel={label}
    minimumTrackTintColor={colors.filled}
    maximumTrackTintColor={colors.rest}
    thumbTintColor={colors.thumb}
    style={styles.slider}
  />
)

const styles = StyleSheet.create({ slider: { width: '100%', height: 40 } })
