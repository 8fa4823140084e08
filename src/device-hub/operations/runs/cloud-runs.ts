// One request with which the cloud switches all strips of a group or a scene. Each of them has an end of its own.

import {
  CorvaneError,
  isRevisionConflict,
  isShutOut,
  isUnsent,
  receiptCodeOf,
  refusedMeanwhile,
} from '../../../cloud'
import { acceptedForMs, unansweredForMs } from '../../../cloud-control'
import type { CommandReceipt, ScopeCheck } from '../../../device-control'
import { type CloudRunItemStatus, summarizeLightGroupRun } from '../../../domain'
import { within } from '../../../platform/wait'
import type { HubContext, YardVisit } from '../../hub-context'
import { isOutdatedWish, outdatedWish, type Wish } from '../../wishes'
import { renewSession } from '../listening'

const pollIntervalMs = 750
const answerLimitMs = 10_000
/** Whoever has pressed hears by then what is known. */
const followingMs = 15_000
/** What a strip shows is read by then, whether it has obeyed or not. */
const patienceMs = 8_000

type RunItem = {
  deviceId: string
  status: CloudRunItemStatus
  errorCode: string | null
  requestId?: string
}

export type Run = { items: readonly RunItem[] }

export type CloudRun<Answer> = {
  /** `assertWanted` is to be asked last before anything leaves. */
  start(assertWanted: ScopeCheck): Promise<Answer>
  /** Null when the cloud has no news. */
  readStatus(): Promise<Answer | null>
}

/** It begins with the first strip that asks for it, unless one of them doesn't want it any more. */
export function shareRun<Answer extends Run>(
  hub: HubContext,
  visit: YardVisit,
  { start, readStatus }: CloudRun<Answer>,
  areAllWilling: () => boolean,
) {
  const { now, wait } = hub
  let starting: Promise<boolean> | null = null
  let startedAt = 0
  /** As it was told last. */
  let run: Answer | null = null
  let reading: Promise<void> | null = null
  /** Why nobody knows what became of it. */
  let lost: CorvaneError | null = null

  function assertWanted() {
    visit.confirm()
    if (!areAllWilling()) throw outdatedWish()
  }

  async function begin() {
    await renewSession(hub)
    startedAt = now()
    try {
      run = await inTime(start(assertWanted))
    } catch (failure) {
      if (isOutdatedWish(failure)) return false
      throw failure
    }
    visit.confirm()
    hub.stripCommands.areUnanswered = false
    return true
  }

  /** Strips that ask at the same time get the same answer. */
  function readAgain() {
    async function read() {
      await visit.after(wait(pollIntervalMs))
      // The run goes on without the phone.
      run = (await inTime(readStatus()).catch(() => null)) ?? run
      visit.confirm()
    }
    reading ??= read().finally(() => {
      reading = null
    })
    return reading
  }

  async function follow(limitMs: number, isOver: () => boolean) {
    while (!isOver() && now() < startedAt + limitMs) await readAgain()
  }

  /** A scene may have several for one strip. */
  function itemsOf(cloudDeviceId: string): Run {
    const items = run?.items.filter(({ deviceId }) => deviceId === cloudDeviceId) ?? []
    return { items: items.length > 0 ? items : (run?.items ?? []) }
  }

  return {
    /** Null where nothing was sent because one of the strips doesn't want it any more. */
    async switchStrip(
      cloudDeviceId: string,
      wish: Wish,
      onAccepted: () => void,
    ): Promise<CommandReceipt | null> {
      starting ??= begin()
      try {
        if (!(await starting)) return null
      } catch (failure) {
        if (!isLost(failure)) throw failure
        lost = failure
        wish.holdsLineUntil(wait(startedAt + unansweredForMs - now()))
        return receiptOfLost(failure)
      }
      onAccepted()
      const isThrough = () => summarizeLightGroupRun(itemsOf(cloudDeviceId)) !== 'pending'
      await follow(patienceMs, isThrough)
      // What is on its way may arrive after whatever is asked for next.
      if (!isThrough()) wish.holdsLineUntil(follow(acceptedForMs, isThrough))
      return receiptOf(itemsOf(cloudDeviceId))
    },

    lost: () => lost,

    /** Null where the cloud may never have heard of it. */
    async untilOver(isWanted: () => boolean): Promise<Answer | null> {
      const isOver = () => run === null || summarizeLightGroupRun(run) !== 'pending' || !isWanted()
      await follow(followingMs, isOver)
      return run
    },
  }
}

const inTime = <Answer>(answer: Promise<Answer>) =>
  within(answerLimitMs, answer, () => new CorvaneError('runtime_unavailable', 'answer_timeout'))

/** Whoever has lost the garden isn't helped, and what somebody has changed is read first. */
const isLost = (failure: unknown): failure is CorvaneError =>
  failure instanceof CorvaneError && !isShutOut(failure) && failure.code !== 'conflict'

const receiptOfLost = (failure: CorvaneError): CommandReceipt => ({
  operationId: '',
  route: 'cloud',
  status: isUnsent(failure) ? 'failed' : 'ambiguous',
  errorCode: receiptCodeOf(failure),
  errorMessage: failure.message,
})

function receiptOf({ items }: Run): CommandReceipt {
  const { requestId = '', status = 'ambiguous', errorCode = null } = items.at(-1) ?? {}
  return {
    operationId: requestId,
    route: 'cloud',
    status: receiptStatuses[status],
    ...(errorCode !== null && { errorCode }),
  }
}

const receiptStatuses: Record<CloudRunItemStatus, CommandReceipt['status']> = {
  queued: 'accepted',
  dispatching: 'accepted',
  accepted: 'accepted',
  pending: 'accepted',
  executed: 'confirmed',
  ambiguous: 'ambiguous',
  failed: 'failed',
  not_sent: 'failed',
}

type Shared<Item, Answer> = {
  /** The scene or the group, as this phone knows it. */
  known: Item
  run(item: Item): Promise<Answer>
  list(): Promise<readonly Item[]>
  /** What it does, whatever it's called. */
  meaningOf(item: Item): unknown
}

const isUnknown = (failure: unknown) => failure instanceof CorvaneError && failure.code === 'not_found'

/** Somebody may have renamed or deleted it since it was read. What still does the same is carried out. */
export async function runNewest<Item extends { id: string }, Answer>(
  { inventory }: Pick<HubContext, 'inventory'>,
  { known, run, list, meaningOf }: Shared<Item, Answer>,
): Promise<Answer> {
  try {
    return await run(known)
  } catch (failure) {
    if (!isRevisionConflict(failure) && !isUnknown(failure)) throw failure
    void inventory.refreshAfterChange()
    const newest = (await inTime(list())).find(({ id }) => id === known.id)
    if (!newest) throw refusedMeanwhile('gone_meanwhile', failure)
    const isTheSame = JSON.stringify(meaningOf(newest)) === JSON.stringify(meaningOf(known))
    if (!isTheSame) throw refusedMeanwhile('changed_before_press', failure)
    return run(newest)
  }
}
