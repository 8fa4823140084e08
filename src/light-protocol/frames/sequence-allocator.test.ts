/*
 * Checks how request numbers are handed out, held and freed: in rising order, wrapping after 255,
 * failing once all 256 are taken, and refusing numbers that don't fit a byte.
 */
import { expect, test } from 'vitest'
import { OrvoBleSequenceAllocator } from './sequence-allocator'

test('a released number waits until its turn comes round', () => {
  const allocator = new OrvoBleSequenceAllocator()
  expect([allocator.allocate(), allocator.allocate()]).toEqual([0, 1])
  expect(allocator.release(0)).toBe(true)
  expect(allocator.release(0)).toBe(false)
  allocator.reserve(3)
  // Although 0 is free again, the search goes on from 2; then it steps over the reserved 3 and
  // gives 4.
  expect([allocator.allocate(), allocator.allocate()]).toEqual([2, 4])
  expect(() => allocator.reserve(4)).toThrow('ORVO-BLE sequence 4 is already in use')
})

test('numbers wrap round and run out', () => {
  const allocator = new OrvoBleSequenceAllocator(255)
  expect([allocator.allocate(), allocator.allocate()]).toEqual([255, 0])
  // Two numbers are taken already, so 254 more calls fill the set.
  for (let count = 2; count < 256; count += 1) allocator.allocate()
  expect(() => allocator.allocate()).toThrow('All 256 ORVO-BLE request sequences are in use')
  expect(allocator.inUseCount).toBe(256)
  allocator.reset()
  // A reset without an argument starts at 0, not at the constructor's 255.
  expect(allocator.allocate()).toBe(0)
})

test('numbers from outside are checked', () => {
  const message = 'sequence must be an integer between 0 and 255'
  expect(() => new OrvoBleSequenceAllocator().release(256)).toThrow(new RangeError(message))
  expect(() => new OrvoBleSequenceAllocator(-1)).toThrow('initialSequence must be an integer')
})
