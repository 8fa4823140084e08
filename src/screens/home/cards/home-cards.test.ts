/*
 * Checks which cards the home tab lists, in which order, and what an empty list says. One made-up
 * garden serves all area cases, and each case changes only the selected area, so its expected ids
 * can be read off the fixture.
 */
import { expect, test } from 'vitest'
import type { MultiChannelController } from '../../../cloud-control'
import type { LocalDevice } from '../../../domain'
import { allAreas, createEmptyYardWorkspace } from '../../../state/garden'
import { type HomeCardSources, homeCardEntries, resolveHomeListState } from './home-cards'

/**
 * The cast lets a device carry only the fields that the selection and the sorting read.
 */
const device = (id: string, kind: LocalDevice['kind'], fields: Partial<LocalDevice> = {}) =>
  ({ id, kind, areaId: null, homeVisible: true, ...fields }) as LocalDevice

/**
 * Each entry stands for a rule: 'cellar' is hidden, the area of 'box' isn't listed, channel 3
 * isn't configured and those above 5 aren't visible.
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

// For all areas, channels 1, 2, 4 and 5 remain and come out as 2, 1, 4, 5. Under 'Unassigned' they
// are missing, since a channel's own area text is compared and '未分区' is a different string.
test.each([
  { selectedArea: allAreas, ids: ['box', 'fence', 'steps', 'beds', '2', '1', '4', '5'] },
  { selectedArea: 'Lawn', ids: ['steps', 'beds', '5'] },
  { selectedArea: 'Unassigned', ids: ['box', 'fence'] },
  { selectedArea: 'An area that was renamed', ids: [] },
])('the cards of "$selectedArea" stand by kind', ({ selectedArea, ids }) => {
  expect(homeCardEntries({ ...garden, selectedArea }).map(({ id }) => id)).toEqual(ids)
})

test('a list that shows something never shows that it is being read', () => {
  expect(resolveHomeListState({ cardCount: 3, loading: true })).toBe('content')
  expect(resolveHomeListState({ cardCount: 0, loading: true })).toBe('loading')
  expect(resolveHomeListState({ cardCount: 0, loading: false })).toBe('empty')
  expect(resolveHomeListState({ cardCount: 0, loading: false, hasFailed: true })).toBe('failed')
})
