// Switches are pressed faster than lights obey. One thing runs at a time, and a press that comes meanwhile waits its
// turn. Until it's over, its button shows what it asks for, so that another press means the opposite: of several presses
// of one button the last one counts.

import { createStore, type StoreApi } from 'zustand/vanilla'
import type { ErrorFeedbackOptions, ReportError } from '../state/error-feedback'
import type { KeepWatch } from './still-here'

export type Press = { key: string }

export type Turns<Mark extends Press> = {
  /** What runs and what waits, by the key of its button. */
  store: StoreApi<{ pressed: ReadonlyMap<string, Mark> }>
  /**
   * Ends once the press is over, or another one has taken its place. `isStillHere` tells whether the result still matters
   * to anybody here; a failure is reported only then.
   */
  run(
    mark: Mark,
    work: (isStillHere: () => boolean) => Promise<unknown>,
    failure?: ErrorFeedbackOptions,
  ): Promise<void>
}

/** A phone may fall asleep before a press has had its turn. Nobody wants its light to change when it wakes up. */
const patienceMs = 30_000

export function createTurns<Mark extends Press>(
  keepWatch: KeepWatch,
  reportError: ReportError,
  now = Date.now,
): Turns<Mark> {
  const store = createStore<{ pressed: ReadonlyMap<string, Mark> }>()(() => ({ pressed: new Map() }))
  let last: Promise<void> = Promise.resolve()

  function run(
    mark: Mark,
    work: (isStillHere: () => boolean) => Promise<unknown>,
    failure?: ErrorFeedbackOptions,
  ) {
    const isStillHere = keepWatch()
    const pressedAt = now()
    const isNewest = () => store.getState().pressed.get(mark.key) === mark
    const change = (press: (pressed: Map<string, Mark>) => void) => {
      const pressed = new Map(store.getState().pressed)
      press(pressed)
      store.setState({ pressed })
    }

    async function takeTurn() {
      if (!isNewest() || !isStillHere()) return
      if (now() - pressedAt > patienceMs) throw new Error('press_outdated')
      await work(isStillHere)
    }
    change((pressed) => pressed.set(mark.key, mark))
    last = last.then(takeTurn).then(
      () => {},
      (error) => {
        if (isStillHere()) reportError(error, failure)
      },
    )
    last = last.then(() => {
      if (isNewest()) change((pressed) => pressed.delete(mark.key))
    })
    return last
  }
  return { store, run }
}

const busyLimitMs = 10_000

/** Waits until the store's values are so, but not for ever: then the work itself will tell what is in the way. */
export function until<State>(
  store: Pick<StoreApi<State>, 'getState' | 'subscribe'>,
  isSo: (state: State) => boolean,
) {
  return new Promise<void>((resolve) => {
    if (isSo(store.getState())) return resolve()
    const end = () => {
      clearTimeout(timer)
      unsubscribe()
      resolve()
    }
    const timer = setTimeout(end, busyLimitMs)
    const unsubscribe = store.subscribe((state) => {
      if (isSo(state)) end()
    })
  })
}
