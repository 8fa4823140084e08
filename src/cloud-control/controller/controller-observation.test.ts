/*
 * Checks when a controller observation reads the cloud, which answers it passes on and when it
 * gives up waiting for a key. Fake timers drive everything, so the expected times are exact.
 * startObservation records reads, results, errors and timeouts in arrays, and its cloud object can
 * be changed in the middle of a test. With isSlow set, a read hangs until the test calls answer,
 * which makes it possible to place writes, refreshes or the end of the observation between
 * question and answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ControllerOperation } from '../../domain'
import { controllerView, group, id, operation, unfinished } from './controller.fixture'
import { type ControllerObservationOptions, createControllerObservation } from './controller-observation'
import type { MultiChannelController } from './multi-channel-controller'

/**
 * The key under which the unfinished operation is reported once it has been waited for too long.
 */
const key = `operation:${id(200)}`

/** An observation over a cloud whose answers come when the test lets them. */
function startObservation(options: Partial<ControllerObservationOptions> = {}) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // Taken after the fake timers are installed, so the entries in reads are milliseconds on the
  // fake clock.
  const startedAt = Date.now()
  const cloud = { operations: [unfinished()] as ControllerOperation[], isSlow: false }
  const reads: number[] = []
  const answers: (() => void)[] = []
  const seen: MultiChannelController[][] = []
  const timeouts: string[][] = []
  const errors: unknown[] = []

  const observation = createControllerObservation({
    async read() {
      reads.push(Date.now() - startedAt)
      // The answer is put together before the wait, so a slow read delivers the state from when it
      // began, even if the cloud has changed since.
      const answer = [controllerView({ operations: cloud.operations })]
      if (cloud.isSlow) await new Promise<void>((resolve) => answers.push(resolve))
      return answer
    },
    onRead: (controllers) => seen.push(controllers),
    onError: (failure) => errors.push(failure),
    onTimeouts: (keys) => timeouts.push(keys),
    ...options,
  })
  onTestFinished(() => observation.dispose())
  const answer = async () => {
    // Releases the oldest read that hangs. Advancing by zero then lets the promise callbacks run
    // before the test goes on.
    answers.shift()?.()
    await vi.advanceTimersByTimeAsync(0)
  }
  return { answer, cloud, errors, observation, reads, seen, timeouts }
}

/**
 * Tells whether a promise has resolved by now. Awaiting it directly would hang the test when it
 * has not.
 */
async function isSettled(promise: Promise<void>) {
  let settled = false
  void promise.then(() => {
    settled = true
  })
  await vi.advanceTimersByTimeAsync(0)
  return settled
}

test('a command is asked about often at first, then seldom, then no more', async () => {
  const { observation, reads, timeouts } = startObservation({ fastIntervalMs: 1000, fastWindowMs: 10_000 })
  observation.observe([controllerView({ operations: [unfinished()] })])
  // Stops one millisecond short of a minute. Ten reads fall into the fast window, one each second,
  // and nine follow at five-second steps from 15 to 55. The only timeout report so far is an empty
  // one.
  await vi.advanceTimersByTimeAsync(59_999)
  const expected = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55]
  expect(reads).toEqual(expected.map((seconds) => seconds * 1000))
  expect(timeouts).toEqual([[]])

  await vi.advanceTimersByTimeAsync(600_000)
  // Once the key has timed out, ten more minutes bring no further read.
  expect(reads).toHaveLength(expected.length)
  expect(timeouts).toEqual([[], [key]])
})

test('asking ends with the command, and its key is waited for no longer when it comes back', async () => {
  const { cloud, observation, reads, seen, timeouts } = startObservation()
  observation.observe([controllerView({ operations: [unfinished()] })])
  cloud.operations = [operation()]
  await vi.advanceTimersByTimeAsync(50_000)
  // The first read finds the operation finished, so the remaining 45 seconds pass without another.
  expect(reads).toEqual([5000])
  expect(seen[0]?.[0]?.operations).toEqual([operation()])

  cloud.operations = [unfinished()]
  observation.observe([controllerView({ operations: [unfinished()] })])
  // The key was first seen 60 seconds ago, 50 before its return and 10 after. It times out now, so
  // the return did not start a new wait.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(timeouts.at(-1)).toEqual([key])
})

test('what was read before a write is dropped, and whoever waits gets a read from after it', async () => {
  const { answer, cloud, observation, reads, seen } = startObservation()
  cloud.isSlow = true
  const refreshed = observation.refresh()
  await vi.advanceTimersByTimeAsync(0)
  observation.beginWrite()
  const during = observation.refresh()
  await answer()
  // The read began before the write, so its answer may miss the change and is not passed on.
  expect(seen).toEqual([])

  cloud.operations = [operation()]
  await vi.advanceTimersByTimeAsync(20_000)
  // No read starts while the write is open, although 20 seconds pass and two callers are waiting.
  expect(reads).toHaveLength(1)
  observation.endWrite()
  await vi.advanceTimersByTimeAsync(0)
  // The end of the write starts a single read for both callers, and neither is released until it
  // is answered.
  expect([reads.length, await isSettled(refreshed), await isSettled(during)]).toEqual([2, false, false])
  await answer()
  expect([await isSettled(refreshed), await isSettled(during)]).toEqual([true, true])
  expect(seen).toMatchObject([[{ operations: [{ terminal: true }] }]])
})

test('a write that ends before the stale read does leaves the next read to that', async () => {
  const { answer, cloud, observation, reads, seen } = startObservation()
  cloud.isSlow = true
  const refreshed = observation.refresh()
  await vi.advanceTimersByTimeAsync(0)
  observation.beginWrite()
  observation.endWrite()
  // The stale read is still under way, so the end of the write does not start a second one beside
  // it.
  expect(reads).toHaveLength(1)
  await answer()
  // The stale answer is dropped, and its arrival starts the read that the caller is waiting for.
  expect([reads.length, seen.length]).toEqual([2, 0])
  await answer()
  expect([await isSettled(refreshed), seen.length]).toEqual([true, 1])
})

test('nothing is read before the last of several writes has ended', async () => {
  const { observation, reads } = startObservation()
  observation.beginWrite()
  observation.beginWrite()
  const refreshed = observation.refresh()
  // Writes are counted: after two beginnings, the first end still leaves one open.
  observation.endWrite()
  await vi.advanceTimersByTimeAsync(0)
  expect(reads).toEqual([])
  observation.endWrite()
  await refreshed
  expect(reads).toEqual([0])
})

test('a wish for news joins the read under way and turns it into a manual one', async () => {
  const { answer, cloud, observation, reads, seen } = startObservation({ windowMs: 6000 })
  cloud.isSlow = true
  observation.observe([controllerView({ operations: [unfinished()] })])
  await vi.advanceTimersByTimeAsync(5000)
  // The automatic read began at 5 seconds. The refresh joins it, so its answer at 10 seconds
  // counts although the window of 6 seconds is over.
  const refreshed = observation.refresh()
  await vi.advanceTimersByTimeAsync(5000)
  await answer()
  expect([reads.length, seen.length, await isSettled(refreshed)]).toEqual([1, 1, true])
})

test('an automatic read that comes too late tells nothing', async () => {
  const { answer, cloud, observation, seen } = startObservation({ windowMs: 6000 })
  cloud.isSlow = true
  observation.observe([controllerView({ operations: [unfinished()] })])
  // The timing is the same as with a joined refresh: begun at 5 seconds, answered at 10. With
  // nobody asking, the late answer is dropped.
  await vi.advanceTimersByTimeAsync(10_000)
  await answer()
  expect(seen).toEqual([])
})

test('a failed read is told, releases its callers and is not the last', async () => {
  const failure = new Error('offline')
  const { errors, observation } = startObservation({ read: () => Promise.reject(failure) })
  observation.observe([controllerView({ operations: [unfinished()] })])
  // The refresh resolves even though the read was rejected; the failure goes to onError only.
  await observation.refresh()
  expect(errors).toEqual([failure])
  await vi.advanceTimersByTimeAsync(5000)
  expect(errors).toEqual([failure, failure])
})

test('groups can be waited for anew, one or all of a controller', async () => {
  const keys = ['membership:pool:a:1', 'membership:pool:b:1', 'membership:patio:a:1']
  const { observation, timeouts } = startObservation({ observationKeys: () => keys })
  observation.observe([controllerView()])
  await vi.advanceTimersByTimeAsync(30_000)
  // Restarts the wait for group a of the pool at 30 seconds. At 60 seconds only the other two keys
  // have timed out.
  await observation.refresh({ deviceId: 'pool', groupId: 'a' })
  await vi.advanceTimersByTimeAsync(30_000)
  expect(timeouts.at(-1)).toEqual(['membership:patio:a:1', 'membership:pool:b:1'])
  // Without a groupId every key of the pool is waited for anew, so only the patio key remains
  // timed out.
  await observation.refresh({ deviceId: 'pool' })
  expect(timeouts.at(-1)).toEqual(['membership:patio:a:1'])
})

test('what a list leaves out stays known', () => {
  const told: MultiChannelController[][] = []
  const { observation } = startObservation({
    observationKeys: (controllers) => {
      told.push([...controllers])
      return []
    },
  })
  const known = controllerView({ operations: [unfinished({ target: group })] })
  // Drops the snapshot and the operations and empties the groups, as in a list that does not carry
  // these details.
  const { groupSnapshot: _, operations: __, ...partial } = { ...known, groups: [] }
  observation.observe([known])
  observation.observe([partial])
  expect(told[1]).toEqual([known])

  // An empty operations list that is present counts as news and replaces the old one, while the
  // groups are kept because their snapshot is still absent.
  observation.observe([{ ...partial, operations: [] }])
  expect(told[2]?.[0]).toMatchObject({ operations: [], groups: known.groups })
  // A controller that is absent from the whole list is forgotten, so the partial one that follows
  // has nothing to be filled up from.
  observation.observe([])
  observation.observe([partial])
  expect(told[4]).toEqual([partial])
})

test('after its end it releases everyone and does nothing more', async () => {
  const { answer, cloud, observation, reads, seen } = startObservation()
  cloud.isSlow = true
  observation.observe([controllerView({ operations: [unfinished()] })])
  const refreshed = observation.refresh()
  await vi.advanceTimersByTimeAsync(0)
  observation.dispose()
  // The caller is released at once, although the read it waited for has not been answered.
  expect([observation.isActive(), await isSettled(refreshed)]).toEqual([false, true])
  await answer()
  observation.observe([controllerView({ operations: [unfinished()] })])
  await observation.refresh()
  await vi.advanceTimersByTimeAsync(60_000)
  // Neither the late answer nor the later calls have any effect, and no timer is left running.
  expect([reads.length, seen.length, vi.getTimerCount()]).toEqual([1, 0, 0])
})
