import { StyleSheet } from 'react-native'
import { Pressable as PlainPressable, type PressableProps } from '../platform/views/pressable'

export type { PressableProps }

/** Dims while it is pressed. What is dim already, since it would refuse, stays as it is. */
export const Pressable = ({ style, ...props }: PressableProps) => (
  <PlainPressable
    {...props}
    style={(state) => [state.pressed && styles.pressed, typeof style === 'function' ? style(state) : style]}
  />
)

const styles = StyleSheet.create({ pressed: { opacity: 0.72 } })
