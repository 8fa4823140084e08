// For tests: what outlives the app, as the app reaches it. Something may happen at any of its calls: one fails, or the app
// ends and no later one arrives.

export function outsideWorld() {
  let callsLeft = Number.POSITIVE_INFINITY
  let happen = () => {}
  let hasEnded = false
  let end = () => {}
  const ended = new Promise<void>((resolve) => {
    end = resolve
  })

  function call<Result>(work: () => Result): Result | Promise<never> {
    callsLeft -= 1
    if (callsLeft === 0) happen()
    return hasEnded ? new Promise(() => {}) : work()
  }

  /** The same storage, client or folder, with all that belongs to it. */
  const through = <Outside extends object>(outside: Outside): Outside =>
    new Proxy(outside, {
      get(target, name) {
        const value: unknown = Reflect.get(target, name)
        if (typeof value === 'function') return (...args: unknown[]) => call(() => value.apply(target, args))
        return typeof value === 'object' && value !== null ? through(value) : value
      },
    })

  return {
    through,
    /** Settles when the app is no more. */
    ended,
    endApp() {
      hasEnded = true
      end()
    },
    onCall(number: number, what: () => void) {
      callsLeft = number
      happen = what
    },
    /** From now on nothing happens any more. */
    wasCalled() {
      happen = () => {}
      return callsLeft <= 0
    },
  }
}
