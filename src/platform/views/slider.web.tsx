import { type CSSProperties, useEffect, useRef } from 'react'
import type { SliderProps } from './slider'

export type * from './slider'

export function Slider({
  label,
  value,
  valueText,
  minimumValue,
  maximumValue,
  step,
  onValueChange,
  onSlidingComplete,
  disabled,
  colors,
}: SliderProps) {
  const input = useRef<HTMLInputElement>(null)
  // React's own "change" is every movement; the browser's comes once the user has let go.
  useEffect(() => {
    const ended = new AbortController()
    const report = () => input.current && onSlidingComplete?.(input.current.valueAsNumber)
    if (!disabled) input.current?.addEventListener('change', report, ended)
    return () => ended.abort()
  }, [disabled, onSlidingComplete])

  const look = {
    '--filled-share': (value - minimumValue) / (maximumValue - minimumValue),
    '--filled': colors.filled,
    '--rest': colors.rest,
    '--thumb': colors.thumb,
  } as CSSProperties

  return (
    <>
      <style href="app-slider" precedence="medium">
        {styles}
      </style>
      <input
        ref={input}
        type="range"
        // The attribute `disabled` would take the keyboard's focus from it.
        aria-disabled={disabled}
        tabIndex={disabled ? -1 : 0}
        className="app-slider"
        aria-label={label}
        aria-valuetext={valueText}
        value={value}
        min={minimumValue}
        max={maximumValue}
        step={step}
        style={look}
        onChange={(event) => {
          if (!disabled) onValueChange(event.target.valueAsNumber)
        }}
      />
    </>
  )
}

// The thumb's middle travels from 11px after the track's start to 11px before its end.
const styles = `
  .app-slider { width: 100%; height: 40px; margin: 0; appearance: none; background: none; border-radius: 8px;
    cursor: pointer; touch-action: pan-y; --end: calc(11px + (100% - 22px) * var(--filled-share));
    --track: linear-gradient(to right, var(--filled) var(--end), var(--rest) var(--end)) }
  .app-slider::-webkit-slider-runnable-track { height: 4px; border-radius: 2px; background: var(--track) }
  .app-slider::-moz-range-track { height: 4px; border-radius: 2px; background: var(--track) }
  .app-slider::-webkit-slider-thumb { width: 22px; height: 22px; margin-top: -9px; border: 0; border-radius: 50%;
    appearance: none; background: var(--thumb) }
  .app-slider::-moz-range-thumb { width: 22px; height: 22px; border: 0; border-radius: 50%; background: var(--thumb) }
`
