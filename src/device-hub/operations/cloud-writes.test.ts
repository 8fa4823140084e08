/*
 * Checks when a repeated write goes out under its old request id and when under a new one. Request
 * ids are numbered as `begin` is called, so the number tells whether an earlier write was taken up
 * again. The last two tests add the look at whether the record is still there.
 */
import { expect, test } from 'vitest'
import { CorvaneError } from '../../cloud'
import { createCloudWriter } from './cloud-writes'

/** Tells which request went out, and how it ended. */
function writer() {
  const write = createCloudWriter()
  let requests = 0
  // Resolves with the request's id as soon as it is sent; how the write ends is swallowed.
  return (content: string, recordId: string, failure: Error | null = null) => {
    const begin = () => ({ requestId: `request ${++requests}`, recordId })
    return new Promise((sent) => {
      write(content, begin, async ({ requestId }) => {
        sent(requestId)
        if (failure) throw failure
      }).catch(() => {})
    })
  }
}

/**
 * The first leaves open whether the write took place, the second settles that it didn't.
 */
const lost = new CorvaneError('runtime_unavailable', 'lost')
const outdated = new CorvaneError('conflict', 'outdated', { serverCode: 'revision_conflict' })

test('only a write that is still open is repeated as the same request', async () => {
  const write = writer()
  expect(await write('evening', 'one', lost)).toBe('request 1')
  expect(await write('morning', 'other', outdated)).toBe('request 2')
  expect(await write('evening', 'one')).toBe('request 1')
  expect(await write('evening', 'one')).toBe('request 3')
  expect(await write('morning', 'other')).toBe('request 4')
})

test('a later write of the record ends the open ones', async () => {
  const write = writer()
  // Red stays open until blue writes the same record. Red again is then a third request, as the
  // first would change nothing any more.
  await write('red', 'hedge', lost)
  await write('blue', 'hedge')
  expect(await write('red', 'hedge')).toBe('request 3')
})

test('what was deleted after a lost answer is written anew', async () => {
  const write = createCloudWriter()
  const stored = new Set<string>()
  let requests = 0
  const begin = () => ({ requestId: `request ${++requests}`, recordId: 'evening' })
  const answered = new Set<string>()
  const save = (isLost: boolean) =>
    write(
      'evening',
      begin,
      async ({ requestId, recordId }) => {
        // Like a backend that knows its requests: a repeated one is answered, but stores nothing.
        if (!answered.has(requestId)) stored.add(recordId)
        answered.add(requestId)
        if (isLost) throw lost
      },
      async () => stored.has('evening'),
    )
  await expect(save(true)).rejects.toThrow('lost')
  stored.clear()
  // Request 1 is repeated and stores nothing, the look finds no record, and so request 2 writes
  // it.
  await save(false)
  expect([...stored]).toEqual(['evening'])
})

test('what is saved counts as saved, also where nobody can look whether it was deleted', async () => {
  const write = createCloudWriter()
  const begin = () => ({ requestId: 'request', recordId: 'evening' })
  const save = (answer: () => Promise<string>) =>
    write('evening', begin, answer, async () => {
      // The look fails on the second try, which is the repeated one. That mustn't turn a confirmed
      // write into a failure or a second record.
      throw lost
    })
  await expect(save(() => Promise.reject(lost))).rejects.toThrow('lost')
  expect(await save(async () => 'saved')).toBe('saved')
})
