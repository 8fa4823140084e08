// Runs scenes and groups of strips: in the cloud, or strip by strip where that is quicker or the only way.

import {
  CorvaneError,
  isBackendOutOfReach,
  isRevisionConflict,
  isShutOut,
  refusedMeanwhile,
} from '../../../cloud'
import { unansweredForMs } from '../../../cloud-control'
import {
  type BestEffortResult,
  type RequestedCommand,
  type ScopeCheck,
  traitsOf,
} from '../../../device-control'
import { type CloudRunItemStatus, summarizeLightGroupRun } from '../../../domain'
import { startLimit, within } from '../../../platform/wait'
import type { HubContext, YardVisit } from '../../hub-context'
import type { Wish } from '../../wishes'
import { byEitherWay, isAnyNear } from '../listening'
import { lookInto } from '../unclear-ends'
import { areTappedFirst, tapEach } from './single-taps'

const pollIntervalMs = 750
/** Others wait for their turn meanwhile. */
const followingMs = 15_000
const answerLimitMs = 10_000

type Run = { items: readonly { deviceId: string; status: CloudRunItemStatus }[] }

type CloudRun<Answer> = {
  /** Null where this phone doesn't know all of its strips. */
  commands: readonly RequestedCommand[] | null
  /** What came of the commands, as the cloud would tell it. */
  answerOf(results: (BestEffortResult | null)[]): Answer
  start(): Promise<Answer>
  /** Null when the cloud has no news. */
  readStatus(): Promise<Answer | null>
  /** Whether its strips are to be on, by their local ids; null where they stay as they are. */
  wished: ReadonlyMap<string, boolean | null>
}

/** What its strips do late, or nobody has told of them, is looked into while others have their turn. */
export async function runStrips<Answer extends Run>(
  hub: HubContext,
  visit: YardVisit,
  wish: Wish,
  { commands, answerOf, start, readStatus, wished }: CloudRun<Answer>,
): Promise<Answer> {
  function lookIntoRest({ items }: Answer) {
    for (const { deviceId, status } of items) {
      const strip = hub.get().devices.find(({ cloudDeviceId }) => cloudDeviceId?.trim() === deviceId)
      const on = (strip && wished.get(strip.id)) ?? null
      const hasFailed = status === 'failed' || status === 'not_sent'
      const isKnown = hasFailed || (status === 'executed' && on === null)
      if (strip && !isKnown) wish.staysOpenUntil(lookInto(hub, visit, strip.id, on))
    }
  }

  let lost: unknown
  async function throughCloud(assertOpen: ScopeCheck, onAccepted: () => void): Promise<Answer> {
    visit.confirm()
    wish.confirm()
    assertOpen()
    const starting = start()
    starting.then(onAccepted, () => {})
    const answer = await followRun(hub, visit, starting, readStatus).catch((failure) => {
      lost = failure
      throw failure
    })
    assertOpen()
    hub.stripCommands.areUnanswered = false
    lookIntoRest(answer)
    return answer
  }

  const strips = commands?.map(({ target }) => target.deviceId) ?? []
  const isNearFirst = commands !== null && (await areTappedFirst(hub, visit, commands, wish))
  try {
    return await byEitherWay(hub, {
      wish,
      isNearFirst,
      async nearby() {
        if (!commands || !(isNearFirst || (await isAnyNear(hub, visit, strips)))) return null
        return answerOf(await tapEach(hub, commands, wish))
      },
      throughCloud,
      mayRepeat: ({ end, failure }) =>
        end === undefined &&
        (failure === undefined || isMendable(failure)) &&
        commands?.every(({ action }) => traitsOf(action).mayRepeat === 'always') === true,
    })
  } catch (failure) {
    if (failure === lost && isBackendOutOfReach(failure) && visit.isCurrent()) {
      wish.holdsLineUntil(hub.wait(unansweredForMs))
      for (const [id, on] of wished) wish.staysUncertainUntil(lookInto(hub, visit, id, on))
    }
    throw failure
  }
}

/** Whoever has lost the garden isn't helped, and what somebody has changed is read first. */
const isMendable = (failure: unknown) =>
  failure instanceof CorvaneError && !isShutOut(failure) && !isRevisionConflict(failure)

/**
 * Asks how a scene or light group gets on until none of its devices is under way, for about 15 seconds. What isn't over
 * by then is given as it stands.
 */
export async function followRun<Answer extends { items: readonly { status: CloudRunItemStatus }[] }>(
  { wait }: Pick<HubContext, 'wait'>,
  visit: YardVisit,
  starting: Promise<Answer>,
  readStatus: () => Promise<Answer | null>,
): Promise<Answer> {
  let run = await visit.after(inTime(starting))
  let isTimeUp = false
  const stopLimit = startLimit(followingMs, () => {
    isTimeUp = true
  })
  try {
    while (summarizeLightGroupRun(run) === 'pending' && !isTimeUp) {
      await visit.after(wait(pollIntervalMs))
      // The run goes on without the phone.
      run = (await inTime(readStatus()).catch(() => null)) ?? run
      visit.confirm()
    }
    return run
  } finally {
    stopLimit()
  }
}

const inTime = <Answer>(answer: Promise<Answer>) =>
  within(answerLimitMs, answer, () => new CorvaneError('runtime_unavailable', 'answer_timeout'))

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
