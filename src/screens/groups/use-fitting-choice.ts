// The app doesn't use this yet.

import { useEffect, useEffectEvent } from 'react'

type Choice<Lighting> = {
  /** The members can show what is chosen. */
  isValid: boolean
  /** What is chosen, or else what the members begin with; null where they have nothing in common. */
  effective: Lighting | null
  onChange: (lighting: Lighting) => void
  onValidityChange: (isValid: boolean) => void
}

/** A choice that doesn't fit the members gives way to one that does, and the editor learns whether it can save. */
export function useFittingChoice<Lighting>(choice: Choice<Lighting>) {
  const { isValid, effective } = choice
  // Lighting is made anew with every drawing: only its content tells whether it has changed.
  const content = JSON.stringify(effective)
  const settle = useEffectEvent(() => {
    if (!isValid && effective) choice.onChange(effective)
    choice.onValidityChange(isValid)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: told anew with every other choice
  useEffect(() => settle(), [isValid, content])
}
