// What was asked of each device last, wherever it was pressed: on a card, on the device's own screen, with its group or in a
// scene. A press notes a wish for the device that it means, and takes its place in that one's line. So devices obey in the order
// of the presses, each does one thing at a time whichever way it's reached, and what was overtaken while it waited is never
// sent. Only what has to begin everywhere at once takes the lines of several devices.
//
// A part of a device, such as one output of a light controller, goes by "<device>:<part>". A wish for the whole device means
// its parts too, and all parts stand in one line.

import type { Wished } from '../device-control'
import { isOutdatedWish, outdatedWish } from '../device-control/core/outdated-wish'
import { beginPatience } from '../platform/clock'
import { createQueues } from '../platform/queue'

export { isOutdatedWish, outdatedWish, type Wished }

export type Aspect = keyof Wished

/** By device or part, whatever was asked of it. Buttons show `on` until it's known what became of that. */
export type OpenWishes = Readonly<Record<string, { on?: boolean }>>

export type Wish = {
  /** Whether it still counts: for this device, or any, and for one of these things that it sets, or any. */
  isWanted(key?: string, ...aspects: Aspect[]): boolean
  /** Throws "wish_outdated" where it doesn't. To be asked after every wait, and last before bytes leave. */
  confirm(key?: string, ...aspects: Aspect[]): void
  /** The same however long ago it was asked: for what has been sent already, and whether its failure is told. */
  isNewest(key?: string, ...aspects: Aspect[]): boolean
  /** Whether nothing that was asked of the device before is still looked into: then it is as it's known to be. */
  isAlone(key: string): boolean
  /** The next in line needn't wait for what is still looked into, but buttons show the wish until then. */
  staysOpenUntil(known: Promise<unknown>): void
  /** The user was told that it failed, and the button goes back. It may happen all the same: the device isn't known till then. */
  staysUncertainUntil(known: Promise<unknown>): void
  /** What is on its way may arrive late: the next in line waits for that. */
  holdsLineUntil(arrived: Promise<unknown>): void
  /** Does something more for it, when it's the devices' turn again. */
  again<Result>(work: () => Promise<Result>): Promise<Result>
}

export type Wishes = ReturnType<typeof createWishes>

const aspects: readonly Aspect[] = ['on', 'look', 'brightness']

type Entry = {
  keys: readonly string[]
  wished: Wished
  hasBegun: boolean
  isShown: boolean
  /** The devices have told how they are meanwhile: buttons show that. */
  isTold: boolean
}

/** Resolves once the devices of a press that takes long have told how they are. */
type UntilTold = (keys: readonly string[], isAwaited: () => boolean) => Promise<boolean>

export function createWishes(
  now: () => number,
  show: (open: OpenWishes) => void,
  untilTold: UntilTold = async () => false,
) {
  let lastId = 0
  /** The newest wish for each aspect of each device or part. */
  const newest = new Map<string, Partial<Record<Aspect, number>>>()
  const lineOf = createQueues()
  /** In the order of the presses. */
  const open = new Map<number, Entry>()

  const isNewest = (id: number, key: string, aspect: Aspect) =>
    [deviceOf(key), key].every((one) => (newest.get(one)?.[aspect] ?? 0) <= id)

  function publish() {
    const shown: Record<string, { on?: boolean }> = {}
    for (const [id, { keys, wished, isShown, isTold }] of open) {
      if (!isShown) continue
      const { on } = wished
      for (const key of keys) {
        shown[key] = on !== undefined && !isTold && isNewest(id, key, 'on') ? { on } : { ...shown[key] }
      }
    }
    show(shown)
  }

  /**
   * Notes what somebody has just pressed, and does the work once everything that was asked of these devices before has ended.
   * Fails with "wish_outdated" where nobody wants it any more by then.
   */
  async function ask<Result>(
    keys: readonly string[],
    wished: Wished,
    work: (wish: Wish) => Promise<Result>,
  ): Promise<Result> {
    lastId += 1
    const id = lastId
    const isFresh = beginPatience(now)
    const entry: Entry = { keys, wished, hasBegun: false, isShown: true, isTold: false }
    const overtaken = Object.fromEntries(whatItOvertakes(wished).map((aspect) => [aspect, id]))
    for (const key of keys) newest.set(key, { ...newest.get(key), ...overtaken })
    open.set(id, entry)
    publish()
    if (wished.on !== undefined) void followLate(id, entry)

    const known: Promise<unknown>[] = []
    const certain: Promise<unknown>[] = []
    const arrived: Promise<unknown>[] = []
    const isNewestWish: Wish['isWanted'] = (key, ...some) =>
      (key === undefined ? keys : [key]).some((one) =>
        (some.length > 0 ? some : aspectsOf(wished)).some((aspect) => isNewest(id, one, aspect)),
      )
    const isWanted: Wish['isWanted'] = (...what) => isFresh() && isNewestWish(...what)
    const wish: Wish = {
      isWanted,
      confirm(...what) {
        if (!isWanted(...what)) throw outdatedWish()
      },
      isNewest: isNewestWish,
      isAlone: (key) =>
        ![...open].some(([other, { keys, hasBegun }]) => other < id && hasBegun && keys.includes(key)),
      staysOpenUntil: (promise) => void known.push(promise),
      staysUncertainUntil: (promise) => void certain.push(promise),
      holdsLineUntil: (promise) => void arrived.push(promise),
      again: (work) => inLines(keys.map(deviceOf), arrived, work),
    }
    function close() {
      entry.isShown = false
      publish()
      onceSettled(certain, () => open.delete(id))
    }

    return inLines(keys.map(deviceOf), arrived, async () => {
      try {
        wish.confirm()
        entry.hasBegun = true
        return await work(wish)
      } catch (error) {
        // Once something else was asked for, what became of it matters to nobody any more.
        throw isNewestWish() ? error : outdatedWish()
      } finally {
        onceSettled(known, close)
      }
    })
  }

  async function followLate(id: number, entry: Entry) {
    const { keys } = entry
    const isAwaited = () => entry.isShown && keys.some((key) => isNewest(id, key, 'on'))
    entry.isTold = await untilTold(keys, isAwaited)
    if (entry.isTold) publish()
  }

  /** The places in all lines are taken at once, so that two wishes never wait for each other. */
  function inLines<Result>(
    deviceIds: readonly string[],
    arrived: readonly Promise<unknown>[],
    work: () => Promise<Result>,
  ): Promise<Result> {
    let isOver = () => {}
    const over = new Promise<void>((resolve) => {
      isOver = resolve
    })
    const reached = [...new Set(deviceIds)].map(
      (deviceId) =>
        new Promise<void>((resolve) => {
          void lineOf(deviceId)(() => {
            resolve()
            return over
          })
        }),
    )
    return Promise.all(reached)
      .then(work)
      .finally(() => void Promise.allSettled(arrived).then(isOver))
  }

  /** Another garden is open: nothing that was asked in the last one counts any more. */
  function forget() {
    lastId += 1
    const none = Object.fromEntries(aspects.map((aspect) => [aspect, lastId]))
    for (const key of newest.keys()) newest.set(key, none)
    open.clear()
    publish()
  }

  return { ask, forget }
}

export const aspectsOf = (wished: Wished | null) => aspects.filter((aspect) => wished?.[aspect] !== undefined)

/** Whoever presses a power button means that, whatever else is on its way. */
function whatItOvertakes(wished: Wished): readonly Aspect[] {
  const set = aspectsOf(wished)
  return set.length === 1 && wished.on !== undefined ? aspects : set
}

/** At once where there is nothing to wait for. */
function onceSettled(promises: readonly Promise<unknown>[], then: () => void) {
  if (promises.length === 0) then()
  else void Promise.allSettled(promises).then(then)
}

export const deviceOf = (key: string) => key.split(':')[0] ?? key
