let isOnly: Promise<void> | null = null

// Held for good: a browser takes back the lock of a promise that nobody remembers.
const untilClosed = new Promise<void>(() => {})

/**
 * In a browser, resolves once no other page of it has the app open: two can't share the database. This one keeps the
 * app from then on, until it's closed.
 */
export function untilOnlyPage(): Promise<void> {
  isOnly ??= new Promise((resolve) => {
    // Browsers have locks only where they have the database too.
    if (!('locks' in navigator)) return resolve()
    void navigator.locks.request('garden', () => {
      resolve()
      return untilClosed
    })
  })
  return isOnly
}
