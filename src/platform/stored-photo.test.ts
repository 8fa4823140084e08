import { expect, test } from 'vitest'
import { currentPhotoPath, storedPhotoPath } from './stored-photo'

/**
 * Passed to each call, so the default from `files` is not read.
 */
const documents = 'file:///var/mobile/new/Documents'

test.each([
  {
    what: 'a photo from before an update',
    stored: '/var/mobile/old/Documents/tidro/a1/zones/zone-2-5.jpg',
    current: `${documents}/tidro/a1/zones/zone-2-5.jpg`,
  },
  { what: 'a photo elsewhere', stored: '/storage/rose.jpg', current: 'file:///storage/rose.jpg' },
  { what: 'an address', stored: 'file:///storage/rose.jpg', current: 'file:///storage/rose.jpg' },
  {
    what: 'another app’s photo',
    stored: 'content://photos/tidro/a/zones/1',
    current: 'content://photos/tidro/a/zones/1',
  },
])('$what is at $current', ({ stored, current }) => {
  expect(currentPhotoPath(stored, documents)).toBe(current)
})

test('a stored path is plain and leads back', () => {
  const path = `${documents}/tidro/a1/zones/zone-2-5.jpg`
  expect(currentPhotoPath(storedPhotoPath(path), documents)).toBe(path)
})
