/** Fails with the reason for which the work was cancelled; phones give none. */
export function throwIfAborted(signal: AbortSignal | null | undefined) {
  if (signal?.aborted) throw signal.reason ?? new Error('command_cancelled')
}
