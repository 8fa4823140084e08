/*
 * Passes the focus on when the control that had it leaves the page. `onFocus` notes the control
 * and its place, and a layout effect after each drawing checks whether it is still there.
 */
import { type FocusEvent, useLayoutEffect, useRef } from 'react'
import type { ViewProps } from 'react-native'

export function useKeptFocus(): Pick<ViewProps, 'onFocus'> {
  const last = useRef<{ view: HTMLElement; control: HTMLElement; place: number }>(null)

  useLayoutEffect(() => {
    if (!last.current || last.current.control.isConnected) return
    const { view, control, place } = last.current
    last.current = null
    // Something else has the focus already and keeps it.
    if (document.activeElement !== document.body) return
    const controls = controlsOf(view)
    const isAlike = ({ ariaLabel }: HTMLElement) => ariaLabel !== null && ariaLabel === control.ariaLabel
    // The same label wins, then the place: if the last of three goes, place 2 becomes 1.
    const next = controls.find(isAlike) ?? controls[Math.min(place, controls.length - 1)]
    next?.focus({ preventScroll: true })
  })

  function onFocus({ currentTarget: view, target: control }: FocusEvent<HTMLElement>) {
    // Sheets tell of theirs too, and lie elsewhere.
    if (view.contains(control)) last.current = { view, control, place: controlsOf(view).indexOf(control) }
  }
  return { onFocus } as object
}

/** Those that aren't disabled. */
const controlsOf = (view: HTMLElement) => [...view.querySelectorAll<HTMLElement>('[tabindex="0"]')]
