/*
 * Checks that `sceneCount` counts the set bits of 32, and that -1 reads like 0xffff_ffff.
 */
import { expect, test } from 'vitest'
import { sceneCount } from './settings-rules'

test.each([
  { bitmap: -1, count: 32 },
  { bitmap: 0xffff_ffff, count: 32 },
  { bitmap: 0b1011, count: 3 },
  { bitmap: 0, count: 0 },
])('$bitmap stands for $count scenes', ({ bitmap, count }) => expect(sceneCount(bitmap)).toBe(count))
