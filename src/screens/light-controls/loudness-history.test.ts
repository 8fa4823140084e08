/*
 * Checks how `hear` gathers readings into rings.
 */
import { expect, test } from 'vitest'
import { hear, silence } from './loudness-history'

test('the loudest of a moment makes its ring', () => {
  let heard = silence
  for (const [volume, at] of [
    [0.2, 1000],
    [0.9, 1020],
    [0.4, 1040],
    [0.5, 1080],
  ] as const) {
    heard = hear(heard, volume, at)
  }
  // 0.9 replaced 0.2; 1080 is 80 ms after 1000, so 0.5 opens a ring.
  expect(heard.volumes).toEqual([0.5, 0.9])
})
