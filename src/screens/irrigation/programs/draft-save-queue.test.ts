/*
 * Checks the draft queue by what its save function is given, and in which order. `slowQueue` holds
 * each save open until `end` settles the oldest, so that a test can schedule more drafts in the
 * middle of one. The last test uses a save that ends by itself, since it is about the content of
 * the drafts and not their timing.
 */
import { expect, test } from 'vitest'
import type { TidroProgram } from '../../../irrigation'
import { wateringProgram } from '../../../irrigation/model/programs/program.fixture'
import { createProgramDraftSaveQueue } from './draft-save-queue'

/** Saves that end when the test says so. Drafts are told apart by their start hour. */
function slowQueue() {
  // Noted when a save begins, so failed attempts are listed too.
  const saved: number[] = []
  const open: { succeed(): void; fail(): void }[] = []
  const queue = createProgramDraftSaveQueue((draft) => {
    saved.push((draft.startTimesSeconds[0] ?? 0) / 3600)
    return new Promise((succeed, reject) =>
      open.push({ succeed, fail: () => reject(new Error('disk_full')) }),
    )
  })
  /** Ends the running save, and lets the next one begin. */
  async function end(how: 'succeed' | 'fail' = 'succeed') {
    open.shift()?.[how]()
    // A timer comes after the promise callbacks that are already due, so by then the queue has
    // dealt with the outcome and begun its next save.
    await new Promise((resolve) => setTimeout(resolve))
  }
  return { queue, saved, end }
}

const startingAt = (hour: number, changes: Partial<TidroProgram> = {}) =>
  wateringProgram({ startTimesSeconds: [hour * 3600], ...changes })

test('of many quick changes the first and the last are saved', async () => {
  const { queue, saved, end } = slowQueue()
  for (let hour = 1; hour <= 10; hour++) queue.schedule(startingAt(hour))
  expect(queue.hasPending()).toBe(true)
  await end()
  await end()
  // Hour 1 is saved at once because nothing was running. Hours 2 to 9 each take the waiting place
  // and lose it to the next, which leaves 10.
  expect(saved).toEqual([1, 10])
  expect(queue.hasPending()).toBe(false)

  // The same draft with `slot` set last: the order of fields must not make it count as a change.
  const { slot, ...rest } = startingAt(10)
  queue.schedule({ ...rest, slot })
  await queue.flush()
  expect(saved).toEqual([1, 10])
})

test('going back to the former draft is kept, also while the other one is being saved', async () => {
  const { queue, saved, end } = slowQueue()
  queue.schedule(startingAt(1))
  await end()
  queue.schedule(startingAt(2))
  // Hour 1 is what was last saved, but it has to be compared with hour 2, which is being saved
  // now. Otherwise it would be dropped and 2 would remain.
  queue.schedule(startingAt(1))
  await end()
  await end()
  expect(saved).toEqual([1, 2, 1])
})

test('a draft that could not be saved waits for the next attempt, unless a newer one came', async () => {
  const { queue, saved, end } = slowQueue()
  queue.schedule(startingAt(1))
  await end('fail')
  expect(queue.hasPending()).toBe(true)

  // The expectation is attached before the save fails, as a rejection that nobody handles would be
  // reported as an error of its own.
  const second = expect(queue.flush()).rejects.toThrow('disk_full')
  queue.schedule(startingAt(2))
  await end('fail')
  await second
  // Hour 2 was still waiting after the failure and is replaced by 3 before it was ever tried,
  // hence 1, 1, 3.
  const third = queue.flush(startingAt(3))
  await end()
  await third
  expect(saved).toEqual([1, 1, 3])
})

test('a draft is saved as it was when it was scheduled', async () => {
  const saved: TidroProgram[] = []
  const queue = createProgramDraftSaveQueue(async (draft) => void saved.push(draft))
  const draft = startingAt(1)
  const saving = queue.flush(draft)
  // Changes the draft after it was handed over. The first save must still see one start time, and
  // the second flush must notice that there are now two.
  draft.startTimesSeconds.push(7_200)
  await saving
  await queue.flush(draft)
  expect(saved.map(({ startTimesSeconds }) => startTimesSeconds.length)).toEqual([1, 2])
})
