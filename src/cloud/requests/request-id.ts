// The backend runs a write once for each request id, so a repeated attempt must carry the id of the first.

import { randomUuid } from '../../platform/random'

/** A version-4 UUID in lower case. */
export const createRequestId = (): string => randomUuid()

export type IdempotentRequestTracker = {
  /** `fingerprint` tells one write from another: its scope, the operation's name and the whole input. */
  requestIdFor(fingerprint: string): string
  /** Call it once the write has succeeded, and leave the id in place after a failure. */
  clear(): void
}

export function createIdempotentRequestTracker(
  generate: () => string = createRequestId,
): IdempotentRequestTracker {
  let latest: { fingerprint: string; requestId: string } | null = null
  return {
    requestIdFor(fingerprint) {
      if (latest?.fingerprint !== fingerprint) latest = { fingerprint, requestId: generate() }
      return latest.requestId
    },
    clear() {
      latest = null
    },
  }
}
