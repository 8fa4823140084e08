/** Calls the listeners in order. One that fails keeps neither the others nor the caller from going on. */
export function callListeners<Args extends unknown[]>(
  listeners: Iterable<(...args: Args) => void>,
  ...args: Args
) {
  for (const listener of [...listeners]) {
    try {
      listener(...args)
    } catch (error) {
      console.error('listener_failed', error)
    }
  }
}
