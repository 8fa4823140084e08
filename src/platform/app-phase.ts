import type { AppPhase, AppStateSource } from './app-state'
import { callListeners } from './listeners'

/** Android answers a question before it hands the screen back. */
const returnMs = 1_000

/**
 * The system covers the app to ask its user something, or to let them pick a photo, and calls that the background. The
 * user hasn't left, so the phase stays as it was until the question is answered. But a phone may be put away with its camera
 * open, and nothing tells of that.
 */
export function createAppState(system: AppStateSource) {
  const { appState: appInSight, whileAway: whileSystemAsks } = followPhase(system)
  const { appState, whileAway: whilePickingPhoto } = followPhase(appInSight)
  return { appState, appInSight, whileSystemAsks, whilePickingPhoto }
}

function followPhase(system: AppStateSource) {
  const listeners = new Set<(phase: AppPhase) => void>()
  let openQuestions = 0
  let phase = system.current()

  const current = () => (openQuestions > 0 ? phase : system.current())
  function follow() {
    const next = current()
    if (next === phase) return
    phase = next
    callListeners(listeners, phase)
  }
  system.subscribe(follow)

  const appState: AppStateSource = {
    current,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }

  async function whileAway<Answer>(ask: () => Promise<Answer>): Promise<Answer> {
    follow()
    openQuestions++
    try {
      return await ask()
    } finally {
      setTimeout(() => {
        openQuestions--
        follow()
      }, returnMs)
    }
  }

  return { appState, whileAway }
}
