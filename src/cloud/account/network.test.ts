/*
 * Checks how the app finds out whether the backend can be reached, and when a sign-in is tried
 * again. The probe runs against a real local server; the warm-up and the retry get a made-up clock
 * and pauses, so that seconds pass without waiting. The order of probes and pauses is compared as
 * one log, the retry by its outcome and its number of calls.
 */
import { expect, test, vi } from 'vitest'
import { startBackend } from '../backend.fixture'
import { CorvaneError } from '../errors/errors'
import { createNetworkWarmUp, createSupabaseNetworkProbe, withStatuslessNetworkRetry } from './network'

/**
 * A warm-up whose probes answer in this order, or fail after so many milliseconds; `log` shows probes and pauses as they
 * happen.
 */
function warmUpWith(...answers: (boolean | number)[]) {
  const log: (string | number)[] = []
  let now = 0
  const probe = async () => {
    log.push('probe')
    const answer = answers.shift() ?? false
    // A number stands for a probe that took so long and then failed: it moves the clock and counts
    // as false.
    if (typeof answer === 'number') now += answer
    return answer === true
  }
  // Only notes the pause and leaves the clock alone, so pauses don't count towards the two seconds
  // of a quick failure.
  const delay = async (ms: number) => void log.push(ms)
  return { ...createNetworkWarmUp(probe, delay, () => now), log }
}

test('any answer to the probe means that the backend can be reached', async () => {
  const backend = await startBackend(() => ({ status: 503 }))
  // The two slashes at the end must be gone from the address, or the path below wouldn't match.
  const probe = createSupabaseNetworkProbe(`${backend.url}//`, 'key')
  expect(await probe()).toBe(true)
  expect(backend.requests[0]).toMatchObject({ path: '/auth/v1/health', headers: { apikey: 'key' } })
  await backend.stop()
  expect(await probe()).toBe(false)
})

test('one probe serves all who ask together, and a success all who ask later', async () => {
  const { warmUp, recoverForLoginRetry, log } = warmUpWith(true, true)
  expect(await Promise.all([warmUp(), warmUp()])).toEqual([true, true])
  expect(await warmUp()).toBe(true)
  expect(log).toEqual(['probe'])
  // Recovery forgets the success, pauses once and probes. That probe succeeds, so
  // `prepareForLogin` adds no second pause.
  await recoverForLoginRetry()
  expect(log).toEqual(['probe', 750, 'probe'])
})

test('a sign-in gives the network one more chance', async () => {
  // The third answer is left over on purpose: after the second failure there is no further probe.
  const { prepareForLogin, log } = warmUpWith(false, false, true)
  await prepareForLogin()
  expect(log).toEqual(['probe', 750, 'probe'])
})

test('a probe that was swallowed isn’t sent again', async () => {
  // 4,000 ms is more than the 2,000 ms of a quick failure, so neither a pause nor a second probe
  // follows.
  const { prepareForLogin, log } = warmUpWith(4_000, false)
  await prepareForLogin()
  expect(log).toEqual(['probe'])
})

const offline = new CorvaneError('runtime_unavailable', 'offline')

test.each([
  { what: 'a network failure', failures: [offline], attempts: 2 },
  { what: 'two network failures', failures: [offline, offline], attempts: 2 },
  { what: 'a network that swallows everything', failures: [offline], lastsMs: 15_000, attempts: 1 },
  {
    what: 'an overloaded backend',
    failures: [new CorvaneError('runtime_unavailable', '', { status: 503 })],
    attempts: 1,
  },
  {
    what: 'refused credentials',
    failures: [new CorvaneError('bad_request', '', { status: 400 })],
    attempts: 1,
  },
])('after $what there have been $attempts attempts', async ({ failures, attempts, lastsMs = 0 }) => {
  let now = 0
  const operation = vi.fn(async () => 'signed in')
  for (const failure of failures) {
    operation.mockImplementationOnce(async () => {
      now += lastsMs
      throw failure
    })
  }
  const recover = vi.fn(async () => {})
  const outcome = await withStatuslessNetworkRetry(operation, recover, () => now).catch(
    (error: unknown) => error,
  )
  // With one failure and two attempts, the second succeeds. With as many failures as attempts, the
  // last failure itself must come out, not a wrapped one.
  expect(outcome).toBe(attempts > failures.length ? 'signed in' : failures.at(-1))
  expect(operation).toHaveBeenCalledTimes(attempts)
  expect(recover).toHaveBeenCalledTimes(attempts - 1)
})
