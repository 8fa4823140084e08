import { appState } from './app-state'

/**
 * Does it again after every pause, unless nobody sees the app; whoever comes back to it needn't wait for the next time.
 * Gives the function that ends it.
 */
export function repeatWhileSeen(pauseMs: number, act: () => void): () => void {
  const actIfSeen = () => {
    if (appState.current() === 'active') act()
  }
  const timer = setInterval(actIfSeen, pauseMs)
  const unfollow = appState.subscribe(actIfSeen)
  return () => {
    clearInterval(timer)
    unfollow()
  }
}
