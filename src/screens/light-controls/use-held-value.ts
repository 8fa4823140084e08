import { startTransition, useState } from 'react'

/**
 * What a finger chooses is shown at once, whatever its owner has to draw anew. Once the finger has gone, the owner's value
 * counts again, as soon as it's drawn.
 */
export function useHeldValue<Value>(value: Value) {
  const [held, setHeld] = useState<{ value: Value } | null>(null)
  return {
    shown: held ? held.value : value,
    hold: (next: Value) => setHeld({ value: next }),
    release: () => startTransition(() => setHeld(null)),
  }
}
