// Everything that hangs on a controller, one type of it at a time.

import { isFoundBy } from '../../../i18n'
import {
  allGroups,
  allLamps,
  deviceUngroupedLamps,
  type LampGroup,
  type MultiChannelLamp,
  type MultiChannelPreviewDevice,
} from '../../../state/lamps'

export type EndpointType = MultiChannelLamp['type']

/**
 * This order is also that of the chips, and its first type present stands in when the chosen one
 * has no lamps.
 */
const endpointTypes: readonly EndpointType[] = ['light-strip', 'rgbtw', 'tw', 'other']

export type ControllerInventory = {
  lamps: MultiChannelLamp[]
  ungrouped: MultiChannelLamp[]
  groups: LampGroup[]
  /** With at least one device. */
  types: EndpointType[]
}

/**
 * Types are filtered from the fixed list rather than gathered from the lamps, so each appears once
 * and the order doesn't hang on which lamp comes first.
 */
export function controllerInventory(device: MultiChannelPreviewDevice): ControllerInventory {
  const lamps = allLamps(device)
  return {
    lamps,
    ungrouped: deviceUngroupedLamps(device),
    groups: allGroups(device),
    types: endpointTypes.filter((type) => lamps.some((lamp) => lamp.type === type)),
  }
}

export const countOfType = (things: readonly { type: EndpointType }[], type: EndpointType): number =>
  things.filter((thing) => thing.type === type).length

/** The chosen one counts again as soon as there is something of it. */
export const shownType = (types: readonly EndpointType[], chosen: EndpointType): EndpointType =>
  types.includes(chosen) ? chosen : (types[0] ?? 'light-strip')

/** At most three, with the shown one among them. */
export function typeChips(types: readonly EndpointType[], shown: EndpointType): EndpointType[] {
  // With all four types and 'other' shown, the third chip gives way to it. Without any types the
  // shown one stands alone.
  const first = types.slice(0, 3)
  return first.includes(shown) ? first : [...first.slice(0, 2), shown]
}

export type Scope = 'all' | 'groups' | 'devices'

/**
 * The key carries the kind, so a group and a lamp with the same id stay apart in the list.
 */
export type Resource =
  { kind: 'group'; key: string; group: LampGroup } | { kind: 'lamp'; key: string; lamp: MultiChannelLamp }

export type ResourceSection = {
  titleKey: 'mcl.groupSectionCount' | 'mcl.devicesSectionCount' | 'mcl.standaloneSectionCount'
  data: Resource[]
}

type Filter = { type: EndpointType; scope: Scope; search: string; areGroupsKnown: boolean }

/**
 * In scope 'all' without a search, a group stands for its lamps: with 'a' and 'b' in 'trees' and
 * 'c' in none, the rows are 'trees' and 'c'. A search brings back the grouped lamps beside the
 * groups that match.
 */
export function resourceSections(
  { lamps, ungrouped, groups }: ControllerInventory,
  { type, scope, search, areGroupsKnown }: Filter,
): ResourceSection[] {
  const isWanted = (thing: { type: EndpointType; name: string }) =>
    thing.type === type && isFoundBy(search, thing.name)

  // Whoever looks for a lamp needn't know that it's in a group.
  const hasAllLamps = scope === 'devices' || search.trim() !== ''
  // The standalone title says that these lamps are in no group, so it needs both the ungrouped
  // list and known groups. The other title claims nothing of the kind.
  return sectionsOf({
    groups: scope === 'devices' || type === 'other' ? [] : groups.filter(isWanted),
    lamps: scope === 'groups' ? [] : (hasAllLamps ? lamps : ungrouped).filter(isWanted),
    lampsTitleKey: hasAllLamps || !areGroupsKnown ? 'mcl.devicesSectionCount' : 'mcl.standaloneSectionCount',
  })
}

type Found = {
  groups: readonly LampGroup[]
  lamps: readonly MultiChannelLamp[]
  lampsTitleKey: ResourceSection['titleKey']
}

/** Without the empty ones. */
export function sectionsOf({ groups, lamps, lampsTitleKey }: Found): ResourceSection[] {
  const sections: ResourceSection[] = [
    {
      titleKey: 'mcl.groupSectionCount',
      data: groups.map((group) => ({ kind: 'group', key: `group-${group.id}`, group })),
    },
    {
      titleKey: lampsTitleKey,
      data: lamps.map((lamp) => ({ kind: 'lamp', key: `lamp-${lamp.id}`, lamp })),
    },
  ]
  // `SectionList` counts the header and footer of an empty section as content, so leaving it in
  // would show a heading with 0 and keep the message for an empty list away.
  return sections.filter(({ data }) => data.length > 0)
}
