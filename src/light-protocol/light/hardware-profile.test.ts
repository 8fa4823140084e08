/*
 * Checks which channel sets let a whole strip mix a colour temperature, and how pixel codec codes
 * become names.
 */
import { expect, test } from 'vitest'
import {
  type ProfileChannel,
  pixelCodecFromProtocol,
  profileSupportsWholeStripCctMix,
} from './hardware-profile'

// The same pair can pass in one domain and fail in the other: white with yellow counts only per
// segment.
test.each([
  { domain: 'perSegment', kinds: ['white', 'yellow'], canMix: true },
  { domain: 'global', kinds: ['white', 'yellow'], canMix: false },
  { domain: 'global', kinds: ['coolWhite', 'warmWhite'], canMix: true },
  { domain: 'global', kinds: ['red', 'green', 'blue'], canMix: false },
] as const)('$domain $kinds can mix a colour temperature: $canMix', ({ domain, kinds, canMix }) => {
  const channels: Pick<ProfileChannel, 'kind' | 'domain'>[] = kinds.map((kind) => ({ kind, domain }))
  expect(profileSupportsWholeStripCctMix({ channels })).toBe(canMix)
})

test('code 0 is a pixel codec of its own', () => {
  // Guards against a lookup that takes the falsy 0 for a missing code.
  expect(pixelCodecFromProtocol(0)).toBe('none')
  expect(() => pixelCodecFromProtocol(4)).toThrow(new RangeError('Unknown pixel codec: 4'))
})
