import { Pressable as BrowserPressable, StyleSheet } from 'react-native'
import type { PressableProps } from './pressable'

export type * from './pressable'

// Browsers find the control nearest to a finger by themselves, so `hitSlop` has nothing to do here.
export function Pressable({ disabled, hitSlop, style, ...props }: PressableProps) {
  const { 'aria-disabled': isRefusing, accessibilityHint: hint, ...rest } = props
  const browserProps = {
    // With the attribute `disabled` a button would lose the keyboard's focus as soon as its work begins.
    ref: (control: HTMLElement | null) => {
      if (!control) return
      control.ariaDisabled = disabled || isRefusing ? 'true' : null
      if (hint) control.setAttribute('aria-description', hint)
      else control.removeAttribute('aria-description')
    },
    dataSet: { pressable: '' },
    onKeyDown: pressBySpaceBar,
    // What phones call a selected button is a pressed one here.
    ...(props.role === 'button' && { 'aria-selected': undefined, 'aria-pressed': props['aria-selected'] }),
  }

  return (
    <BrowserPressable
      {...rest}
      {...(browserProps as object)}
      tabIndex={disabled || props.focusable === false || props.accessible === false ? -1 : 0}
      {...(disabled && withoutPress)}
      style={(state) => [
        typeof style === 'function' ? style(disabled ? { ...state, pressed: false } : state) : style,
        disabled && styles.disabled,
      ]}
    />
  )
}

const withoutPress = { onPress: null, onLongPress: null, onPressIn: null, onPressOut: null }

/** It presses buttons already, and links only by Enter. */
function pressBySpaceBar(event: KeyboardEvent) {
  const control = event.currentTarget as HTMLElement
  if (event.key !== ' ' || event.target !== control || ['button', 'link'].includes(control.role ?? '')) return
  event.preventDefault()
  if (!event.repeat) control.click()
}

const styles = StyleSheet.create({ disabled: { cursor: 'auto' } })

// What React Native's styles can't say: a ring for the keyboard's focus only, clear of the tab bar and never around a page's
// title, icons that keep their size, three dots where a field is too short for its hint, and what can be pressed a little
// brighter under the mouse, with texts that it doesn't mark.
const pageStyles = document.createElement('style')
pageStyles.textContent = `
  :where(:focus-visible) { outline: 2px solid #E8BC70; outline-offset: 2px; border-radius: 16px; scroll-margin: 12px 12px 96px }
  :where(h1) { outline: 0 }
  :where(svg) { flex-shrink: 0 }
  :placeholder-shown { text-overflow: ellipsis }
  [data-pressable] { -webkit-user-select: none; user-select: none; transition: filter 140ms }
  [data-pressable] button { cursor: inherit }
  @media (hover: hover) {
    [data-pressable]:hover:not([aria-disabled=true], :has([data-pressable]:hover)) { filter: brightness(1.2) }
  }`
document.head.append(pageStyles)
