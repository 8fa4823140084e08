// What a schedule may ask of a light when it switches it on.

import { lightStripPresetCatalog, type ScheduledLightColor } from '../../../domain'
import {
  LIGHT_SCENE_CATALOG,
  localLightCapabilities,
  supportedScenesFor,
  supportsGlobalWhite,
  supportsRgbColor,
  supportsSegmentColor,
} from '../../../light-protocol'
import type { YardLight } from '../../../state/garden'

/**
 * Tied to the domain colour type, so a channel added or renamed there makes the bit table in
 * light-state fail to compile until it follows.
 */
export type ScheduledColorChannel = keyof ScheduledLightColor

/** Two sets are compared by their JSON text: every one has its fields in this order. */
export type LightCapabilitySet = {
  brightness: boolean
  white: boolean
  color: boolean
  /** It plays built-in scenes. */
  effects: boolean
  /** Each segment has a colour of its own. */
  segments: boolean
  /**
   * Order matters: the first id is the scene that stands in when a light cannot play the one asked
   * for.
   */
  supportedSceneIds: number[]
  colorChannels: ScheduledColorChannel[]
  /** False where every schedule has to say how the light looks. */
  restoreState?: boolean
  defaultRecipe?: boolean
  savedDeviceScenes?: boolean
  deviceSceneIds?: number[]
  deviceSceneKeys?: { groupId: number; sceneId: number }[]
  /** It plays effects that the cloud keeps. */
  cloudSources?: boolean
}

/**
 * The type check rejects unknown names but does not notice a missing one. The list also fixes the
 * order in which colour levels are compared.
 */
export const scheduledColorChannels = [
  'red',
  'green',
  'blue',
  'white',
  'coolWhite',
  'warmWhite',
  'yellow',
] as const satisfies ScheduledColorChannel[]

/**
 * Shared by the functions below, which spread it into a new array so that a set never hands out
 * this one.
 */
const allSceneIds = LIGHT_SCENE_CATALOG.map(({ descriptor }) => descriptor.sceneId)

/** A strip whose schedules run from its calendar in the cloud. */
export const cloudLightScheduleCapabilities = (): LightCapabilitySet => ({
  brightness: true,
  white: false,
  color: true,
  effects: true,
  segments: false,
  supportedSceneIds: LIGHT_SCENE_CATALOG.filter(({ key }) => lightStripPresetCatalog.has(key)).map(
    ({ descriptor }) => descriptor.sceneId,
  ),
  colorChannels: ['red', 'green', 'blue'],
  restoreState: false,
  defaultRecipe: false,
  savedDeviceScenes: false,
  deviceSceneIds: [],
  deviceSceneKeys: [],
  cloudSources: true,
})

export const fullColorCapabilities = (): LightCapabilitySet => ({
  brightness: true,
  white: true,
  color: true,
  effects: true,
  segments: false,
  supportedSceneIds: [...allSceneIds],
  colorChannels: ['red', 'green', 'blue', 'white'],
})

/**
 * Also the base that other sets are spread over: whatever they leave out keeps the value given
 * here, such as being allowed to restore the last state.
 */
export const noLightCapabilities = (): LightCapabilitySet => ({
  brightness: false,
  white: false,
  color: false,
  effects: false,
  segments: false,
  supportedSceneIds: [],
  colorChannels: [],
  restoreState: true,
  defaultRecipe: false,
  savedDeviceScenes: false,
  deviceSceneIds: [],
})

/**
 * An absent list counts as an empty one and gives a light that can do nothing. For example,
 * ['white', 'effects'] gives the single channel white and every scene in the catalogue, while
 * brightness and colour stay false.
 */
export function workspaceLightCapabilitySet(words: YardLight['capabilities'] = []): LightCapabilitySet {
  const [white, color, effects] = [
    words.includes('white'),
    words.includes('color'),
    words.includes('effects'),
  ]
  // The base has to come first, because later fields overwrite earlier ones.
  return {
    ...noLightCapabilities(),
    brightness: words.includes('brightness'),
    white,
    color,
    effects,
    supportedSceneIds: effects ? [...allSceneIds] : [],
    colorChannels: [
      ...(color ? (['red', 'green', 'blue'] as const) : []),
      ...(white ? (['white'] as const) : []),
    ],
  }
}

/** Over Bluetooth, as the strip described itself. */
export function localStripCapabilitySet(device: { capabilities: unknown }): LightCapabilitySet {
  const capabilities = localLightCapabilities(device)
  const { profileDetail, channels } = capabilities
  // Whether the strip plays effects is read off this list, so the flag and the ids cannot
  // disagree.
  const sceneIds = supportedScenesFor(capabilities).map(({ descriptor }) => descriptor.sceneId)
  // The channels of the profile win over the general ones. An empty profile list still wins, since
  // the fallback applies just to a missing one. The kinds are widened to plain strings because
  // some may not be channels a schedule knows; below, duplicates are dropped first and then
  // unknown names.
  const kinds: readonly string[] = (profileDetail?.channels ?? channels).map(({ kind }) => kind)
  return {
    ...noLightCapabilities(),
    brightness: true,
    white: supportsGlobalWhite(capabilities),
    color: supportsRgbColor(capabilities),
    effects: sceneIds.length > 0,
    segments: supportsSegmentColor(capabilities),
    supportedSceneIds: sceneIds,
    colorChannels: [...new Set(kinds)].filter(isColorChannel),
    defaultRecipe: true,
    savedDeviceScenes: true,
  }
}

/** What all of them can do. */
export function intersectLightCapabilities(sets: readonly LightCapabilitySet[]): LightCapabilitySet {
  // The first set supplies the candidates and their order; the others can just take items away.
  const [first, ...others] = sets
  // Needed because a test over an empty list succeeds, which would otherwise grant each ability to
  // a selection of no lights.
  if (!first) return noLightCapabilities()
  // Compares with true, so an optional ability that a set leaves out counts as missing.
  const can = (ability: Ability) => sets.every((set) => set[ability] === true)
  // Keeps the order of the first list: [1, 2, 3] and [3, 2] give [2, 3]. A list missing from any
  // set gives an empty result. Items are matched by identity, which suits numbers and strings but
  // not objects.
  const shared = <Item>(listOf: (set: LightCapabilitySet) => readonly Item[] | undefined) =>
    (listOf(first) ?? []).filter((item) => others.every((set) => listOf(set)?.includes(item)))
  return {
    brightness: can('brightness'),
    white: can('white'),
    color: can('color'),
    effects: can('effects'),
    segments: can('segments'),
    supportedSceneIds: shared(({ supportedSceneIds }) => supportedSceneIds),
    colorChannels: shared(({ colorChannels }) => colorChannels),
    restoreState: can('restoreState'),
    defaultRecipe: can('defaultRecipe'),
    savedDeviceScenes: can('savedDeviceScenes'),
    deviceSceneIds: shared(({ deviceSceneIds }) => deviceSceneIds),
  }
}

/**
 * The names of the boolean fields, optional ones included, so that asking for a list such as the
 * scene ids as an ability does not compile.
 */
type Ability = {
  [Field in keyof LightCapabilitySet]-?: NonNullable<LightCapabilitySet[Field]> extends boolean
    ? Field
    : never
}[keyof LightCapabilitySet]

/**
 * The list is widened because its own includes would accept channel names alone, and here the name
 * is still unknown.
 */
const isColorChannel = (kind: string): kind is ScheduledColorChannel =>
  (scheduledColorChannels as readonly string[]).includes(kind)
