// A brightness on its way to a light. What the light reports meanwhile is older than the user's wish.

export class BrightnessDraftGuard {
  #lastToken = 0
  #pending: { token: number; target: number; fallback: number } | null = null

  /** Takes percents, and gives the token of this change. An earlier one no longer counts. */
  begin(target: number, fallback: number): number {
    this.#lastToken += 1
    this.#pending = { token: this.#lastToken, target, fallback }
    return this.#lastToken
  }

  /** The brightness to show when the light reports one. */
  reconcileReported(reported: number): number {
    return this.#pending?.target ?? reported
  }

  /** The brightness to show from now on; null when a newer change is on its way. */
  confirm(token: number, value: number): number | null {
    return this.#end(token) && value
  }

  fail(token: number): number | null {
    return this.#end(token)?.fallback ?? null
  }

  #end(token: number) {
    const ended = this.#pending?.token === token ? this.#pending : null
    if (ended) this.#pending = null
    return ended
  }
}

/** The light keeps its colour or effect. One that is off gets its level first, so that it comes on at the right one. */
export async function submitBrightnessPreservingColor(
  isOn: boolean,
  brightness: number,
  operations: { setBrightness: (percent: number) => Promise<unknown>; setPowerOn: () => Promise<unknown> },
): Promise<void> {
  await operations.setBrightness(Math.round(brightness))
  if (!isOn) await operations.setPowerOn()
}
