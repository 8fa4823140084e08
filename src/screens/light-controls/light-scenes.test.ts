/*
 * Checks the filters, the names and the stripe colours, partly against the real catalog, so the
 * counts here change along with it.
 */
import { expect, test } from 'vitest'
import { LIGHT_SCENE_CATALOG } from '../../light-protocol'
import { lightSceneNameKey, scenesForFilter, stripeColor } from './light-scenes'

test('every scene filter has its scenes', () => {
  // With no recommended scene left, the filter has to fall back to the first six, or to fewer if
  // the list is shorter.
  const plain = LIGHT_SCENE_CATALOG.filter((scene) => !scene.recommended)
  expect(scenesForFilter(LIGHT_SCENE_CATALOG, 'recommended')).toHaveLength(8)
  expect(scenesForFilter(plain, 'recommended')).toEqual(plain.slice(0, 6))
  expect(scenesForFilter(plain.slice(0, 3), 'recommended')).toHaveLength(3)
  expect(scenesForFilter(LIGHT_SCENE_CATALOG, 'all')).toHaveLength(32)
  expect(scenesForFilter(LIGHT_SCENE_CATALOG, 'festival').map(({ key }) => key)[0]).toBe('christmas_marquee')
})

test('scene ids lead to names, and palettes to colours', () => {
  // The last four ids have no key and must give 'unknown'.
  const names = [200, 247, 254, 0, 199, 232, 255].map((id) =>
    lightSceneNameKey(id).replace('lightScenes.', ''),
  )
  expect(names).toEqual(['aurora', 'music_rolling', 'system_default', ...Array(4).fill('unknown')])
  // 200 + 80 is cut to 255.
  expect(stripeColor({ red: 200, green: 100, blue: 0, white: 80 })).toBe('rgb(255, 180, 80)')
})
