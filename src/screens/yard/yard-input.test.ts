/*
 * Checks what is sent for a new or changed garden, when two inputs share a request id, and what a
 * failed reading of a garden's profile sets off. The ids come from a counter, so a repeated number
 * means the same request and a higher one a new request.
 */
import { expect, test } from 'vitest'
import { CorvaneError, createIdempotentRequestTracker } from '../../cloud'
import { createCloudYardInput, createCloudYardUpdateInput, sharedYardProfile } from './yard-input'

const counting = () => {
  let count = 0
  return createIdempotentRequestTracker(() => `request-${++count}`)
}
/**
 * The spaces are deliberate: the name and zone get trimmed, and the blank address becomes null.
 */
const garden = { name: ' Home ', address: ' ', timeZone: 'Asia/Tokyo ' }

test('a new garden is sent trimmed, without empty areas', () => {
  const fields = { ...garden, longitude: 7, latitude: 47, initialAreas: [' Patio ', ' ', 'Pool'] }
  expect(createCloudYardInput(counting(), fields, 'ana')).toEqual({
    name: 'Home',
    address: null,
    timeZone: 'Asia/Tokyo',
    longitude: 7,
    latitude: 47,
    initialAreas: ['Patio', 'Pool'],
    requestId: 'request-1',
  })
})

test('only the same input from the same account is the same request', () => {
  const requests = counting()
  const idOf = (fields: Parameters<typeof createCloudYardInput>[1], accountId = 'ana') =>
    createCloudYardInput(requests, fields, accountId).requestId
  expect(idOf(garden)).toBe('request-1')
  // A missing address and a blank one both become null, and the order of the caller's fields is
  // lost in normalizing, so the fingerprints match.
  expect(idOf({ timeZone: 'Asia/Tokyo', name: 'Home' })).toBe('request-1')
  // A null position is sent as a field, one left out isn't, so this is another input.
  expect(idOf({ ...garden, longitude: null, latitude: null })).toBe('request-2')
  // An id isn't found again once another input came between.
  expect(idOf(garden)).toBe('request-3')
  expect(idOf(garden, 'tom')).toBe('request-4')
})

test('a change of a garden leaves its position alone', () => {
  const requests = counting()
  const input = createCloudYardUpdateInput(requests, garden, 'ana', 'yard-1')
  expect(Object.keys(input)).toEqual(['name', 'address', 'timeZone', 'requestId'])
  // The fields are equal, but the garden's id is part of the fingerprint.
  expect(createCloudYardUpdateInput(requests, garden, 'ana', 'yard-2').requestId).toBe('request-2')
})

test.each([
  { failure: new CorvaneError('not_found', 'no such garden'), refreshes: 1 },
  { failure: new CorvaneError('runtime_unavailable', 'offline'), refreshes: 0 },
])('whoever saves a garden that he has lost sees what is left: $failure.code', async (row) => {
  let refreshes = 0
  const { readNewest } = sharedYardProfile({
    yardId: 'yard-1',
    stored: { name: 'Home', address: 'Elm 3', timeZone: 'Asia/Tokyo' },
    account: { accountId: 'ana', updateYard: async () => {}, refresh: async () => void refreshes++ },
    client: () => ({ yards: { get: () => Promise.reject(row.failure) } }),
    requests: counting(),
  })
  await expect(readNewest()).rejects.toBe(row.failure)
  expect(refreshes).toBe(row.refreshes)
})
