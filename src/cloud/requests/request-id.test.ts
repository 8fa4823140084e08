/*
 * Checks the form of a request id and the tracker's memory of one write.
 */
import { expect, test } from 'vitest'
import { createIdempotentRequestTracker, createRequestId } from './request-id'

test('a request id is a version-4 UUID in lower case', () => {
  expect(createRequestId()).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/)
})

test('only the latest write keeps its id, until it is cleared', () => {
  let made = 0
  const tracker = createIdempotentRequestTracker(() => `id-${++made}`)
  // 'b' displaces 'a', so the last 'a' counts as a new write and gets id-3.
  const ids = ['a', 'a', 'b', 'a'].map(tracker.requestIdFor)
  expect(ids).toEqual(['id-1', 'id-1', 'id-2', 'id-3'])
  tracker.clear()
  expect(tracker.requestIdFor('a')).toBe('id-4')
})
