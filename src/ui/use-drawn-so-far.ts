import { startTransition, useEffect, useState } from 'react'

/**
 * How many parts of a long page to draw: at once those that fill the screen, then one more whenever there is time, so that
 * neither the page nor a finger waits for what can't be seen yet.
 */
export function useDrawnSoFar(total: number, atOnce: number): number {
  const [count, setCount] = useState(atOnce)
  useEffect(() => {
    if (count < total) startTransition(() => setCount(count + 1))
  }, [count, total])
  return count
}
