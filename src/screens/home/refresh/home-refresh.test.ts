/*
 * Checks which drags start a refresh, how far the list follows the finger, and which platforms
 * bring their own control.
 */
import { expect, test } from 'vitest'
import { homeRefreshPullDistance, shouldStartHomeRefresh, usesNativeHomeRefresh } from './home-refresh'

test('a long pull down from the top refreshes, and no other drag', () => {
  const drag = { startedAtTop: true, refreshing: false, dx: 0, dy: 7 }
  expect(shouldStartHomeRefresh(drag)).toBe(true)
  for (const other of [{ dy: 6 }, { dx: -7 }, { refreshing: true }, { startedAtTop: false }]) {
    expect(shouldStartHomeRefresh({ ...drag, ...other })).toBe(false)
  }
  // 0.46 × 139 = 63.94; far pulls stop at 104, upward ones at 0.
  expect([-20, 139, 140, 1000].map((dy) => homeRefreshPullDistance(dy).toFixed(2))).toEqual([
    '0.00',
    '63.94',
    '64.40',
    '104.00',
  ])
  expect(['android', 'ios', 'web'].map(usesNativeHomeRefresh)).toEqual([true, false, false])
})
