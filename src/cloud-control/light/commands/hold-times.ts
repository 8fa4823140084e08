// How long a command to a light holds up the next one while nobody knows what became of it.

/** Strips act within seconds. One that is slower gets the next command as well, and ends with that. */
export const acceptedForMs = 10_000

/** Without an answer from the cloud: a light that has heard of the command at all has obeyed by then. */
export const unansweredForMs = 4_000

/** By the key under which the command is journalled. */
export class HoldTimes {
  readonly #now: () => number
  readonly #beganAt = new Map<string, number>()

  constructor(now: () => number) {
    this.#now = now
  }

  /** Gives the time to store with the command, in epoch milliseconds. */
  begin(key: string): number {
    const now = this.#now()
    this.#beganAt.set(key, now)
    return now
  }

  end(key: string): void {
    this.#beganAt.delete(key)
  }

  /** 0 once the command is given up. One that was stored without a time counts from when this process first saw it. */
  leftMs(key: string, { isAccepted, storedAt }: { isAccepted: boolean; storedAt?: number }): number {
    const now = this.#now()
    // The user may have set the clock back.
    const beganAt = Math.min(this.#beganAt.get(key) ?? storedAt ?? now, now)
    this.#beganAt.set(key, beganAt)
    return Math.max(0, beganAt + (isAccepted ? acceptedForMs : unansweredForMs) - now)
  }
}
