import { useState } from 'react'
import type { HeldPage } from './held-page'

export type * from './held-page'

export function useHeldPage(): HeldPage {
  const [page] = useState(() => {
    let isHeld = false
    const keep = (event: TouchEvent) => {
      if (isHeld) event.preventDefault()
    }
    return {
      // A browser asks only those who were listening before the finger came down.
      ref: (view: HTMLElement | null) => view?.addEventListener('touchmove', keep, { passive: false }),
      hold(value: boolean) {
        isHeld = value
      },
    }
  })
  return page as unknown as HeldPage
}
