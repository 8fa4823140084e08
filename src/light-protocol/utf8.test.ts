/*
 * Holds the encoder to Node's own bytes, except where Buffer would replace a lone surrogate.
 */
import { expect, test } from 'vitest'
import { encodeUtf8 } from './utf8'

test('text is measured in UTF-8, and a lone surrogate stays what it is', () => {
  const text = 'aé园🌱'
  expect(encodeUtf8(text)).toEqual(new Uint8Array(Buffer.from(text)))
  expect([...encodeUtf8('\ud83c')]).toEqual([0xed, 0xa0, 0xbc])
})
