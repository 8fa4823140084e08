import { useLayoutEffect, useRef } from 'react'

/**
 * For editors whose value lives with their owner: two edits may come before the first one has been drawn, and the second
 * must not undo it. Gives the newest value, and the function that hands the next one to the owner.
 */
export function useNewest<Value>(value: Value, onChange: (value: Value) => void) {
  const newest = useRef(value)
  const owner = useRef(onChange)
  useLayoutEffect(() => {
    newest.current = value
    owner.current = onChange
  })
  return {
    newest,
    change(next: Value) {
      newest.current = next
      owner.current(next)
    },
  }
}
