import { Pressable as NativePressable, Platform, type PressableProps } from 'react-native'

export type { PressableProps }

/** While disabled it keeps its presses to itself, so that the card or row beneath it isn't pressed instead. */
export function Pressable({ disabled = false, ...props }: PressableProps) {
  return (
    <NativePressable
      {...props}
      {...(disabled && withoutPress(props))}
      // iOS has no word for a tab, and would read it out like any other text.
      role={Platform.OS === 'ios' && props.role === 'tab' ? 'button' : props.role}
      aria-disabled={disabled === true || props['aria-disabled'] === true}
    />
  )
}

function withoutPress({ style }: PressableProps): PressableProps {
  return {
    onPress: null,
    onLongPress: null,
    onPressIn: null,
    onPressOut: null,
    style: typeof style === 'function' ? style({ pressed: false }) : style,
  }
}
