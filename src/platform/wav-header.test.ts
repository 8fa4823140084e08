/*
 * Checks that the 44 bytes go only when both marks are there, and that other bytes come back as
 * the very same array.
 */
import { expect, test } from 'vitest'
import { withoutWavHeader } from './wav-header'

test('of a stream that begins like a file only the sound is left', () => {
  const sound = new Uint8Array([1, 0, 2, 0])
  const header = new Uint8Array(44)
  header.set(new TextEncoder().encode('RIFF\0\0\0\0WAVEfmt '))
  expect(withoutWavHeader(new Uint8Array([...header, ...sound]))).toEqual(sound)
  expect(withoutWavHeader(sound)).toBe(sound)
})
