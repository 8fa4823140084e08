// Everything in the garden that a schedule can act on, with what it may be told to do.

import type { MultiChannelController } from '../../../cloud-control'
import {
  isOneOf,
  isWholeNumber,
  type LocalDevice,
  type MultiChannelSelectionRef,
  type ScheduleActionKind,
  type ScheduleEndpointType,
  type ScheduleTargetSeed,
} from '../../../domain'
import { type MessageKey, tx } from '../../../i18n'
import { MANUAL_DURATION_MAX_SECONDS, MANUAL_DURATION_MIN_SECONDS } from '../../../irrigation'
import type { YardChannel, YardWorkspace } from '../../../state/garden'
import { allGroups, allLamps, type MultiChannelPreviewDevice } from '../../../state/lamps'
import { areaWord, channelModeWords, channelTypeWords } from '../../channel-words'
import {
  cloudLightScheduleCapabilities,
  fullColorCapabilities,
  intersectLightCapabilities,
  type LightCapabilitySet,
  localStripCapabilitySet,
  noLightCapabilities,
  workspaceLightCapabilitySet,
} from './light-capabilities'
import { scheduleTargetKey } from './target-key'
import {
  controllerScheduleSeed,
  lightDetailScheduleSeed,
  lightGroupScheduleSeed,
  sceneScheduleSeed,
} from './target-seeds'

/**
 * All in seconds. The default lies between the two limits, as runDuration sees to.
 */
export type TargetDuration = {
  required: true
  minSeconds: number
  maxSeconds: number
  defaultSeconds: number
}

/**
 * The duration is null for switching, pulses and scenes, which end by themselves or hold until the
 * next command; only a timed run has one.
 */
export type TargetAction = {
  kind: ScheduleActionKind
  label: string
  duration: TargetDuration | null
  /** It may also say how the light looks. */
  advancedLight: boolean
}

export type ScheduleTargetOption = {
  /** Of `scheduleTargetKey`. */
  key: string
  seed: ScheduleTargetSeed
  /**
   * Broader than it sounds: 'device' also covers irrigation zones, contacts and the outputs of a
   * controller.
   */
  category: 'device' | 'light-group' | 'scene' | 'multi-channel'
  /** A new action is of the first kind. */
  actions: TargetAction[]
  /** Null for what isn't a light. */
  lightCapabilities: LightCapabilitySet | null
  /**
   * True where there is both an on and an off to combine, false for a run, a pulse or a scene.
   */
  allowsMultipleActions: boolean
  /** Why it can't be chosen. */
  disabledReason?: string
  /**
   * Set for references to a multi-channel selection only. The endpoint type is there just for a
   * selection of lamps, not for a whole zone.
   */
  multiChannel?: {
    channelId?: number
    scope: 'channel' | 'selection'
    endpointType?: ScheduleEndpointType
  }
}

export type ScheduleTargetSources = {
  localDevices: readonly LocalDevice[]
  controllers?: readonly Pick<MultiChannelController, 'id' | 'name' | 'outputs'>[]
  multiChannelDevice?: MultiChannelPreviewDevice | null
  localGroups: readonly { id: string; name: string; memberIds: readonly string[] }[]
  localScenes: readonly { id: string; name: string; actions: readonly unknown[] }[]
  yard: Pick<YardWorkspace, 'lights' | 'lightGroups' | 'channels' | 'scenes'>
}

/** The first of several options for the same thing wins. */
export function buildScheduleTargetOptions(sources: ScheduleTargetSources): ScheduleTargetOption[] {
  const { localDevices, controllers = [], multiChannelDevice, localGroups, localScenes, yard } = sources
  // The order decides which of two options with the same key survives: a local device or group
  // beats a yard entry with the same kind and id.
  return withoutRepetitions([
    ...localDevices.flatMap(localDeviceOptions),
    ...controllers.flatMap(controllerOptions),
    ...(multiChannelDevice ? wholeZoneOptions(multiChannelDevice) : []),
    ...localGroups.map((group) => localGroupOption(group, localDevices)),
    ...localScenes.map((scene) => optionFromSeed(sceneScheduleSeed(scene))),
    ...yardOptions(yard),
  ])
}

/** The target that the opening screen asked for comes first, unless it is listed anyway. */
export function mergeRouteTargetSeed(
  options: readonly ScheduleTargetOption[],
  seed: ScheduleTargetSeed | null | undefined,
): ScheduleTargetOption[] {
  // A missing seed counts as listed, so the result is then a plain copy of the options.
  const isListed = !seed || options.some(({ key }) => key === scheduleTargetKey(seed.ref))
  return isListed ? [...options] : [optionFromSeed(seed), ...options]
}

/** Null when the controller has no such zone or lamps. */
export function multiChannelTargetOption(
  device: MultiChannelPreviewDevice,
  ref: MultiChannelSelectionRef,
): ScheduleTargetOption | null {
  if (ref.parentDeviceId !== device.id) return null
  // Undefined both for a reference without a zone and for one whose zone doesn't exist. A whole
  // zone is refused in either case; a selection tells the two apart further down.
  const zone = device.channels.find(({ id }) => id === ref.channelId)
  if (ref.scope === 'channel') {
    if (!zone) return null
    return optionFromSeed({
      ref: { ...ref, channelId: zone.id },
      name: tx('schedule.multiChannelWholeChannelName', { channel: tx('mcl.zoneName', { id: zone.id }) }),
      detail: tx('schedule.multiChannelWholeChannelDetail', {
        device: device.name,
        count: zone.lamps.length,
      }),
      template: 'light',
    })
  }

  const { targets, endpointType, channelId } = ref
  // A selection is either all groups or all single lamps. The length is checked as well because
  // every() is true for an empty list.
  const isOneKind = targets.length > 0 && targets.every(({ kind }) => kind === targets[0]?.kind)
  if (!isOneKind || (channelId !== undefined && !zone)) return null
  // Without a zone the selection may draw on the groups and lamps of the entire controller.
  const groups = zone?.groups ?? allGroups(device)
  const lamps = zone?.lamps ?? allLamps(device)
  // A lamp that belongs to a group can be reached through that group only, so naming it singly
  // makes the whole selection unfit.
  const grouped = new Set(groups.flatMap(({ memberIds }) => memberIds))
  const isFitting = ({ kind, id }: (typeof targets)[number]) =>
    kind === 'group'
      ? groups.some((group) => group.id === id && group.type === endpointType)
      : !grouped.has(id) && lamps.some((lamp) => lamp.id === id && lamp.type === endpointType)
  // One unfit target is enough to refuse the selection; it is never narrowed to the targets that
  // do fit, since the schedule would then act on less than it names.
  if (!targets.every(isFitting)) return null

  // Since the kinds don't mix, this is either zero or the full number: three single lamps give 0
  // groups and 3 devices.
  const groupCount = targets.filter(({ kind }) => kind === 'group').length
  const option = optionFromSeed({
    ref,
    name: tx('schedule.multiChannelSelectionName', {
      channel: device.name,
      type: tx(`mcl.types.${endpointType}`),
    }),
    detail: tx('schedule.multiChannelSelectionDetail', {
      groups: tx('mcl.groupsCounted', { count: groupCount }),
      devices: tx('mcl.ungroupedCounted', { count: targets.length - groupCount }),
    }),
    template: 'light',
  })
  // optionFromSeed gives multi-channel references plain switching without a look, so both fields
  // are replaced here, where the lamp type is known to fit. Every type but 'other' may have a
  // look, but only a light strip gets a capability set.
  return {
    ...option,
    actions: switching(endpointType !== 'other'),
    lightCapabilities: endpointType === 'light-strip' ? fullColorCapabilities() : null,
  }
}

/**
 * Derives the actions from the seed alone. Multi-channel references are settled first, whatever
 * their template says; for the rest the template decides, and a 'light' on an endpoint is reduced
 * to plain on and off.
 */
export function optionFromSeed(seed: ScheduleTargetSeed): ScheduleTargetOption {
  const { ref, template } = seed
  const plain = { key: scheduleTargetKey(ref), seed, lightCapabilities: null }
  if (ref.kind === 'multi-channel-selection') {
    const { channelId, scope } = ref
    return {
      ...plain,
      category: 'multi-channel',
      actions: switching(false),
      allowsMultipleActions: true,
      multiChannel: {
        ...(channelId !== undefined && { channelId }),
        scope,
        ...(ref.scope === 'selection' && { endpointType: ref.endpointType }),
      },
    }
  }

  // For targets with a single action, where there is nothing to combine.
  const once = (category: ScheduleTargetOption['category'], action: TargetAction): ScheduleTargetOption => ({
    ...plain,
    category,
    actions: [action],
    allowsMultipleActions: false,
  })
  // Every case returns and nothing follows the switch, so a new template needs its own case or
  // callers would get undefined.
  switch (template) {
    case 'controller-power':
      return { ...plain, category: 'device', actions: switching(false), allowsMultipleActions: true }
    case 'light':
      // A contact only opens and closes, whatever hangs on it.
      if (ref.kind === 'endpoint') {
        return { ...plain, category: 'device', actions: switching(false), allowsMultipleActions: true }
      }
      // A seed carries no member list, so a light group that arrives this way gets the full colour
      // set. Groups listed from the garden go through commonCapabilities instead.
      return lightOption(
        seed,
        ref.kind === 'device' ? cloudLightScheduleCapabilities() : fullColorCapabilities(),
        ref.kind === 'light-group' ? 'light-group' : 'device',
      )
    case 'timed-run':
      return once('device', targetAction('run', 'schedule.runFull', { duration: runDuration(seed) }))
    case 'pulse':
      return once('device', targetAction('pulse', 'schedule.pulse'))
    case 'scene':
      return once('scene', targetAction('execute-scene', 'schedule.executeScene'))
  }
}

/**
 * Options for lights whose capabilities the caller has already worked out, unlike optionFromSeed,
 * which has to assume them.
 */
function lightOption(
  seed: ScheduleTargetSeed,
  lightCapabilities: LightCapabilitySet,
  category: 'device' | 'light-group',
  disabledReason?: string,
): ScheduleTargetOption {
  const { supportedSceneIds, colorChannels, defaultRecipe, savedDeviceScenes } = lightCapabilities
  // Brightness or white alone is not a look here. Scenes or colour channels are, and so are a
  // default recipe or saved device scenes, which the actions below add.
  const hasLook = supportedSceneIds.length > 0 || colorChannels.length > 0
  return {
    key: scheduleTargetKey(seed.ref),
    seed,
    category,
    actions: switching(hasLook || defaultRecipe === true || savedDeviceScenes === true),
    lightCapabilities,
    allowsMultipleActions: true,
    ...(disabledReason !== undefined && { disabledReason }),
  }
}

/**
 * Power-on comes first because a new action takes the first kind. Only power-on can carry a look,
 * as a light that goes off has none.
 */
const switching = (advancedLight: boolean): TargetAction[] => [
  targetAction('power-on', 'schedule.powerOn', { advancedLight }),
  targetAction('power-off', 'schedule.powerOff'),
]

/**
 * The label is translated at this moment, so options have to be built again after a change of
 * language.
 */
const targetAction = (
  kind: ScheduleActionKind,
  label: MessageKey,
  { duration = null, advancedLight = false }: Partial<TargetAction> = {},
): TargetAction => ({ kind, label: tx(label), duration, advancedLight })

/**
 * A seed without a duration gets 300 seconds. Others are pulled into the allowed range: 1800
 * becomes the maximum, 0 the minimum.
 */
const runDuration = ({ defaultDurationSeconds = 300 }: ScheduleTargetSeed): TargetDuration => ({
  required: true,
  minSeconds: MANUAL_DURATION_MIN_SECONDS,
  maxSeconds: MANUAL_DURATION_MAX_SECONDS,
  defaultSeconds: Math.min(
    MANUAL_DURATION_MAX_SECONDS,
    Math.max(MANUAL_DURATION_MIN_SECONDS, defaultDurationSeconds),
  ),
})

/**
 * Covers light strips and irrigation controllers. Other kinds give nothing here; multi-channel
 * controllers enter through their own sources.
 */
function localDeviceOptions(device: LocalDevice): ScheduleTargetOption[] {
  if (device.kind === 'light-strip') {
    return [lightOption(lightDetailScheduleSeed(device), cloudLightScheduleCapabilities(), 'device')]
  }
  if (device.kind !== 'irrigation-controller') return []

  const { id, displayName: name, model, capabilities } = device
  // Zones count from 1, so a controller with two channels gives zone:1 and zone:2. A missing,
  // fractional or non-positive count gives one zone.
  return Array.from({ length: positiveInteger(capabilities?.channelCount, 1) }, (_, index) => {
    const zone = index + 1
    // The id must keep its "zone:" prefix: isIrrigationZone tests for it, and
    // irrigationSiteScheduleSeed builds the same reference, which lets a seed from that screen
    // match the listed option.
    return optionFromSeed({
      ref: { kind: 'endpoint', id: `zone:${zone}`, parentDeviceId: id },
      name: tx('schedule.zoneName', { name, zone }),
      detail: tx('schedule.zoneDetail', { model, zone }),
      template: 'timed-run',
      defaultDurationSeconds: 300,
    })
  })
}

const positiveInteger = (value: unknown, fallback: number) =>
  isWholeNumber(value) && value > 0 ? value : fallback

/**
 * The controller as a whole comes first, then its outputs in the order given. Outputs with an id
 * other than 1, 2 or 3 are left out.
 */
const controllerOptions = (controller: NonNullable<ScheduleTargetSources['controllers']>[number]) => [
  optionFromSeed(controllerScheduleSeed(controller)),
  ...controller.outputs
    .filter(({ id }) => isOneOf(id, ['1', '2', '3']))
    .map(({ id }) => optionFromSeed(controllerScheduleSeed(controller, id))),
]

const wholeZoneOptions = (device: MultiChannelPreviewDevice) =>
  device.channels.flatMap(
    ({ id: channelId }) =>
      multiChannelTargetOption(device, {
        kind: 'multi-channel-selection',
        parentDeviceId: device.id,
        channelId,
        scope: 'channel',
      }) ?? [],
  )

function localGroupOption(
  group: ScheduleTargetSources['localGroups'][number],
  devices: readonly LocalDevice[],
): ScheduleTargetOption {
  const capabilities = commonCapabilities(group.memberIds, (memberId) => {
    // Only a light strip counts as a known member. Any other device, or an id that is gone, leaves
    // the group without capabilities.
    const strip = devices.find(({ id, kind }) => id === memberId && kind === 'light-strip')
    return strip && localStripCapabilitySet(strip)
  })
  // The fields after the spread override whatever the members have in common, so for a local group
  // only shared scenes and colour channels can give power-on a look.
  return lightOption(
    lightGroupScheduleSeed(group),
    {
      ...capabilities,
      restoreState: true,
      defaultRecipe: false,
      savedDeviceScenes: false,
      deviceSceneIds: [],
    },
    'light-group',
    emptyGroupReason(group),
  )
}

function yardOptions({ lights, lightGroups, channels, scenes }: ScheduleTargetSources['yard']) {
  // Undefined for an id that isn't among the yard's lights, which commonCapabilities reads as an
  // unknown member.
  const capabilitiesOf = (lightId: string) => {
    const light = lights.find(({ id }) => id === lightId)
    return light && workspaceLightCapabilitySet(light.capabilities)
  }
  return [
    ...lights.map(({ id, name, area, model, capabilities }) =>
      lightOption(
        { ref: { kind: 'device', id }, name, detail: `${areaWord(area, tx)} · ${model}`, template: 'light' },
        workspaceLightCapabilitySet(capabilities),
        'device',
      ),
    ),
    ...lightGroups.map((group) =>
      lightOption(
        lightGroupScheduleSeed(group),
        commonCapabilities(group.memberIds, capabilitiesOf),
        'light-group',
        emptyGroupReason(group),
      ),
    ),
    ...channels
      .filter(({ configured, automationAllowed }) => configured && automationAllowed)
      .map((channel) => optionFromSeed(channelSeed(channel))),
    ...scenes.map(({ id, name, actionCount }) =>
      optionFromSeed({
        ref: { kind: 'scene', id },
        name,
        detail: tx('schedule.sceneDetail', { count: actionCount }),
        template: 'scene',
      }),
    ),
  ]
}

/** Nothing for a group with a member that isn't known. */
function commonCapabilities(
  memberIds: readonly string[],
  capabilitiesOf: (memberId: string) => LightCapabilitySet | undefined,
): LightCapabilitySet {
  // Unknown members drop out of the list, so a shorter list gives them away: with one of two
  // missing, 1 is not 2. A group without members passes the comparison with 0 and 0.
  const known = memberIds.flatMap((memberId) => capabilitiesOf(memberId) ?? [])
  return known.length === memberIds.length ? intersectLightCapabilities(known) : noLightCapabilities()
}

/**
 * Undefined keeps lightOption from adding a reason at all, so the group can be chosen.
 */
const emptyGroupReason = ({ memberIds }: { memberIds: readonly string[] }) =>
  memberIds.length === 0 ? tx('schedule.groupEmpty') : undefined

function channelSeed(channel: YardChannel): ScheduleTargetSeed {
  const { id, name, area, type, mode, timeoutMinutes } = channel
  // The Chinese words are the stored values for a fountain, irrigation and a solenoid valve. They
  // are compared as they stand and translated only for the detail, so they must match the type
  // exactly.
  const opensValve = type === '喷泉' || type === '灌溉' || type === '电磁阀'
  // The pulse mode outranks the type: a pulsed fountain offers a pulse, not a timed run. What is
  // neither pulsed nor a valve gets 'light', which on an endpoint means just on and off, as for a
  // garage door. The limit is in minutes and capped at 30, so 5 gives 300 seconds; runDuration
  // then applies the limits for runs.
  return {
    ref: { kind: 'endpoint', id: `channel-${id}`, parentDeviceId: 'demo-controller' },
    name,
    detail: tx('schedule.channelMeta', {
      area: areaWord(area, tx),
      type: tx(channelTypeWords[type]),
      mode: tx(channelModeWords[mode]),
    }),
    template: mode === '点动/脉冲' ? 'pulse' : opensValve ? 'timed-run' : 'light',
    defaultDurationSeconds: Math.min(30, timeoutMinutes) * 60,
  }
}

function withoutRepetitions(options: readonly ScheduleTargetOption[]): ScheduleTargetOption[] {
  // A map keeps the order of first insertion, so removing repetitions doesn't reorder the options.
  const byKey = new Map<string, ScheduleTargetOption>()
  for (const option of options) if (!byKey.has(option.key)) byKey.set(option.key, option)
  return [...byKey.values()]
}
