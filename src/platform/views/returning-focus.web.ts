/*
 * Remembers which element inside the page last took the focus, and focuses it again when
 * `isInFront` turns true.
 */
import { type FocusEvent, useEffect, useRef } from 'react'
import type { ViewProps } from 'react-native'

export function useReturningFocus(isInFront: boolean): Pick<ViewProps, 'onFocus'> {
  const last = useRef<HTMLElement>(null)
  useEffect(() => {
    // Without `preventScroll` the browser could scroll the page to that element.
    if (isInFront) last.current?.focus({ preventScroll: true })
  }, [isInFront])

  function onFocus({ currentTarget, target }: FocusEvent<HTMLElement>) {
    // Sheets tell of theirs too, and lie elsewhere.
    if (currentTarget.contains(target)) last.current = target
  }
  return { onFocus } as object
}
