import { appState } from './app-state'

/** Does it again after every pause, unless nobody sees the app. Gives the function that ends it. */
export function repeatWhileSeen(pauseMs: number, act: () => void): () => void {
  const timer = setInterval(() => {
    if (appState.current() === 'active') act()
  }, pauseMs)
  return () => clearInterval(timer)
}
