// Controls that follow a finger by themselves, made reachable for those who don't use one.

import type { ViewProps } from 'react-native'

export type AdjustableOptions = {
  label: string
  minimum: number
  maximum: number
  now: number
  /** What is said in place of the bare number. */
  text: string
  disabled: boolean
  increaseLabel: string
  decreaseLabel: string
  /** Forward or back by so many steps, perhaps endlessly many. Some controls have a second axis, reached by keyboard. */
  onStep: (steps: number, axis: 'main' | 'second') => void
}

/** What makes a view a slider for screen readers and keyboards. */
export const adjustable = (options: AdjustableOptions): ViewProps => ({
  accessible: true,
  accessibilityRole: 'adjustable',
  accessibilityLabel: options.label,
  accessibilityState: { disabled: options.disabled },
  accessibilityValue: {
    min: Math.round(options.minimum),
    max: Math.round(options.maximum),
    now: Math.round(options.now),
    text: options.text,
  },
  accessibilityActions: [
    { name: 'increment', label: options.increaseLabel },
    { name: 'decrement', label: options.decreaseLabel },
  ],
  onAccessibilityAction: ({ nativeEvent }) => {
    if (!options.disabled) options.onStep(nativeEvent.actionName === 'increment' ? 1 : -1, 'main')
  },
})

export type PartButtonOptions = {
  role: 'button' | 'checkbox'
  label: string
  isSelected: boolean
  disabled: boolean
  onPress: () => void
}

/** What makes a part of a touched surface a button of its own for screen readers and keyboards. */
export const partButton = ({ role, label, isSelected, disabled, onPress }: PartButtonOptions): ViewProps => ({
  accessible: true,
  accessibilityRole: role,
  accessibilityLabel: label,
  accessibilityState: {
    disabled,
    ...(role === 'button' ? { selected: isSelected } : { checked: isSelected }),
  },
  // Android asks for the action, iOS reports the tap.
  accessibilityActions: [{ name: 'activate' }],
  onAccessibilityAction: () => {
    if (!disabled) onPress()
  },
  onAccessibilityTap: () => {
    if (!disabled) onPress()
  },
})

/** Lets the arrow keys of a browser move the choices of a radio group. Phones have actions on each choice for that. */
export const movedByKeys = (_onMove: (from: number, to: number) => void): ViewProps => ({})
