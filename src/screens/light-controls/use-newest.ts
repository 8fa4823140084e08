import { useLayoutEffect, useRef } from 'react'

/**
 * For editors whose value lives with their owner: two edits may come before the first one has been drawn, and the second
 * must not undo it. Gives the newest value, and the function that hands the next one to the owner, who may take its time:
 * what was changed while the owner's value was being drawn stays the newest.
 */
export function useNewest<Value>(value: Value, onChange: (value: Value) => void) {
  const newest = useRef(value)
  const owner = useRef(onChange)
  const changes = useRef(0)
  const changesDrawn = changes.current
  useLayoutEffect(() => {
    if (changes.current === changesDrawn) newest.current = value
    owner.current = onChange
  })
  return {
    newest,
    change(next: Value) {
      changes.current++
      newest.current = next
      owner.current(next)
    },
  }
}
