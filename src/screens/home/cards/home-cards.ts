// Which devices the home tab shows, and in which order.

import type { MultiChannelController } from '../../../cloud-control'
import type { CloudArea, LocalDevice } from '../../../domain'
import { allAreas, type YardChannel } from '../../../state/garden'

type HomeCardType = 'real-light-strip' | 'real-irrigation' | 'real-controller' | 'mock-channel'

export type HomeCardEntry = {
  type: HomeCardType
  /** A channel's is its number. */
  id: string
  /** The place in the list that it was taken from. */
  order: number
}

/**
 * The type keeps ids of different sources apart: a strip "2" gives "real-light-strip:2" and
 * channel 2 gives "mock-channel:2". The lasting order is kept in these keys, so another format
 * wouldn't match remembered ones.
 */
export const cardKey = ({ type, id }: Pick<HomeCardEntry, 'type' | 'id'>): string => `${type}:${id}`

export type HomeCardSources = {
  /** Without controllers. */
  devices: readonly LocalDevice[]
  /**
   * Only the fields that decide on the card. useCardEntries passes on no more than these.
   */
  controllers: readonly Pick<MultiChannelController, 'id' | 'areaId' | 'homeVisible'>[]
  channels: readonly YardChannel[]
  areas: readonly Pick<CloudArea, 'id' | 'name'>[]
  /** An area's name, or "全部". */
  selectedArea: string
  /** The name of what stands in no area. */
  noAreaName: string
}

export function homeCardEntries(sources: HomeCardSources): HomeCardEntry[] {
  const { devices, controllers, channels, areas, selectedArea, noAreaName } = sources
  const areaNames = new Map(areas.map(({ id, name }) => [id, name]))
  // Devices hold an area's id while the selection holds a name, hence the map. No area, or an id
  // that isn't listed, counts as noAreaName, so such a device is still found under that name. A
  // false homeVisible hides it under each selection.
  const isShown = ({ homeVisible, areaId }: Pick<LocalDevice, 'homeVisible' | 'areaId'>) =>
    homeVisible && (selectedArea === allAreas || (areaNames.get(areaId ?? '') ?? noAreaName) === selectedArea)

  // The order counts within one source after filtering, so numbers repeat: the first strip and the
  // first controller may both have 0. That does no harm, as the type decides before the order
  // does.
  return sortHomeCards([
    ...devices.filter(isShown).map(({ id, kind }, order) => ({
      type: kind === 'light-strip' ? ('real-light-strip' as const) : ('real-irrigation' as const),
      id,
      order,
    })),
    ...controllers.filter(isShown).map(({ id }, order) => ({ type: 'real-controller' as const, id, order })),
    ...shownChannels(channels, selectedArea).map(({ id }, order) => ({
      type: 'mock-channel' as const,
      id: String(id),
      order,
    })),
  ])
}

/** The contacts as they stand on the controller: 2 before 1. */
const firstChannels = [2, 1, 3, 4]

/**
 * The listed contacts rank by their place, 2 as 0, 1 as 1, 3 as 2 and 4 as 3; others rank by their
 * number, so 5 follows them. A channel's area is a name already and is compared directly. The
 * filters make a new array, so the sort leaves the store's list untouched.
 */
function shownChannels(channels: readonly YardChannel[], selectedArea: string): YardChannel[] {
  const rank = (id: number) => (firstChannels.includes(id) ? firstChannels.indexOf(id) : id)
  return channels
    .filter(({ configured, visible }) => configured && visible)
    .filter(({ area }) => selectedArea === allAreas || area === selectedArea)
    .sort((one, other) => rank(one.id) - rank(other.id))
}

type HomeCardSortKey = {
  family: 'controller' | 'light-strip' | 'other'
  source: 'real' | 'mock'
  subtype: number
  order: number
}

/**
 * The place in this array is the rank of the family; moving an entry moves its cards.
 */
const families = ['controller', 'light-strip', 'other'] as const

export const homeCardSortKey = (type: HomeCardType, order: number): HomeCardSortKey => ({
  ...sortKeys[type],
  order,
})

/**
 * The subtype counts only between cards of the same source and family. The order comes from the
 * entry.
 */
const sortKeys: Record<HomeCardType, Omit<HomeCardSortKey, 'order'>> = {
  'real-controller': { family: 'controller', source: 'real', subtype: 1 },
  'real-light-strip': { family: 'light-strip', source: 'real', subtype: 0 },
  'real-irrigation': { family: 'other', source: 'real', subtype: 0 },
  'mock-channel': { family: 'other', source: 'mock', subtype: 2 },
}

/**
 * Each difference decides unless it is 0, then the next one is asked. A controller with order 5
 * against a strip with order 0 gives 0, then 0 - 1 = -1, so the controller stands first. Mock
 * cards come after all real ones, whatever their family.
 */
export const compareHomeCards = (a: HomeCardSortKey, b: HomeCardSortKey): number =>
  Number(a.source === 'mock') - Number(b.source === 'mock') ||
  families.indexOf(a.family) - families.indexOf(b.family) ||
  a.subtype - b.subtype ||
  a.order - b.order

/**
 * Sorts a copy, as sort changes its array and the entries belong to the caller.
 */
export const sortHomeCards = (entries: readonly HomeCardEntry[]): HomeCardEntry[] =>
  [...entries].sort((one, other) =>
    compareHomeCards(homeCardSortKey(one.type, one.order), homeCardSortKey(other.type, other.order)),
  )

/** What is shown already stays while it is read anew. */
export function resolveHomeListState({
  cardCount,
  loading,
  hasFailed = false,
}: {
  cardCount: number
  loading: boolean
  /** Not everything could be read: nobody knows whether there is nothing. */
  hasFailed?: boolean
}): 'content' | 'loading' | 'failed' | 'empty' {
  // The order of the checks is the rule: cards win over everything, and reading wins over a
  // failure, so a new attempt shows 'loading' even while hasFailed is still true. 'empty' is left
  // for a finished reading without failure.
  if (cardCount > 0) return 'content'
  if (loading) return 'loading'
  return hasFailed ? 'failed' : 'empty'
}
