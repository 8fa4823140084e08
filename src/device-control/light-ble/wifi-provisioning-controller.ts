// Follows a strip onto the home Wi-Fi, for the screen that asked for it. Whoever reaches the strip hands in how.

import { tx } from '../../i18n'
import {
  validateWifiNetworkCredentials,
  type WifiNetworkCredentials,
  type WifiProvisioningState,
  wifiProvisioningErrorMessage,
} from '../../light-protocol'
import { callListeners } from '../../platform/listeners'
import { wait } from '../../platform/wait'
import { failureText } from '../core'

/**
 * What the controller needs from the strip. A promise resolves with the strip's state after the
 * operation; a rejection ends up as `errorMessage`.
 */
export type WifiProvisioningRepository = {
  read(): Promise<WifiProvisioningState>
  configure(credentials: WifiNetworkCredentials): Promise<WifiProvisioningState>
  cancel(): Promise<WifiProvisioningState>
}

export type WifiProvisioningSnapshot = {
  /** What the strip said last. */
  state: WifiProvisioningState | null
  /**
   * The next successful read clears it, unless that read itself ends the attempt with an error.
   */
  errorMessage: string | null
  /** During the first read. */
  loading: boolean
  submitting: boolean
  /**
   * Later reads leave it true; a new submission or a successful cancellation resets it.
   */
  succeeded: boolean
  /** The strip's attempt to join that is being followed. */
  currentAttemptId: number | null
}

type WifiProvisioningListener = (snapshot: WifiProvisioningSnapshot) => void

/** A failure that knows where the strip stands. */
export class WifiProvisioningOperationError extends Error {
  override readonly name = 'WifiProvisioningOperationError'
  readonly state: WifiProvisioningState | null

  constructor(message: string, state: WifiProvisioningState | null = null) {
    super(message)
    this.state = state
  }
}

/** No operation fails: what goes wrong stands in the snapshot's `errorMessage`. */
export class WifiProvisioningController {
  readonly #repository: WifiProvisioningRepository
  readonly #pollIntervalMs: number
  readonly #delay: (ms: number) => Promise<void>
  readonly #listeners = new Set<WifiProvisioningListener>()
  /**
   * Replaced on every update and never changed in place, so a snapshot that someone kept stays as
   * it was.
   */
  #snapshot: WifiProvisioningSnapshot = {
    state: null,
    errorMessage: null,
    loading: false,
    submitting: false,
    succeeded: false,
    currentAttemptId: null,
  }
  /** Rises with everything that makes running reads pointless. */
  #generation = 0
  /**
   * Never goes back to false: a closed or disposed controller starts nothing new.
   */
  #isClosed = false
  /**
   * Set while credentials are on their way, so that `cancel()` and `close()` can wait for the
   * outcome.
   */
  #submission: Promise<void> | null = null

  constructor(repository: WifiProvisioningRepository, pollIntervalMs = 1000, delay = wait) {
    this.#repository = repository
    this.#pollIntervalMs = pollIntervalMs
    this.#delay = delay
  }

  get snapshot(): WifiProvisioningSnapshot {
    return this.#snapshot
  }

  /** The listener hears the present snapshot at once. */
  subscribe(listener: WifiProvisioningListener): () => void {
    this.#listeners.add(listener)
    callListeners([listener], this.#snapshot)
    return () => void this.#listeners.delete(listener)
  }

  /**
   * Reads the state once and starts following if an attempt already runs. When something newer
   * began meanwhile, the result is dropped, but `loading` is still reset; otherwise `submit()`
   * would go on returning early.
   */
  async initialize(): Promise<void> {
    if (this.#isClosed) return
    const generation = this.#generation
    this.#update({ loading: true, errorMessage: null })
    const news = await this.#repository.read().then((state) => this.#newsOf(state), newsOfFailure)
    if (this.#isClosed) return
    const isWanted = generation === this.#generation
    // Spreading `false` adds nothing, so an outdated read changes only `loading`.
    this.#update({ ...(isWanted && news), loading: false })
    if (isWanted) this.#follow()
  }

  async refresh(): Promise<void> {
    // During a submission a read could still show the state from before it.
    if (this.#isClosed || this.#snapshot.submitting) return
    await this.#readAgain()
  }

  async submit(credentials: WifiNetworkCredentials): Promise<void> {
    const { loading, submitting } = this.#snapshot
    // The flags are read and set without an await in between, so two calls in a row can't both get
    // through.
    if (this.#isClosed || loading || submitting) return
    const problem = validateWifiNetworkCredentials(credentials)
    if (problem !== null) {
      this.#update({ errorMessage: problem })
      return
    }

    // Outdates running reads and ends the polling of an earlier attempt.
    this.#generation += 1
    this.#update({ submitting: true, succeeded: false, currentAttemptId: null, errorMessage: null })
    const submission = this.#configure(credentials)
    // Stored before the await, so that a `cancel()` called meanwhile finds it.
    this.#submission = submission
    await submission
    // A listener may submit again as soon as it hears that `submitting` is false, before this line
    // runs. The newer submission must then keep its place and do the following itself.
    if (this.#submission !== submission) return
    this.#submission = null
    if (!this.#isClosed) this.#follow()
  }

  async cancel(): Promise<void> {
    // The strip gets the cancellation only after it has dealt with the credentials. By then
    // `submit()` may have begun to follow, and the new generation below stops that.
    await this.#submission
    if (this.#isClosed) return
    this.#generation += 1
    const generation = this.#generation
    const news = await this.#repository
      .cancel()
      .then(
        (state) => ({ state, currentAttemptId: null, succeeded: false, errorMessage: null }),
        newsOfFailure,
      )
    // If a submission or the closing came in between, the outcome of this cancellation is out of
    // date.
    if (generation === this.#generation) this.#update(news)
  }

  /** A network that the strip still tries is given up. */
  async close(): Promise<void> {
    if (this.#isClosed) return
    // Ends polling first, so no read is started while the submission is awaited.
    this.#end()
    await this.#submission
    // Looked at only after the submission, since its answer may be what brings the candidate.
    // Without one there is nothing to cancel, and a network already joined is kept.
    if (!this.#snapshot.state?.hasCandidate) return
    this.#update(await this.#repository.cancel().then((state) => ({ state }), newsOfFailure))
  }

  /** Leaves the strip alone. */
  dispose() {
    this.#end()
    this.#listeners.clear()
  }

  #end() {
    this.#isClosed = true
    // A read still under way finds its generation outdated and leaves the snapshot alone.
    this.#generation += 1
  }

  #update(news: News) {
    this.#snapshot = { ...this.#snapshot, ...news }
    callListeners(this.#listeners, this.#snapshot)
  }

  async #configure(credentials: WifiNetworkCredentials) {
    const news = await this.#repository
      .configure(credentials)
      .then((state) => {
        const { attemptId } = state
        // 0 means that the strip gave no number, and without one the attempt can't be told from
        // others. `judge` is spread last, so an attempt that is already over resets
        // `currentAttemptId` to null.
        if (attemptId !== 0) return { state, currentAttemptId: attemptId, ...judge(state, attemptId) }
        throw new WifiProvisioningOperationError(tx('light.wifi.missingAttemptId'), state)
      })
      .catch(newsOfFailure)
    // News and the end of `submitting` come in one update, so listeners never see an interval
    // without either.
    this.#update({ ...news, submitting: false })
  }

  /** Reads until the attempt has ended, a read fails or something newer begins. */
  async #follow() {
    // A new generation ends any earlier loop, so at most one keeps polling.
    this.#generation += 1
    const generation = this.#generation
    const isWanted = () => generation === this.#generation && this.#snapshot.currentAttemptId !== null
    while (isWanted()) {
      await this.#delay(this.#pollIntervalMs)
      // Checked again after the wait, because a cancellation or disposal may have fallen into it.
      // A failed read ends the loop but keeps `currentAttemptId`.
      if (!isWanted() || !(await this.#readAgain())) return
    }
  }

  /** Whether the strip answered. What comes too late is dropped. */
  async #readAgain(): Promise<boolean> {
    // Only remembered, not raised: a plain read doesn't outdate other reads.
    const generation = this.#generation
    let isAnswered = true
    const news = await this.#repository.read().then(
      (state) => this.#newsOf(state),
      (failure) => {
        isAnswered = false
        return newsOfFailure(failure)
      },
    )
    if (generation === this.#generation) this.#update(news)
    return isAnswered
  }

  /** An attempt that the strip had begun already is followed too. */
  #newsOf(state: WifiProvisioningState): News {
    const begunAttemptId = state.hasCandidate && state.attemptId !== 0 ? state.attemptId : null
    // The attempt being followed takes precedence. If that is 1 and the strip reports 6 with a
    // candidate, 1 is kept here, and `judge` then reports that it was superseded.
    const currentAttemptId = this.#snapshot.currentAttemptId ?? begunAttemptId
    return { state, errorMessage: null, currentAttemptId, ...judge(state, currentAttemptId) }
  }
}

type News = Partial<WifiProvisioningSnapshot>

/** How the attempt ended; nothing while it runs. */
function judge(state: WifiProvisioningState, attemptId: number | null): News {
  const { phase, hasCandidate, wifiConnected, lastError } = state
  if (attemptId === null) return {}
  // Comes before the other checks, so the success or error of a different attempt isn't taken for
  // this one's.
  if (state.attemptId !== attemptId) {
    return { errorMessage: tx('light.wifi.superseded'), currentAttemptId: null }
  }
  // The phase alone isn't enough: the candidate must be gone and the Wi-Fi connection up as well.
  if (phase === 'connected' && !hasCandidate && wifiConnected) {
    return { succeeded: true, currentAttemptId: null }
  }
  // With a candidate left, or no error reported yet, the attempt counts as running and polling
  // goes on.
  if (hasCandidate || lastError === 'none') return {}
  return { errorMessage: wifiProvisioningErrorMessage(state), currentAttemptId: null }
}

/**
 * Only a `WifiProvisioningOperationError` with a state replaces the one in the snapshot; after
 * other failures the last known state stands.
 */
const newsOfFailure = (failure: unknown): News => ({
  errorMessage: failureText(failure),
  ...(failure instanceof WifiProvisioningOperationError && failure.state && { state: failure.state }),
})
