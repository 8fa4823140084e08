// Which effect a light is shown to play, while commands and reports overtake one another.

/** A built-in scene, a daily preset, or neither: then the light was set by hand. */
export type LightEffectSelection = { sceneId: number | null; dailyPresetId: string | null }

export const noEffect: LightEffectSelection = { sceneId: null, dailyPresetId: null }

export class LightEffectSelectionGuard {
  /** What to show now. */
  selection: LightEffectSelection
  /** What the light is known to play. */
  #confirmed: LightEffectSelection
  #sequence = 0
  #pending: { token: number; target: LightEffectSelection } | null = null

  constructor(initial: LightEffectSelection) {
    this.selection = initial
    this.#confirmed = initial
  }

  get applying(): boolean {
    return this.#pending !== null
  }

  get currentToken(): number {
    return this.#sequence
  }

  /** Gives the token of this choice. Every earlier one is overtaken. */
  begin(target: LightEffectSelection): number {
    this.#sequence += 1
    this.#pending = { token: this.#sequence, target }
    this.selection = target
    return this.#sequence
  }

  isCurrent(token: number): boolean {
    return token === this.#sequence
  }

  /** A light knows no daily presets: only a scene ends one. Reports that come before a choice is settled don't count. */
  reportScene(sceneId: number | null): LightEffectSelection {
    if (!this.#pending) {
      this.#settle({ sceneId, dailyPresetId: sceneId === null ? this.selection.dailyPresetId : null })
    }
    return this.selection
  }

  /** The light plays this now, whatever else is on its way to it. */
  learn(selection: LightEffectSelection): LightEffectSelection {
    if (this.#pending) this.#confirmed = selection
    else this.#settle(selection)
    return this.selection
  }

  /** Null when the token was overtaken, as with `fail`. */
  confirm(token: number): LightEffectSelection | null {
    return this.#pending?.token === token ? this.#settle(this.#pending.target) : null
  }

  fail(token: number): LightEffectSelection | null {
    return this.#pending?.token === token ? this.#settle(this.#confirmed) : null
  }

  /** Overtakes whatever is on its way. */
  reset(selection: LightEffectSelection): void {
    this.#sequence += 1
    this.#settle(selection)
  }

  #settle(selection: LightEffectSelection): LightEffectSelection {
    this.#pending = null
    this.#confirmed = selection
    this.selection = selection
    return selection
  }
}
