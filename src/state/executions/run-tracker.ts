// Starts runs, at most one under a key, and keeps those that are open, whatever they switch: scenes, groups of strips or
// of lamps. A run is open until all its devices have done what was asked. One that was turned down never began, and what is
// open from before it stays. One that got lost on its way to the cloud stays as not carried out until there's another one.
// Everything is dropped when the account, the yard or the role changes.

import { CorvaneError, isRefused, isUnsent } from '../../cloud'
import { can } from '../../device-control'
import { type CloudRunItemStatus, GardenError, summarizeLightGroupRun } from '../../domain'
import { createAsking } from '../../platform/ask-again'
import { wait, within } from '../../platform/wait'
import { type Readable, type WorkspaceAccount, workspaceKey } from '../active-workspace'

/** How far each device has got. */
export type RunOutcome = { items: readonly { status: CloudRunItemStatus }[] }

export type Run<Subject, Outcome extends RunOutcome> = {
  key: string
  /** Of what is run. */
  yardId: string
  subject: Subject
  /** From the one before it, which nobody minds any more. */
  takesOver?: boolean
  send(): Promise<Outcome>
  /** How this very run stands by now; null when the cloud knows nothing of it. Fails when nobody can tell. */
  ask(): Promise<Outcome | null>
  /** How far the device is by what it has told itself since; null when it's gone, so nothing is left to do. */
  statusOf(item: Outcome['items'][number]): CloudRunItemStatus | null
  /** Whether somebody has deleted what was run: it can't be run again. */
  isDeleted(): boolean
}

export type OpenRun<Subject, Outcome extends RunOutcome> = Pick<
  Run<Subject, Outcome>,
  'key' | 'subject' | 'ask' | 'statusOf' | 'isDeleted'
> & {
  /** Counts the runs under the key. */
  version: number
  /** Null when the run's answer got lost; `message` then tells of that. */
  outcome: Outcome | null
  message: string | null
  /** The cloud has never heard of it. */
  isUnknown: boolean
}

type RunTrackerOptions<Outcome extends RunOutcome> = {
  account: Readable<WorkspaceAccount>
  deviceOf(item: Outcome['items'][number]): string
  /** Refuses a run while the one before it is under way. */
  busyCode: string
  messageOf(failure: unknown): string
}

/** What is known under one account, yard and role. The maps and sets are by key. */
type Scope<Subject, Outcome extends RunOutcome> = {
  key: string
  yard: WorkspaceAccount['activeYard']
  versions: Map<string, number>
  running: Set<string>
  /** Replaced with every change. */
  openRuns: ReadonlyMap<string, OpenRun<Subject, Outcome>>
  /** Whether all that was open is done; else some of it is only gone. */
  isConfirmed: boolean
  refreshing: boolean
  /** How many runs the last refresh could tell nothing about. */
  refreshUnchanged: number
}

/** So long somebody who has seen a run fail is kept waiting for what the cloud knows of it. */
const lostAnswerLimitMs = 3_000
const lostAnswerPauseMs = 1_000

export class RunTracker<Subject, Outcome extends RunOutcome> {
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
    const asking = createAsking(() => this.#askAgain())
    const tell = () => {
      if ([...this.#scope.openRuns.values()].some(isUntold)) asking.begin()
      else asking.end()
      onChange()
    }
    const follow = (state: WorkspaceAccount) => {
      if (workspaceKey(state) === this.#scope.key) return
      this.#scope = emptyScope(state)
      tell()
    }
    this.#isEnded = false
    this.#onChange = tell
    tell()
    follow(account.getState())
    const unfollow = account.subscribe(follow)
    return () => {
      unfollow()
      asking.end()
      this.#isEnded = true
      this.#onChange = () => {}
      this.#scope = emptyScope(account.getState())
    }
  }

  async run({ send, yardId, takesOver = false, ...run }: Run<Subject, Outcome>): Promise<Outcome> {
    const { key } = run
    const scope = this.#scope
    const { yard, versions, running } = scope
    if (this.#isEnded || yard?.id !== yardId || !can(yard.role, 'device.control')) {
      throw new GardenError('forbidden')
    }
    if (running.has(key) && !takesOver) throw new GardenError(this.#options.busyCode)

    const version = (versions.get(key) ?? 0) + 1
    const isLatest = () => versions.get(key) === version
    const openRun = { ...run, version, outcome: null, message: null, isUnknown: false }
    versions.set(key, version)
    running.add(key)
    scope.isConfirmed ||= scope.openRuns.size === 0
    scope.refreshUnchanged = 0
    this.#report(scope)
    try {
      const outcome = await send().catch(async (failure) => {
        if (isTurnedDown(failure)) throw failure
        const known = await within(lostAnswerLimitMs, askTwice(run), () => failure).catch(() => undefined)
        if (known) return known
        if (!isLatest()) throw failure
        const isUnknown = known === null
        const message = isUnknown ? null : this.#options.messageOf(failure)
        this.#drop(scope, key)
        this.#keep(scope, { ...openRun, message, isUnknown })
        throw failure
      })
      if (!isLatest()) return outcome
      this.#drop(scope, key)
      this.#outdate(scope, outcome)
      this.#keep(scope, { ...openRun, outcome })
      return outcome
    } finally {
      if (isLatest()) running.delete(key)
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

    const news = await this.#askAgain()
    scope.refreshing = false
    scope.refreshUnchanged = news.filter((isKnown) => !isKnown).length
    this.#report(scope)
  }

  /** The same without a word. Tells of each open run whether anything could be learned. */
  #askAgain(): Promise<boolean[]> {
    const scope = this.#scope
    return Promise.all([...scope.openRuns.values()].map((run) => this.#readAgain(scope, run)))
  }

  /** To be called whenever devices may have told something. */
  heed() {
    const scope = this.#scope
    for (const run of scope.openRuns.values()) {
      const isNews = run.outcome
        ? run.outcome.items.some((item) => newStatus(scope, run, item) !== item.status)
        : run.isDeleted()
      if (!isNews) continue
      if (run.outcome) this.#keep(scope, run)
      else {
        scope.isConfirmed = false
        this.#drop(scope, run.key)
      }
      this.#report(scope)
    }
  }

  /** Whether anything could be learned, or nobody wants to know any more. */
  async #readAgain(scope: Scope<Subject, Outcome>, run: OpenRun<Subject, Outcome>): Promise<boolean> {
    const { key, version } = run
    if (scope.running.has(key)) return false
    const outcome = await run.ask().catch(() => undefined)
    const isOver = scope.running.has(key) || scope.openRuns.get(key)?.version !== version
    if (scope !== this.#scope || isOver) return true
    // What the cloud has told of before, it has only forgotten.
    if (outcome === undefined || (outcome === null && run.outcome)) return false

    this.#keep(scope, { ...run, outcome, message: null, isUnknown: outcome === null })
    this.#report(scope)
    return true
  }

  /** For as long as it's open. */
  #keep(scope: Scope<Subject, Outcome>, run: OpenRun<Subject, Outcome>) {
    const outcome = run.outcome && withStatuses(run.outcome, (item) => newStatus(scope, run, item))
    if (outcome && summarizeLightGroupRun(outcome) === 'succeeded') return this.#drop(scope, run.key)
    scope.openRuns = new Map(scope.openRuns).set(run.key, { ...run, outcome })
  }

  /** For a device that has obeyed a later run, what it missed before no longer matters. */
  #outdate(scope: Scope<Subject, Outcome>, { items }: Outcome) {
    const { deviceOf } = this.#options
    const obedient = new Set(items.filter(({ status }) => status === 'executed').map(deviceOf))
    for (const run of scope.openRuns.values()) {
      const outcome =
        run.outcome &&
        withStatuses(run.outcome, (item) => (obedient.has(deviceOf(item)) ? 'executed' : item.status))
      this.#keep(scope, { ...run, outcome })
    }
  }

  #drop(scope: Scope<Subject, Outcome>, key: string) {
    const openRuns = new Map(scope.openRuns)
    openRuns.delete(key)
    scope.openRuns = openRuns
  }

  #report(scope: Scope<Subject, Outcome>) {
    if (scope === this.#scope) this.#onChange()
  }
}

/** The answer got lost, or devices are still under way. */
const isUntold = ({ outcome, isUnknown }: { outcome: RunOutcome | null; isUnknown: boolean }) =>
  outcome === null ? !isUnknown : summarizeLightGroupRun(outcome) === 'pending'

/** The app refuses with errors of its own, before anything is sent. */
const isTurnedDown = (failure: unknown) =>
  !(failure instanceof CorvaneError) || isRefused(failure) || failure.code === 'conflict' || isUnsent(failure)

/** Undefined when nobody can tell. What has swallowed an answer may be over in a moment. */
async function askTwice<Outcome>({ ask }: { ask(): Promise<Outcome | null> }) {
  const first = await ask().catch(() => undefined)
  if (first !== undefined) return first
  await wait(lostAnswerPauseMs)
  return ask()
}

/** What is done stays done. */
function newStatus<Subject, Outcome extends RunOutcome>(
  scope: Scope<Subject, Outcome>,
  { statusOf }: OpenRun<Subject, Outcome>,
  item: Outcome['items'][number],
): CloudRunItemStatus {
  const status = item.status === 'executed' ? item.status : statusOf(item)
  if (status === null) scope.isConfirmed = false
  return status ?? 'executed'
}

const withStatuses = <Outcome extends RunOutcome>(
  outcome: Outcome,
  statusOf: (item: Outcome['items'][number]) => CloudRunItemStatus,
): Outcome => ({
  ...outcome,
  items: outcome.items.map((item) => ({ ...item, status: statusOf(item) })),
})

const emptyScope = <Subject, Outcome extends RunOutcome>(
  account: WorkspaceAccount,
): Scope<Subject, Outcome> => ({
  key: workspaceKey(account),
  yard: account.activeYard,
  versions: new Map(),
  running: new Set(),
  openRuns: new Map(),
  isConfirmed: true,
  refreshing: false,
  refreshUnchanged: 0,
})
