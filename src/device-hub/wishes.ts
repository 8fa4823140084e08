// What was asked of each device last, wherever it was pressed: on a card, on the device's own screen, with its group or in a
// scene. A press notes a wish for all devices that it means, and takes its place in their lines. So devices obey in the order
// of the presses, each does one thing at a time whichever way it's reached, and what was overtaken while it waited is never
// sent.
//
// A part of a device, such as one output of a light controller, goes by "<device>:<part>". A wish for the whole device means
// its parts too, and all parts stand in one line.

import { createQueue } from '../platform/queue'

/** What a wish sets. A look is a colour, an effect or a scene. */
export type Wished = {
  on?: boolean
  look?: true
  /** Percent. */
  brightness?: number
}

type Aspect = keyof Wished

/** Buttons and sliders show it until it's known what became of it. */
export type OpenWish = Omit<Wished, 'look'>

export type OpenWishes = Readonly<Record<string, OpenWish>>

export type Wish = {
  /** Whether it still counts: for this device, or any, and for this of what it sets, or anything. */
  isWanted(key?: string, aspect?: Aspect): boolean
  /** Throws "wish_outdated" where it doesn't. To be asked after every wait, and last before bytes leave. */
  confirm(key?: string, aspect?: Aspect): void
  /** The next in line needn't wait for what is still looked into, but buttons show the wish until then. */
  staysOpenUntil(known: Promise<unknown>): void
}

export type Wishes = ReturnType<typeof createWishes>

/** The phone may fall asleep before a wish has had its turn. Nobody wants a light to change when the phone wakes up. */
const patienceMs = 60_000

const aspects: readonly Aspect[] = ['on', 'look', 'brightness']

export const isOutdatedWish = (error: unknown) => error instanceof Error && error.message === 'wish_outdated'

export function createWishes(now: () => number, show: (open: OpenWishes) => void) {
  let lastId = 0
  /** The newest wish for each aspect of each device or part. */
  const newest = new Map<string, Partial<Record<Aspect, number>>>()
  const lines = new Map<string, ReturnType<typeof createQueue>>()
  /** In the order of the presses. */
  const open = new Map<number, { keys: readonly string[]; wished: Wished }>()

  const isNewest = (id: number, key: string, aspect: Aspect) =>
    [deviceOf(key), key].every((one) => (newest.get(one)?.[aspect] ?? 0) <= id)

  function publish() {
    const shown: Record<string, OpenWish> = {}
    for (const [id, { keys, wished }] of open) {
      for (const key of keys) {
        const { on, brightness } = wished
        shown[key] = {
          ...shown[key],
          ...(on !== undefined && isNewest(id, key, 'on') && { on }),
          ...(brightness !== undefined && isNewest(id, key, 'brightness') && { brightness }),
        }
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
    const askedAt = now()
    const set = aspects.filter((aspect) => wished[aspect] !== undefined)
    // Whoever presses a power button means that, whatever else is on its way.
    const overtaken = wished.on !== undefined && !wished.look ? aspects : set
    for (const key of keys) {
      newest.set(key, { ...newest.get(key), ...Object.fromEntries(overtaken.map((aspect) => [aspect, id])) })
    }
    open.set(id, { keys, wished })
    publish()

    let known: Promise<unknown> = Promise.resolve()
    const isWanted: Wish['isWanted'] = (key, aspect) =>
      now() - askedAt <= patienceMs &&
      (key === undefined ? keys : [key]).some((one) =>
        (aspect ? [aspect] : set).some((each) => isNewest(id, one, each)),
      )
    const confirm: Wish['confirm'] = (key, aspect) => {
      if (!isWanted(key, aspect)) throw new Error('wish_outdated')
    }
    const wish: Wish = {
      isWanted,
      confirm,
      staysOpenUntil(promise) {
        known = promise
      },
    }
    try {
      return await inLines(keys.map(deviceOf), () => {
        confirm()
        return work(wish)
      })
    } finally {
      void known
        .catch(() => {})
        .then(() => {
          open.delete(id)
          publish()
        })
    }
  }

  /** The places in all lines are taken at once, so that two wishes never wait for each other. */
  function inLines<Result>(deviceIds: readonly string[], work: () => Promise<Result>): Promise<Result> {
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
    return Promise.all(reached).then(work).finally(isOver)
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

const deviceOf = (key: string) => key.split(':')[0] ?? key
