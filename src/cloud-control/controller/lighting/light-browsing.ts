// The app doesn't use this yet.

// Which of a controller's lamps and groups are listed: one type at a time, narrowed by scope and search text.

import { isFoundBy } from '../../../i18n'
import type {
  ControllerEndpoint,
  ControllerEndpointType,
  ControllerGroup,
  MultiChannelController,
} from '../multi-channel-controller'

/**
 * The order matters: the first type present is the fallback for the active one, and the first few
 * become the quick types.
 */
const typesInOrder = [
  'light-strip',
  'rgbtw',
  'tw',
  'other',
] as const satisfies readonly ControllerEndpointType[]

const quickTypeCount = 3

type ControllerBrowseScope = 'all' | 'groups' | 'devices'

export type ControllerBrowseState = {
  type: ControllerEndpointType
  scope: ControllerBrowseScope
  query: string
}

export type ControllerBrowseAction =
  | { kind: 'type'; value: ControllerEndpointType }
  | { kind: 'scope'; value: ControllerBrowseScope }
  | { kind: 'query'; value: string }

export type ControllerResourceView = {
  activeType: ControllerEndpointType
  availableTypes: ControllerEndpointType[]
  /** The types offered at first sight, the active one among them. */
  quickTypes: ControllerEndpointType[]
  groups: ControllerGroup[]
  endpoints: ControllerEndpoint[]
}

export const initialControllerBrowse: ControllerBrowseState = {
  type: 'light-strip',
  scope: 'all',
  query: '',
}

export function reduceControllerBrowse(
  state: ControllerBrowseState,
  action: ControllerBrowseAction,
): ControllerBrowseState {
  switch (action.kind) {
    case 'type':
      // A new type drops the search text. The scope is kept, except that "groups" turns into "all"
      // for the type "other".
      return { type: action.value, scope: scopeFor(action.value, state.scope), query: '' }
    case 'scope':
      return { ...state, scope: scopeFor(state.type, action.value) }
    case 'query':
      return { ...state, query: action.value }
  }
}

export function controllerResources(
  { endpoints, groups }: MultiChannelController,
  { type, scope, query }: ControllerBrowseState,
): ControllerResourceView {
  // Only lamps make a type available; a group alone doesn't.
  const availableTypes = typesInOrder.filter((candidate) => endpoints.some((lamp) => lamp.type === candidate))
  // The chosen type may have no lamps on this controller. Then the first available one is active,
  // or "light-strip" when there are no lamps at all.
  const activeType =
    availableTypes.find((candidate) => candidate === type) ?? availableTypes[0] ?? 'light-strip'

  const isListed = (item: ControllerGroup | ControllerEndpoint) =>
    item.type === activeType && isFoundBy(query, item.name)
  // Lamps in a group are left out of the single lamps unless the scope is "devices". Membership is
  // taken from all groups, before type and search narrow them, so a lamp stays left out even when
  // its group isn't found by the query.
  const groupedIds = new Set(scope === 'devices' ? [] : groups.flatMap(({ memberIds }) => memberIds))

  return {
    activeType,
    availableTypes,
    quickTypes: quickTypes(availableTypes, activeType),
    groups: groups.filter(isListed),
    endpoints: endpoints.filter((lamp) => isListed(lamp) && !groupedIds.has(lamp.id)),
  }
}

/** Lamps of type "other" can't be grouped. */
const scopeFor = (type: ControllerEndpointType, scope: ControllerBrowseScope): ControllerBrowseScope =>
  type === 'other' && scope === 'groups' ? 'all' : scope

function quickTypes(
  availableTypes: ControllerEndpointType[],
  activeType: ControllerEndpointType,
): ControllerEndpointType[] {
  const first = availableTypes.slice(0, quickTypeCount)
  // The active type takes the last place if it isn't among the first. With all four types present
  // and "other" active, the result is light-strip, rgbtw, other.
  return first.includes(activeType) ? first : [...first.slice(0, quickTypeCount - 1), activeType]
}
