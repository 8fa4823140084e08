/*
 * Checks the home tab's rules as plain functions, without drawing anything: the order of cards and
 * tiles, what an empty list says, and which drags refresh. The card cases share one garden and
 * differ only in the chosen area.
 */
import { expect, test } from 'vitest'
import type { MultiChannelController } from '../../cloud-control'
import type { LocalDevice } from '../../domain'
import { allAreas, createEmptyYardWorkspace } from '../../state/garden'
import { type HomeCardSources, homeCardEntries, resolveHomeListState } from './home-cards'
import {
  HOME_REFRESH_TRIGGER_DISTANCE,
  homeRefreshPullDistance,
  shouldStartHomeRefresh,
  usesNativeHomeRefresh,
} from './home-refresh'
import { selectHomeShortcuts } from './home-shortcuts'

/**
 * The cast allows devices with just the fields that matter here; any other field is undefined at
 * run time.
 */
const device = (id: string, kind: LocalDevice['kind'], fields: Partial<LocalDevice> = {}) =>
  ({ id, kind, areaId: null, homeVisible: true, ...fields }) as LocalDevice

/**
 * Holds the cases that are easily lost: a hidden device, a controller whose area no longer exists,
 * an unconfigured channel, and channels that name their area where devices give its id.
 */
const garden: HomeCardSources = {
  devices: [
    device('fence', 'light-strip'),
    device('beds', 'irrigation-controller', { areaId: 'lawn' }),
    device('steps', 'light-strip', { areaId: 'lawn' }),
    device('cellar', 'light-strip', { homeVisible: false }),
  ],
  controllers: [{ id: 'box', areaId: 'gone', homeVisible: true } as MultiChannelController],
  channels: createEmptyYardWorkspace().channels.map((channel) => ({
    ...channel,
    configured: channel.id !== 3,
    visible: channel.id <= 5,
    area: channel.id === 5 ? 'Lawn' : '未分区',
  })),
  areas: [{ id: 'lawn', name: 'Lawn' }],
  selectedArea: allAreas,
  noAreaName: 'Unassigned',
}

// 'steps' comes before 'beds' although the garden lists it later, as kind goes before position.
// 'box' counts as unassigned because 'gone' is no known area. An unknown selection gives no cards
// rather than all.
test.each([
  { selectedArea: allAreas, ids: ['box', 'fence', 'steps', 'beds', '2', '1', '4', '5'] },
  { selectedArea: 'Lawn', ids: ['steps', 'beds', '5'] },
  { selectedArea: 'Unassigned', ids: ['box', 'fence'] },
  { selectedArea: 'An area that was renamed', ids: [] },
])('the cards of "$selectedArea" stand by kind', ({ selectedArea, ids }) => {
  expect(homeCardEntries({ ...garden, selectedArea }).map(({ id }) => id)).toEqual(ids)
})

// Two groups, then two scenes, then the same again. With a single group, scenes fill the free
// places, and G1 leads although it came fifth.
test.each([
  { names: 'G1 S1 G2 S2 G3 S3', order: 'G1 G2 S1 S2 G3 S3' },
  { names: 'S1 S2 S3 S4 G1 S5', order: 'G1 S1 S2 S3 S4 S5' },
  { names: 'G1 G2 G3', order: 'G1 G2 G3' },
])('tiles $names stand as $order', ({ names, order }) => {
  const shortcuts = names
    .split(' ')
    .map((name) => ({ name, kind: name.startsWith('S') ? ('scene' as const) : ('app-group' as const) }))
  expect(
    selectHomeShortcuts(shortcuts)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(order)
})

test('a list that shows something never shows that it is being read', () => {
  expect(resolveHomeListState({ cardCount: 3, loading: true })).toBe('content')
  expect(resolveHomeListState({ cardCount: 0, loading: true })).toBe('loading')
  expect(resolveHomeListState({ cardCount: 0, loading: false })).toBe('empty')
  expect(resolveHomeListState({ cardCount: 0, loading: false, hasFailed: true })).toBe('failed')
})

test('a long pull down from the top refreshes, and no other drag', () => {
  const drag = { startedAtTop: true, refreshing: false, dx: 0, dy: 7 }
  expect(shouldStartHomeRefresh(drag)).toBe(true)
  for (const other of [{ dy: 6 }, { dx: -7 }, { refreshing: true }, { startedAtTop: false }]) {
    expect(shouldStartHomeRefresh({ ...drag, ...other })).toBe(false)
  }
  // The list follows at 0.46 of the finger's way: 139 gives 63.94, just short of the trigger at
  // 64, and 140 gives 64.40. Upward drags count as 0, and 104 is the limit.
  expect([-20, 139, 140, 1000].map((dy) => homeRefreshPullDistance(dy).toFixed(2))).toEqual([
    '0.00',
    '63.94',
    '64.40',
    '104.00',
  ])
  expect(HOME_REFRESH_TRIGGER_DISTANCE).toBe(64)
  expect(['android', 'ios', 'web'].map(usesNativeHomeRefresh)).toEqual([true, false, false])
})
