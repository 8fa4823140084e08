import { AppState } from 'react-native'
import { createAppState } from './app-phase'

export type AppPhase = 'active' | 'inactive' | 'background'

/** Whether the user sees the app. `subscribe` gives the function that ends the subscription. */
export type AppStateSource = {
  current(): AppPhase
  subscribe(listener: (phase: AppPhase) => void): () => void
}

/**
 * Neither a question of the system counts as leaving the app nor a photo, if it is asked within `whileSystemAsks` or picked
 * within `whilePickingPhoto`. `appInSight` is for what others wait for meanwhile: there a photo counts.
 */
export const { appState, appInSight, whileSystemAsks, whilePickingPhoto } = createAppState({
  current: () => phaseOf(AppState.currentState),
  subscribe(listener) {
    const subscription = AppState.addEventListener('change', (status) => listener(phaseOf(status)))
    return () => subscription.remove()
  },
})

function phaseOf(status: string): AppPhase {
  return status === 'inactive' || status === 'background' ? status : 'active'
}
