import { expect, test } from 'vitest'
import { metadataOf, sceneCount, stripForm } from './settings-rules'

test('news of a strip fill in only what the user has not touched', () => {
  const device = { displayName: 'Hedge', areaId: 'lawn', homeVisible: true }
  const form = stripForm(device, { name: ' Steps ', areaId: null })
  expect(form).toEqual({ name: ' Steps ', areaId: null, homeVisible: true })
  expect(metadataOf(form)).toEqual({ displayName: 'Steps', areaId: null, homeVisible: true })
  expect(stripForm({ ...device, displayName: 'Fence' }, { areaId: null }).name).toBe('Fence')
})

test.each([
  { bitmap: -1, count: 32 },
  { bitmap: 0xffff_ffff, count: 32 },
  { bitmap: 0b1011, count: 3 },
  { bitmap: 0, count: 0 },
])('$bitmap stands for $count scenes', ({ bitmap, count }) => expect(sceneCount(bitmap)).toBe(count))
