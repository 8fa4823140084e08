import type { KeyboardEvent, MouseEvent } from 'react'
import type { ViewProps } from 'react-native'
import type { AdjustableOptions, PartButtonOptions } from './screen-reader-controls'

export type * from './screen-reader-controls'

const stepsByKey: Record<string, [steps: number, axis: 'main' | 'second']> = {
  ArrowRight: [1, 'main'],
  ArrowLeft: [-1, 'main'],
  ArrowUp: [1, 'second'],
  ArrowDown: [-1, 'second'],
  PageUp: [10, 'main'],
  PageDown: [-10, 'main'],
  End: [Number.POSITIVE_INFINITY, 'main'],
  Home: [Number.NEGATIVE_INFINITY, 'main'],
}

export function adjustable(options: AdjustableOptions): ViewProps {
  const props = {
    role: 'slider',
    tabIndex: options.disabled ? -1 : 0,
    'aria-label': options.label,
    'aria-disabled': options.disabled,
    'aria-valuemin': options.minimum,
    'aria-valuemax': options.maximum,
    'aria-valuenow': options.now,
    'aria-valuetext': options.text,
    onKeyDown(event: KeyboardEvent) {
      const step = stepsByKey[event.key]
      if (!step || options.disabled) return
      event.preventDefault()
      options.onStep(...step)
    },
  }
  return props as ViewProps
}

export function partButton({ role, label, isSelected, disabled, onPress }: PartButtonOptions): ViewProps {
  const props = {
    role,
    tabIndex: disabled ? -1 : 0,
    'aria-label': label,
    'aria-disabled': disabled,
    [role === 'button' ? 'aria-pressed' : 'aria-checked']: isSelected,
    onKeyDown(event: KeyboardEvent) {
      if (disabled || event.repeat || (event.key !== 'Enter' && event.key !== ' ')) return
      event.preventDefault()
      onPress()
    },
    // Fingers and mice press the surface itself; a click without them comes from a screen reader.
    onClick(event: MouseEvent) {
      if (!disabled && event.detail === 0) onPress()
    },
  }
  return props as ViewProps
}

export function movedByKeys(onMove: (from: number, to: number) => void): ViewProps {
  const props = {
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
      const choices = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=radio]')]
      const from = choices.indexOf(event.target as HTMLElement)
      const neighbor = step && choices[from + step]
      if (from < 0 || !neighbor) return
      event.preventDefault()
      onMove(from, from + step)
      neighbor.focus()
    },
  }
  return props as ViewProps
}
