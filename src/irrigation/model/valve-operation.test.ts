/*
 * Keeps a first operation pending on a promise that the test rejects by hand, so the refusal of a
 * second one and the release of the lock can be checked in turn.
 */
import { expect, test, vi } from 'vitest'
import { runValveOperation } from './valve-operation'

test('refuses a second operation and frees the lock after a failure', async () => {
  const lock = { current: false }
  const setBusy = vi.fn()
  let fail = (_error: Error) => {}
  const first = runValveOperation(lock, setBusy, () => new Promise((_, reject) => (fail = reject)))

  const second = vi.fn()
  expect(await runValveOperation(lock, setBusy, second)).toBe(false)
  expect(second).not.toHaveBeenCalled()

  fail(new Error('valve_stuck'))
  await expect(first).rejects.toThrow('valve_stuck')
  // The refused call left no entry here.
  expect(setBusy.mock.calls).toEqual([[true], [false]])
  expect(await runValveOperation(lock, setBusy, async () => {})).toBe(true)
})
