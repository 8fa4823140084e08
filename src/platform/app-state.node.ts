import type { AppPhase, AppStateSource } from './app-state'
import { callListeners } from './listeners'

export type * from './app-state'

const listeners = new Set<(phase: AppPhase) => void>()
let current: AppPhase = 'active'

/** Tests choose the phase with `change`. */
export const appState = {
  current: () => current,
  subscribe(listener) {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  change(phase: AppPhase) {
    current = phase
    callListeners(listeners, phase)
  },
} satisfies AppStateSource & { change(phase: AppPhase): void }

export const appInSight: AppStateSource = appState

export const whileSystemAsks = <Answer>(ask: () => Promise<Answer>): Promise<Answer> => ask()
export const whilePickingPhoto = whileSystemAsks
