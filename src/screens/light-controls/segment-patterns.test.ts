/*
 * Tries each ready-made pattern on five segments, of which 1 and 4 are active before; only
 * `invert` depends on those.
 */
import { expect, test } from 'vitest'
import { segmentsOfPattern } from './segment-patterns'

test.each([
  ['all', [0, 1, 2, 3, 4]],
  ['first', [0, 1, 2]],
  ['second', [3, 4]],
  ['odd', [0, 2, 4]],
  ['even', [1, 3]],
  ['invert', [0, 2, 3]],
  ['clear', []],
] as const)('pattern "%s" of five segments', (pattern, segments) => {
  expect([...segmentsOfPattern(pattern, 5, new Set([1, 4]))]).toEqual(segments)
})
