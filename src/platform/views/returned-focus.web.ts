import { useEffect, useInsertionEffect, useRef } from 'react'

export function useReturnedFocus(isOpen: boolean): void {
  const before = useRef<Element>(null)
  // By the time of any other effect the field has it.
  useInsertionEffect(() => {
    if (isOpen) before.current = document.activeElement
  }, [isOpen])
  useEffect(() => {
    if (!isOpen) return
    return () => {
      if (document.activeElement === document.body && before.current instanceof HTMLElement)
        before.current.focus()
    }
  }, [isOpen])
}
