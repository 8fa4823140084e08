// What was asked of each device last, wherever it was pressed: on a card, on the device's own screen, with its group or in a
// scene. A press notes a wish for all devices that it means, and takes its place in their lines. So devices obey in the order
// of the presses, each does one thing at a time whichever way it's reached, and what was overtaken while it waited is never
// sent.
//
// A part of a device, such as one output of a light controller, goes by "<device>:<part>". A wish for the whole device means
// its parts too, and all parts stand in one line.

import type { Wished } from '../device-control'
import { isOutdatedWish, outdatedWish } from '../device-control/core/outdated-wish'
import { beginPatience } from '../platform/clock'
import { createQueue } from '../platform/queue'

export { isOutdatedWish, outdatedWish, type Wished }

type Aspect = keyof Wished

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
}

export type Wishes = ReturnType<typeof createWishes>

const aspects: readonly Aspect[] = ['on', 'look', 'brightness']

type Entry = {
  keys: readonly string[]
  wishedOf: (key: string) => Wished
  hasBegun: boolean
  isShown: boolean
}

export function createWishes(now: () => number, show: (open: OpenWishes) => void) {
  let lastId = 0
  /** The newest wish for each aspect of each device or part. */
  const newest = new Map<string, Partial<Record<Aspect, number>>>()
  const lines = new Map<string, ReturnType<typeof createQueue>>()
  /** In the order of the presses. */
  const open = new Map<number, Entry>()

  const isNewest = (id: number, key: string, aspect: Aspect) =>
    [deviceOf(key), key].every((one) => (newest.get(one)?.[aspect] ?? 0) <= id)

  function publish() {
    const shown: Record<string, { on?: boolean }> = {}
    for (const [id, { keys, wishedOf, isShown }] of open) {
      if (!isShown) continue
      for (const key of keys) {
        const { on } = wishedOf(key)
        shown[key] = on !== undefined && isNewest(id, key, 'on') ? { on } : { ...shown[key] }
      }
    }
    show(shown)
  }

  /**
   * Notes what somebody has just pressed, and does the work once everything that was asked of these devices before has ended.
   * Fails with "wish_outdated" where nobody wants it any more by then. A scene wishes something else for each device.
   */
  async function ask<Result>(
    keys: readonly string[],
    wished: Wished | ((key: string) => Wished),
    work: (wish: Wish) => Promise<Result>,
  ): Promise<Result> {
    lastId += 1
    const id = lastId
    const isFresh = beginPatience(now)
    const wishedOf = typeof wished === 'function' ? wished : () => wished
    const entry: Entry = { keys, wishedOf, hasBegun: false, isShown: true }
    for (const key of keys) {
      const overtaken = Object.fromEntries(whatItOvertakes(wishedOf(key)).map((aspect) => [aspect, id]))
      newest.set(key, { ...newest.get(key), ...overtaken })
    }
    open.set(id, entry)
    publish()

    const known: Promise<unknown>[] = []
    const certain: Promise<unknown>[] = []
    const arrived: Promise<unknown>[] = []
    const isNewestWish: Wish['isWanted'] = (key, ...some) =>
      (key === undefined ? keys : [key]).some((one) =>
        (some.length > 0 ? some : aspectsOf(wishedOf(one))).some((aspect) => isNewest(id, one, aspect)),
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
          const line = lines.get(deviceId) ?? createQueue()
          lines.set(deviceId, line)
          void line(() => {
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
