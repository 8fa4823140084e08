import type { AppPhase, AppStateSource } from './app-state'

export type * from './app-state'

/** An app whose phase tests choose. */
export function createAppState(phase: AppPhase = 'active') {
  const listeners = new Set<(phase: AppPhase) => void>()
  let current = phase
  return {
    current: () => current,
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    change(next: AppPhase) {
      current = next
      for (const listener of [...listeners]) listener(next)
    },
  } satisfies AppStateSource & { change(next: AppPhase): void }
}

export const appState = createAppState()
