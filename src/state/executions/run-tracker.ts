// Starts runs, at most one under a key, and keeps those that didn't fully succeed, so that their outcome can be
// read once more. Everything is dropped when the account, the yard or the role changes.

import { can } from '../../device-control'
import { GardenError } from '../../domain'
import { wait } from '../../platform/wait'
import { type Readable, type WorkspaceAccount, workspaceKey } from '../active-workspace'

export type Run<Subject, Outcome> = {
  key: string
  /** Of what is run. */
  yardId: string
  subject: Subject
  send(): Promise<Sent<Outcome>>
}

type Sent<Outcome> = {
  outcome: Outcome
  readBack?: ReadBack<Outcome>
}

/** Null when nothing can be said of the run. */
type ReadBack<Outcome> = () => Promise<Outcome | null>

/** A run that didn't fully succeed. */
export type OpenRun<Subject, Outcome> = {
  key: string
  subject: Subject
  /** Counts the runs under the key. */
  version: number
  /** Null when the run failed before anything was known of it; `message` then says why. */
  outcome: Outcome | null
  message: string | null
  readBack?: ReadBack<Outcome>
}

type RunTrackerOptions<Outcome> = {
  account: Readable<WorkspaceAccount>
  /** Refuses a run while the one before it is under way. */
  busyCode: string
  isComplete(outcome: Outcome): boolean
  messageOf(failure: unknown): string
}

/** What is known under one account, yard and role. The maps and sets are by key. */
type Scope<Subject, Outcome> = {
  key: string
  yard: WorkspaceAccount['activeYard']
  versions: Map<string, number>
  running: Set<string>
  /** Replaced with every change. */
  openRuns: ReadonlyMap<string, OpenRun<Subject, Outcome>>
  refreshing: boolean
  /** How many runs the last refresh could tell nothing about. */
  refreshUnchanged: number
}

/** A light that answers late mostly does so soon. After that it's for the user to ask. */
const pausesMs = [5_000, 10_000, 30_000]

export class RunTracker<Subject, Outcome> {
  readonly #options: RunTrackerOptions<Outcome>
  #scope: Scope<Subject, Outcome>
  #isEnded = false
  #onChange = () => {}

  constructor(options: RunTrackerOptions<Outcome>) {
    this.#options = options
    this.#scope = emptyScope(options.account.getState())
  }

  get scope(): Readonly<Scope<Subject, Outcome>> {
    return this.#scope
  }

  /** Follows the account and reports every change. Gives the function that ends it. */
  start(onChange: () => void): () => void {
    const { account } = this.#options
    const follow = (state: WorkspaceAccount) => {
      if (workspaceKey(state) === this.#scope.key) return
      this.#scope = emptyScope(state)
      onChange()
    }
    this.#isEnded = false
    this.#onChange = onChange
    onChange()
    follow(account.getState())
    const unfollow = account.subscribe(follow)
    return () => {
      unfollow()
      this.#isEnded = true
      this.#onChange = () => {}
      this.#scope = emptyScope(account.getState())
    }
  }

  async run({ key, yardId, subject, send }: Run<Subject, Outcome>): Promise<Outcome> {
    const scope = this.#scope
    const { yard, versions, running } = scope
    if (this.#isEnded || yard?.id !== yardId || !can(yard.role, 'device.control')) {
      throw new GardenError('forbidden')
    }
    if (running.has(key)) throw new GardenError(this.#options.busyCode)

    const version = (versions.get(key) ?? 0) + 1
    const openRun = { key, subject, version, outcome: null, message: null }
    versions.set(key, version)
    running.add(key)
    scope.refreshUnchanged = 0
    this.#report(scope)
    try {
      const { outcome, readBack } = await send()
      const isComplete = this.#options.isComplete(outcome)
      this.#replace(scope, key, isComplete ? null : { ...openRun, outcome, readBack })
      void this.#follow(scope, key, version)
      return outcome
    } catch (failure) {
      this.#replace(scope, key, { ...openRun, message: this.#options.messageOf(failure) })
      throw failure
    } finally {
      running.delete(key)
      this.#report(scope)
    }
  }

  /** Asks once more how the open runs went. Never fails. */
  async refresh(): Promise<void> {
    const scope = this.#scope
    if (this.#isEnded || scope.refreshing) return
    scope.refreshing = true
    scope.refreshUnchanged = 0
    this.#report(scope)

    const news = await Promise.all([...scope.openRuns.values()].map((run) => this.#readAgain(scope, run)))
    scope.refreshing = false
    scope.refreshUnchanged = news.filter((isKnown) => !isKnown).length
    this.#report(scope)
  }

  async #follow(scope: Scope<Subject, Outcome>, key: string, version: number) {
    for (const pause of pausesMs) {
      if (!scope.openRuns.get(key)?.readBack) return
      await wait(pause)
      const run = scope.openRuns.get(key)
      if (this.#isEnded || scope !== this.#scope || run?.version !== version) return
      await this.#readAgain(scope, run)
    }
  }

  /** Whether anything could be learned, or nobody wants to know any more. */
  async #readAgain(scope: Scope<Subject, Outcome>, run: OpenRun<Subject, Outcome>): Promise<boolean> {
    const { key, version, readBack } = run
    if (!readBack || scope.running.has(key)) return false
    const outcome = await readBack().catch(() => null)
    if (scope !== this.#scope || scope.versions.get(key) !== version) return true
    if (!outcome) return false

    const openRuns = new Map(scope.openRuns)
    if (this.#options.isComplete(outcome)) openRuns.delete(key)
    else openRuns.set(key, { ...run, outcome, message: null })
    scope.openRuns = openRuns
    this.#report(scope)
    return true
  }

  /** The latest run stands last. */
  #replace(scope: Scope<Subject, Outcome>, key: string, run: OpenRun<Subject, Outcome> | null) {
    const openRuns = new Map(scope.openRuns)
    openRuns.delete(key)
    if (run) openRuns.set(key, run)
    scope.openRuns = openRuns
  }

  #report(scope: Scope<Subject, Outcome>) {
    if (scope === this.#scope) this.#onChange()
  }
}

const emptyScope = <Subject, Outcome>(account: WorkspaceAccount): Scope<Subject, Outcome> => ({
  key: workspaceKey(account),
  yard: account.activeYard,
  versions: new Map(),
  running: new Set(),
  openRuns: new Map(),
  refreshing: false,
  refreshUnchanged: 0,
})
