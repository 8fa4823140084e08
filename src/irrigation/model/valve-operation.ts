// The app doesn't use this yet.

/**
 * Runs one valve operation at a time: while the lock is taken, a second one is refused with false. The lock
 * is the caller's.
 */
export async function runValveOperation(
  lock: { current: boolean },
  setBusy: (isBusy: boolean) => void,
  operation: () => Promise<unknown>,
): Promise<boolean> {
  if (lock.current) return false
  lock.current = true
  setBusy(true)
  try {
    await operation()
    return true
  } finally {
    lock.current = false
    setBusy(false)
  }
}
