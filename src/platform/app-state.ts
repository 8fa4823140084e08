import { AppState } from 'react-native'
import { createAppState } from './app-phase'

export type AppPhase = 'active' | 'inactive' | 'background'

/** Whether the user sees the app. `subscribe` gives the function that ends the subscription. */
export type AppStateSource = {
  current(): AppPhase
  subscribe(listener: (phase: AppPhase) => void): () => void
}

/** A question of the system doesn't count as leaving the app, if it is asked within `whileSystemAsks`. */
export const { appState, whileSystemAsks } = createAppState({
  current: () => phaseOf(AppState.currentState),
  subscribe(listener) {
    const subscription = AppState.addEventListener('change', (status) => listener(phaseOf(status)))
    return () => subscription.remove()
  },
})

function phaseOf(status: string): AppPhase {
  return status === 'inactive' || status === 'background' ? status : 'active'
}
