/*
 * Checks which rows, titles and type chips come from a controller's inventory, and which lamps a
 * group draft can take. The tests share one device with three 'tw' lamps, two of them in the group
 * 'trees', and one lamp of type 'other'.
 */
import { expect, test } from 'vitest'
import type { MultiChannelPreviewDevice } from '../../../state/lamps'
import { groupableTypes, groupCandidates } from '../group/group-draft'
import {
  controllerInventory,
  type EndpointType,
  resourceSections,
  type Scope,
  shownType,
  typeChips,
} from './inventory'

const lamp = (id: string, type: EndpointType) => ({ id, name: `Lamp ${id}`, type })
/**
 * The cast allows a device with only the fields needed here. Lamp 'c' is the only 'tw' lamp
 * without a group, which tells the ungrouped lamps from all of them.
 */
const device = {
  channels: [],
  attachedLamps: [lamp('a', 'tw'), lamp('b', 'tw'), lamp('c', 'tw'), lamp('pump', 'other')],
  attachedGroups: [{ id: 'trees', name: 'Trees', type: 'tw', memberIds: ['a', 'b'] }],
} as unknown as MultiChannelPreviewDevice
const inventory = controllerInventory(device)

// Keys are compared in order, groups before lamps. A search of mere spaces counts as none, while '
// LAMP' also finds the grouped 'a' and 'b' and drops 'Trees', whose name doesn't match.
test.each<[EndpointType, Scope, string, string[]]>([
  ['tw', 'all', '', ['group-trees', 'lamp-c']],
  ['tw', 'groups', '', ['group-trees']],
  ['tw', 'devices', '  ', ['lamp-a', 'lamp-b', 'lamp-c']],
  ['tw', 'all', ' LAMP', ['lamp-a', 'lamp-b', 'lamp-c']],
  ['other', 'all', '', ['lamp-pump']],
  ['other', 'groups', '', []],
])('%s, %s, “%s”', (type, scope, search, keys) => {
  const sections = resourceSections(inventory, { type, scope, search, areGroupsKnown: true })
  expect(sections.flatMap(({ data }) => data.map(({ key }) => key))).toEqual(keys)
})

test('until the groups are known, nobody says that a lamp is in none', () => {
  // The lamps' section comes after that of the groups, so `at(-1)` is its title.
  const titleWhen = (areGroupsKnown: boolean) =>
    resourceSections(inventory, { type: 'tw', scope: 'all', search: '', areGroupsKnown }).at(-1)?.titleKey
  expect(titleWhen(false)).toBe('mcl.devicesSectionCount')
  expect(titleWhen(true)).toBe('mcl.standaloneSectionCount')
})

test('the shown type always has its chip', () => {
  expect(inventory.types).toEqual(['tw', 'other'])
  expect(shownType(inventory.types, 'rgbtw')).toBe('tw')
  expect(shownType([], 'rgbtw')).toBe('light-strip')
  expect(typeChips(['light-strip', 'rgbtw', 'tw', 'other'], 'other')).toEqual([
    'light-strip',
    'rgbtw',
    'other',
  ])
  expect(typeChips([], 'light-strip')).toEqual(['light-strip'])
})

test('a group takes lamps of one type, without those that have left', () => {
  expect(groupableTypes(device, 'cloud')).toEqual(['tw'])
  const draft = {
    id: 'trees',
    name: 'Trees',
    type: 'tw',
    memberIds: ['b', 'gone', 'a'],
    group: null,
  } as const
  // 'gone' is no lamp of this device and drops out, while 'b' and 'a' keep their order. The search
  // narrows only `visible`: 'b' stays a member without being found.
  const chosen = groupCandidates(device, { ...draft, memberIds: [...draft.memberIds] }, 'lamp A')
  expect(chosen).toMatchObject({ visible: [{ id: 'a' }], memberIds: ['b', 'a'] })
})
