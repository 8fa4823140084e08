import { AppState } from 'react-native'

export type AppPhase = 'active' | 'inactive' | 'background'

/** Whether the user sees the app. `subscribe` gives the function that ends the subscription. */
export type AppStateSource = {
  current(): AppPhase
  subscribe(listener: (phase: AppPhase) => void): () => void
}

export const appState: AppStateSource = {
  current: () => phaseOf(AppState.currentState),
  subscribe(listener) {
    const subscription = AppState.addEventListener('change', (status) => listener(phaseOf(status)))
    return () => subscription.remove()
  },
}

function phaseOf(status: string): AppPhase {
  return status === 'inactive' || status === 'background' ? status : 'active'
}
