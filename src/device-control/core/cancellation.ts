/** Fails with the reason for which the work was cancelled; phones give none. */
export function throwIfAborted(signal: AbortSignal | null | undefined, fallbackCode = 'command_cancelled') {
  if (signal?.aborted) throw signal.reason ?? new Error(fallbackCode)
}

/** Whether it failed for no other reason. */
export const isCancellation = (failure: unknown, { aborted, reason }: AbortSignal) =>
  aborted &&
  (reason === undefined
    ? failure instanceof Error && failure.message === 'command_cancelled'
    : failure === reason)
