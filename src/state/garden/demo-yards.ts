// The app doesn't use this yet.

// The three gardens of a build without a backend. Their texts follow the language until the user changes them.

import type { YardRole } from '../../domain'
import { type MessageKey, tx } from '../../i18n'
import {
  allAreas,
  createEmptyYardWorkspace,
  type Linkage,
  noArea,
  type WorkspaceMember,
  type YardWorkspace,
} from './yard-workspace'

/**
 * Partial, so looking up an id without an entry gives undefined, which `textOf` and `localized`
 * both accept.
 */
type Texts<Id extends string | number = string> = Partial<Record<Id, MessageKey>>

/**
 * Serves twice: to name a new demo yard, and to recognize that name later when the language
 * changes.
 */
const yardNames: Texts = {
  home: 'mock.yards.home',
  parents: 'mock.yards.parents',
  client: 'mock.yards.client',
}

const yardLocations: Texts = {
  home: 'mock.locations.shanghai',
  parents: 'mock.locations.suzhou',
  client: 'mock.locations.hangzhou',
}

/**
 * By the channel's id. A channel without an entry here keeps whatever name it has.
 */
const channelNames: Texts<number> = {
  1: 'mock.channels.gate',
  2: 'mock.channels.backFountain',
  3: 'mock.channels.frontIrrigation',
  4: 'mock.channels.garageDoor',
}

/**
 * By the member's id. "self" is the same person in each of the demo yards.
 */
const memberNames: Texts = {
  self: 'mock.members.current',
  family: 'mock.members.family',
  installer: 'mock.members.installer',
  'parents-owner': 'mock.members.father',
  'client-owner': 'mock.members.clientOwner',
}

/**
 * A label doesn't tell which key it came from, so all of these are tried in turn. They include
 * labels that no demo member starts with, such as the one `addMember` gives.
 */
const accountLabels: MessageKey[] = [
  'mock.account.owner',
  'mock.account.family',
  'mock.account.tempMaint',
  'mock.account.installerGuest',
  'mock.account.phone',
  'yards.emailAccount',
  'yards.installerAccount',
  'yards.corvaneAccount',
]

/**
 * "garden" is recognized too, though no demo yard starts with it.
 */
const areaPresets: MessageKey[] = [
  'areas.presets.front',
  'areas.presets.back',
  'areas.presets.patio',
  'areas.presets.pool',
  'areas.presets.garage',
  'areas.presets.garden',
]

const demoUserEmail = 'me@example.com'

/** In the current language. */
export function createInitialYards(): YardWorkspace[] {
  // The user is the owner of the first yard, a user in the second and a guest in the third, so
  // each role can be tried. Member ids are unique only within a yard, since "self" is in all
  // three.
  return [
    demoYard({
      id: 'home',
      yardCode: 'CV-4827-1036',
      role: 'owner',
      areas: ['back', 'patio', 'pool', 'front', 'garage'],
      members: [
        demoMember('self', 'owner', 'owner', { phone: '138 0000 0000', email: demoUserEmail }),
        demoMember('family', 'family', 'user', { phone: '139 0000 0000' }),
        demoMember('installer', 'tempMaint', 'guest', { email: 'installer@example.com' }),
      ],
    }),
    demoYard({
      id: 'parents',
      yardCode: 'CV-2519-6842',
      role: 'user',
      areas: ['front', 'back'],
      members: [
        demoMember('parents-owner', 'owner', 'owner', { phone: '137 0000 0000' }),
        demoMember('self', 'family', 'user', { email: demoUserEmail }),
      ],
    }),
    demoYard({
      id: 'client',
      yardCode: 'CV-7304-5198',
      role: 'guest',
      areas: ['front', 'patio', 'pool'],
      members: [
        demoMember('client-owner', 'owner', 'owner', { email: 'owner@client.example' }),
        demoMember('self', 'installerGuest', 'guest', { email: demoUserEmail }),
      ],
    }),
  ]
}

/**
 * The ends of the `areas.presets.` keys, so the compiler refuses an area without a text.
 */
type AreaPreset = 'front' | 'back' | 'patio' | 'pool' | 'garage'

/**
 * Name and location are looked up by the id. A new yard needs an entry in both tables, or the two
 * stay empty.
 */
function demoYard({
  areas,
  ...fields
}: Pick<YardWorkspace, 'id' | 'yardCode' | 'role' | 'members'> & { areas: AreaPreset[] }) {
  return createEmptyYardWorkspace({
    ...fields,
    name: textOf(yardNames[fields.id]),
    location: textOf(yardLocations[fields.id]),
    areas: areas.map((area) => tx(`areas.presets.${area}`)),
  })
}

/**
 * `account` chooses only the label of the account, while `role` decides what the member may do:
 * the installer has the label for "tempMaint" but the role of a guest.
 */
function demoMember(
  id: string,
  account: 'owner' | 'family' | 'tempMaint' | 'installerGuest',
  role: YardRole,
  contact: Pick<WorkspaceMember, 'phone' | 'email'>,
): WorkspaceMember {
  // For anyone but "self" false is spread, which adds nothing, so `current` is left out rather
  // than set to false.
  return {
    id,
    name: textOf(memberNames[id]),
    accountLabel: tx(`mock.account.${account}`),
    role,
    roleLabel: tx(`roles.${role}`),
    ...contact,
    ...(id === 'self' && { current: true }),
  }
}

/**
 * An id without an entry gives an empty text instead of an error.
 */
const textOf = (key: MessageKey | undefined) => (key ? tx(key) : '')

/**
 * Makes every light and group visible, but a channel only once it is configured; others keep the
 * setting they have. Works on copies, so the yard that was passed in stays as it was.
 */
export const revealedDemoYard = (yard: YardWorkspace): YardWorkspace => ({
  ...yard,
  lights: yard.lights.map((light) => ({ ...light, visible: true })),
  lightGroups: yard.lightGroups.map((group) => ({ ...group, visible: true })),
  channels: yard.channels.map((channel) => (channel.configured ? { ...channel, visible: true } : channel)),
})

/** What a yard starts with; without one, the first demo yard. */
export const demoWorkspaceSeed = (yard: YardWorkspace = firstDemoYard()): YardWorkspace =>
  revealedDemoYard(yard)

/**
 * The empty workspace satisfies the type, as the list above always has a first yard.
 */
const firstDemoYard = () => createInitialYards()[0] ?? createEmptyYardWorkspace()

/** Whether the text is the app's own, in Chinese or English. */
export const isMockDefaultCopy = (text: string, key: MessageKey): boolean =>
  text === tx(key, { lng: 'zh' }) || text === tx(key, { lng: 'en' })

/** The first key whose text this is gives the text in the current language. */
function localized(text: string, ...keys: (MessageKey | undefined)[]): string {
  // Undefined keys are skipped. The text is compared as a whole, so one changed letter makes it
  // the user's own, while a user who types exactly the app's words gets them translated.
  const key = keys.find((candidate) => candidate && isMockDefaultCopy(text, candidate))
  return key ? tx(key) : text
}

/**
 * The two markers are compared by their stored value, here and wherever an area is checked, so
 * they must pass unchanged in every language. Other areas are looked up among the presets.
 */
export const localizeMockArea = (area: string): string =>
  area === noArea || area === allAreas ? area : localized(area, ...areaPresets)

/**
 * "用户 12" becomes "Usuario 12" in Spanish: the number is kept and the word is made anew. Without a
 * match the list is empty, `number` is undefined and the name is returned as it came.
 */
export function localizeMockUserName(name: string): string {
  const [, number] = /^(?:用户|User) (\d+)$/.exec(name) ?? []
  return number === undefined ? name : tx('mock.userN', { n: number })
}

/**
 * Labels that none of the keys produce are returned unchanged.
 */
export const localizeMockAccountLabel = (label: string): string => localized(label, ...accountLabels)

/**
 * Gives a copy in the current language. Apart from the areas and the roles' labels, each text is
 * checked by itself, so one that the user has changed doesn't keep the others from following.
 */
export function relocalizeMockYard(yard: YardWorkspace): YardWorkspace {
  // Made anew so that its areas are already in the current language. A yard with another id finds
  // no template and keeps its areas and its selected area.
  const template = createInitialYards().find(({ id }) => id === yard.id)
  return {
    ...yard,
    name: localized(yard.name, yardNames[yard.id]),
    location: localized(yard.location, yardLocations[yard.id]),
    ...(template && { areas: template.areas, selectedArea: localizeMockArea(yard.selectedArea) }),
    channels: yard.channels.map((channel) => ({
      ...channel,
      name: localized(channel.name, channelNames[channel.id]),
      area: localizeMockArea(channel.area),
    })),
    schedules: yard.schedules.map((schedule) =>
      schedule.id === 'irrigation-morning'
        ? {
            ...schedule,
            name: localized(schedule.name, 'mock.schedules.morningIrrigation'),
            targetName: localized(schedule.targetName, 'mock.channels.frontIrrigation'),
            targetDetail: localized(schedule.targetDetail, 'mock.schedules.targetDetailFrontIrrigation'),
          }
        : schedule,
    ),
    linkages: yard.linkages.map((linkage) =>
      linkage.id === 'irrigation-finished' ? relocalizeDemoLinkage(linkage) : linkage,
    ),
    members: yard.members.map(relocalizeMember),
  }
}

/**
 * Called only for the demo linkage with a known id, so each field has one key it can match. The
 * two device names are optional and are left out if they were missing, rather than added as
 * undefined.
 */
function relocalizeDemoLinkage(linkage: Linkage): Linkage {
  const { triggerDeviceName, actionDeviceName } = linkage
  return {
    ...linkage,
    name: localized(linkage.name, 'mock.linkages.irrigationStopsFountain'),
    trigger: localized(linkage.trigger, 'mock.linkages.triggerText'),
    action: localized(linkage.action, 'mock.linkages.actionText'),
    meta: localized(linkage.meta, 'mock.linkages.metaAllDay'),
    ...(triggerDeviceName !== undefined && {
      triggerDeviceName: localized(triggerDeviceName, 'mock.channels.frontIrrigation'),
    }),
    ...(actionDeviceName !== undefined && {
      actionDeviceName: localized(actionDeviceName, 'mock.channels.backFountain'),
    }),
  }
}

/**
 * The name is first compared with the text for this member's id, then checked for the numbered
 * form; one that fits neither passes through both. The role's label is made from the role, so
 * whatever it said before is dropped.
 */
const relocalizeMember = (member: WorkspaceMember): WorkspaceMember => ({
  ...member,
  name: localizeMockUserName(localized(member.name, memberNames[member.id])),
  accountLabel: localizeMockAccountLabel(member.accountLabel),
  roleLabel: tx(`roles.${member.role}`),
})
