import { useState } from 'react'
import { useStore } from 'zustand'
import { useErrorFeedback } from '../state/error-feedback'
import { createTurns, type Press, type Turns } from './in-turn'
import { useStillHere } from './still-here'

/** For a screen full of switches. */
export function useTurns<Mark extends Press>(): Turns<Mark> {
  const keepWatch = useStillHere()
  const reportError = useErrorFeedback()
  const [turns] = useState(() => createTurns<Mark>(keepWatch, reportError))
  return turns
}

/** What this button asks for; null once that is over. */
export const usePressed = <Mark extends Press>(turns: Turns<Mark>, key: string): Mark | null =>
  useStore(turns.store, ({ pressed }) => pressed.get(key) ?? null)
