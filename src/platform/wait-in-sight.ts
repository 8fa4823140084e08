import { appState } from './app-state'

/** For a pause within work that has to go on. It ends as soon as the app is hidden: Android runs no timers there. */
export function waitInSight(ms: number): Promise<void> {
  if (ms <= 0 || appState.current() === 'background') return Promise.resolve()
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer)
      unfollow()
      resolve()
    }
    const timer = setTimeout(end, ms)
    const unfollow = appState.subscribe((phase) => phase === 'background' && end())
  })
}
