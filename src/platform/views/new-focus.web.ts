/*
 * Focuses the element that carries the returned `id` once `isNew` holds.
 */
import { useEffect, useId } from 'react'

export function useNewFocus(isNew: boolean): object {
  const id = useId()
  useEffect(() => {
    if (isNew) document.getElementById(id)?.focus()
  }, [id, isNew])
  return { id }
}
