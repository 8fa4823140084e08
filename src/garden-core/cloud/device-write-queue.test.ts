/*
 * Checks how `DeviceWriteQueue` orders writes under one key and when it refuses them. Writes that
 * record their steps show the order, and writes that fail with chosen codes show what blocks a
 * key. A block holds until `resolveTerminal` or, if it came from an unknown outcome, until the
 * callback calls the write given up.
 */
import { expect, test } from 'vitest'
import { DeviceWriteQueue } from './device-write-queue'

const failing = (code: string) => async () => {
  throw new Error(code)
}
const writing = async () => 'written'

test('writes to one device take turns, whatever becomes of them; other devices go on', async () => {
  const queue = new DeviceWriteQueue()
  const steps: string[] = []
  let endFirst = (_error: Error) => {}
  const note = (step: string) => async () => void steps.push(step)
  const first = queue.run(
    'a',
    () =>
      new Promise((_, reject) => {
        steps.push('first')
        endFirst = reject
      }),
  )
  const others = [queue.run('a', note('second')), queue.run('a', note('third'))]
  await queue.run('b', note('elsewhere'))
  expect(steps).toEqual(['first', 'elsewhere'])
  endFirst(new Error('refused'))
  await expect(first).rejects.toThrow('refused')
  await Promise.all(others)
  expect(steps).toEqual(['first', 'elsewhere', 'second', 'third'])
})

test.each(['command_ambiguous', 'command_cancelled'])(
  'after %s a device waits for the outcome',
  async (code) => {
    const queue = new DeviceWriteQueue()
    await expect(queue.run('a', failing(code))).rejects.toThrow(code)
    await expect(queue.run('a', writing)).rejects.toMatchObject({ code: 'command_ambiguous' })
    queue.resolveTerminal('a')
    expect(await queue.run('a', writing)).toBe('written')
  },
)

test('a write that was given up stops nothing, not even what has waited for it', async () => {
  let isGivenUp = false
  const queue = new DeviceWriteQueue(() => isGivenUp)
  await expect(queue.run('a', failing('command_ambiguous'))).rejects.toThrow()
  await expect(queue.run('a', writing)).rejects.toThrow('command_ambiguous')
  isGivenUp = true
  // `lost` clears the earlier block, fails and sets a new one. `waiting` asks the callback again
  // in its own turn, so that block goes too.
  const lost = queue.run('a', failing('command_ambiguous'))
  const waiting = queue.run('a', writing)
  await expect(lost).rejects.toThrow()
  expect(await waiting).toBe('written')
  // Being given up lifts only an unknown outcome, so this block stays although the callback still
  // returns true.
  queue.freeze('a')
  await expect(queue.run('a', writing)).rejects.toThrow('command_ambiguous')
})

test('freezing stops also what waits', async () => {
  const queue = new DeviceWriteQueue()
  queue.resolveTerminal('a')
  const first = queue.run('a', writing)
  const waiting = queue.run('a', writing)
  await first
  // The block is read when a write's turn comes, not when it is queued.
  queue.freeze('a')
  await expect(waiting).rejects.toThrow('command_ambiguous')
})
