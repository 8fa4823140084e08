import { Pressable as BrowserPressable, StyleSheet, View } from 'react-native'
import type { PressableProps } from './pressable'

export type * from './pressable'

// The touch area around a control is a part of it here, and the space bar works everything that can be pressed.
export function Pressable({ disabled, hitSlop, onPress, role, style, children, ...props }: PressableProps) {
  const press = disabled ? null : onPress
  const browserProps = {
    accessibilityDisabled: disabled === true,
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== ' ' || !pressedByEnterOnly.includes(role ?? '')) return
      event.preventDefault()
      if (!event.repeat) (event.currentTarget as HTMLElement).click()
    },
  }

  return (
    <BrowserPressable
      {...props}
      {...browserProps}
      role={role}
      onPress={press}
      style={(state) => [
        typeof style === 'function' ? style(disabled ? { ...state, pressed: false } : state) : style,
        disabled && styles.disabled,
      ]}
    >
      {(state) => (
        <>
          {hitSlop ? <View style={[styles.touchArea, outsetsOf(hitSlop)]} /> : null}
          {typeof children === 'function' ? children(state) : children}
        </>
      )}
    </BrowserPressable>
  )
}

const pressedByEnterOnly = ['switch', 'radio', 'checkbox', 'tab', 'option']

function outsetsOf(hitSlop: NonNullable<PressableProps['hitSlop']>) {
  if (typeof hitSlop === 'number') return { top: -hitSlop, right: -hitSlop, bottom: -hitSlop, left: -hitSlop }
  const { top = 0, right = 0, bottom = 0, left = 0 } = hitSlop
  return { top: -top, right: -right, bottom: -bottom, left: -left }
}

const styles = StyleSheet.create({
  touchArea: { position: 'absolute' },
  disabled: { cursor: 'auto' },
})

// Styles of React Native can't tell the keyboard's focus from the finger's.
const focusRing = document.createElement('style')
focusRing.textContent = ':focus-visible { outline: 2px solid #E8BC70; outline-offset: 2px }'
document.head.append(focusRing)
