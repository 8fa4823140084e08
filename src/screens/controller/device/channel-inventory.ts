// The lamps and groups of a single output.

import { isFoundBy } from '../../../i18n'
import {
  endpointTypeLabel,
  type LampChannel,
  type LampGroup,
  type MultiChannelLamp,
  ungroupedLamps,
} from '../../../state/lamps'
import { type EndpointType, type ResourceSection, sectionsOf } from './inventory'

export type ChannelScope = 'all' | 'groups' | 'ungrouped'

/**
 * The three conditions add up: a thing has to pass all of them to be listed.
 */
type ChannelFilter = { type: EndpointType | 'all'; scope: ChannelScope; search: string }

/** The search also finds things by what their type is called. */
export function channelSections(
  channel: LampChannel,
  { type, scope, search }: ChannelFilter,
): ResourceSection[] {
  // Used for groups and lamps alike, as both have a name and a type.
  const isWanted = (thing: MultiChannelLamp | LampGroup) =>
    (type === 'all' || thing.type === type) &&
    isFoundBy(search, `${thing.name} ${endpointTypeLabel(thing.type)}`)

  // Spaces alone are no search. Take a group of lamps A and B, and a lone lamp C: without a search
  // the list has the group and C, while a search looks through A, B and C.
  const hasAllLamps = scope === 'all' && search.trim() !== ''
  return sectionsOf({
    groups: scope === 'ungrouped' ? [] : channel.groups.filter(isWanted),
    lamps: scope === 'groups' ? [] : (hasAllLamps ? channel.lamps : ungroupedLamps(channel)).filter(isWanted),
    lampsTitleKey: hasAllLamps ? 'mcl.devicesSectionCount' : 'mcl.standaloneSectionCount',
  })
}

/**
 * Each type once, in the order in which the lamps first bring it up.
 */
export const channelTypes = ({ lamps }: LampChannel): EndpointType[] => [
  ...new Set(lamps.map(({ type }) => type)),
]

/** Two lamps of one type make a group. */
export const canFormGroup = ({ lamps }: LampChannel): boolean =>
  lamps.some(
    ({ id, type }) => type !== 'other' && lamps.some((other) => other.type === type && other.id !== id),
  )
